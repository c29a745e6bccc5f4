import { readFileSync } from 'node:fs';
import { findDirectory, openArchive, viewOf } from '../shared/archive';
import { archiveOf, packFile } from '../shared/write-archive';

/** A real app with a manifest and nothing else, signed with the key that everybody has. */
export const genuineApp = readFileSync(new URL('empty-app-41.apk', import.meta.url));

const FOOTER_LENGTH = 24;
const VERSION_CODE = Buffer.from([8, 0, 0, 0x10, 41, 0, 0, 0]);
const SCHEME_V2 = Buffer.from('1a870971', 'hex');
const SCHEME_V3 = Buffer.from('c06853f0', 'hex');

interface Change {
  versionCode?: number;
  /** Signed by somebody else. */
  isForeign?: boolean;
  hasSchemeV3?: boolean;
  /** How much it holds beside the manifest. */
  payloadBytes?: number;
}

/** The app with a change; its signature names the signer as before, and no longer fits. */
export function androidApp({ versionCode = 41, isForeign, hasSchemeV3, payloadBytes = 0 }: Change) {
  const [manifest] = openArchive(genuineApp, { entries: 1, unpackedBytes: 10_000 });
  const xml = Buffer.from(manifest!.bytes());
  xml.writeInt32LE(versionCode, xml.indexOf(VERSION_CODE) + 4);

  const { start } = findDirectory(genuineApp);
  const signaturesLength = genuineApp.readUInt32LE(start - FOOTER_LENGTH) + 8;
  const signatures = Buffer.from(genuineApp.subarray(start - signaturesLength, start));
  if (isForeign) signatures.write('Somebody else', signatures.indexOf('Android Debug'));
  if (hasSchemeV3) SCHEME_V3.copy(signatures, signatures.indexOf(SCHEME_V2));

  // Too disorderly to get any smaller in the archive.
  let value = 1;
  const payload = new Uint8Array(payloadBytes).map(() => {
    value = (Math.imul(value, 1664525) + 1013904223) | 0;
    return value >>> 24;
  });
  const files = [packFile('AndroidManifest.xml', xml), packFile('assets/index.android.bundle', payload)];
  const archive = archiveOf(files, '2026-01-01T00:00:00Z');
  const directory = findDirectory(archive);
  const end = archive.slice(directory.start);
  viewOf(end).setUint32(directory.byteLength + 16, directory.start + signatures.length, true);
  return Buffer.concat([archive.subarray(0, directory.start), signatures, end]);
}

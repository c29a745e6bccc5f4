import { findDirectory, openArchive } from './archive';
import { sha256Bytes } from './sha256';

/** What an Android app's file says of itself. */
export interface AndroidAppFacts {
  packageName: string;
  versionName: string;
  versionCode: number;
  /** It names the signer and proves nothing: Android checks the signature when it installs the file. */
  signingCertificateSha256: string;
}

const LIMITS = { entries: 100_000, unpackedBytes: 2 ** 32 };

export function readAndroidApp(file: Uint8Array): AndroidAppFacts {
  try {
    const manifest = openArchive(file, LIMITS).find(({ name }) => name === 'AndroidManifest.xml');
    const attributes = firstElement(manifest!.bytes());
    return {
      packageName: String(attributes.get('package')),
      versionName: String(attributes.get('versionName')),
      versionCode: Number(attributes.get('versionCode')),
      signingCertificateSha256: sha256Bytes(signingCertificate(file)),
    };
  } catch {
    throw new Error('This file is no signed Android app, or it is damaged.');
  }
}

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

const FILE_HEADER = 8;
const CHUNK_HEADER = 8;
const STRINGS = 0x0001;
const ELEMENT = 0x0102;
const TEXT_VALUE = 0x03;

/** The manifest is XML in a binary form: chunks that begin with their kind and length, the texts of all of them first. */
function firstElement(xml: Uint8Array): Map<string, string | number> {
  const view = viewOf(xml);
  let textAt = (_index: number): string => '';
  for (let chunk = FILE_HEADER; ; chunk += Math.max(view.getUint32(chunk + 4, true), CHUNK_HEADER)) {
    const kind = view.getUint16(chunk, true);
    if (kind === STRINGS) textAt = textsOf(xml, chunk);
    if (kind === ELEMENT) return attributesOf(view, chunk + view.getUint16(chunk + 2, true), textAt);
  }
}

const UTF8 = 1 << 8;

function textsOf(xml: Uint8Array, chunk: number): (index: number) => string {
  const view = viewOf(xml);
  const offsets = chunk + view.getUint16(chunk + 2, true);
  const texts = chunk + view.getUint32(chunk + 20, true);
  const isUtf8 = (view.getUint32(chunk + 16, true) & UTF8) !== 0;
  return (index) => {
    const start = texts + view.getUint32(offsets + 4 * index, true);
    // Both forms write long lengths in two parts; the texts that are asked for are short.
    if (isUtf8)
      return new TextDecoder().decode(xml.subarray(start + 2, start + 2 + view.getUint8(start + 1)));
    const units = Array.from({ length: view.getUint16(start, true) }, (_, at) =>
      view.getUint16(start + 2 + 2 * at, true),
    );
    return String.fromCharCode(...units);
  };
}

function attributesOf(view: DataView, element: number, textAt: (index: number) => string) {
  const first = element + view.getUint16(element + 8, true);
  const size = view.getUint16(element + 10, true);
  const attributes = new Map<string, string | number>();
  for (let i = 0; i < view.getUint16(element + 12, true); i += 1) {
    const at = first + i * size;
    const value = view.getUint32(at + 16, true);
    const isText = view.getUint8(at + 15) === TEXT_VALUE;
    attributes.set(textAt(view.getUint32(at + 4, true)), isText ? textAt(value) : value);
  }
  return attributes;
}

const SIGNATURE_SCHEME_V2 = 0x7109871a;
const SIGNING_BLOCK_END = 'APK Sig Block 42';

/** The signatures stand in a block of their own right before the archive's list of files. */
function signingCertificate(file: Uint8Array): Uint8Array {
  const view = viewOf(file);
  const end = findDirectory(view).start - SIGNING_BLOCK_END.length;
  if (new TextDecoder().decode(file.subarray(end, end + SIGNING_BLOCK_END.length)) !== SIGNING_BLOCK_END) {
    throw new Error('There is no signature.');
  }
  const long = (at: number) => view.getUint32(at, true);
  const blockLength = long(end - 8);
  for (let entry = end + SIGNING_BLOCK_END.length - blockLength; entry < end - 8; entry += 8 + long(entry)) {
    if (long(entry + 8) !== SIGNATURE_SCHEME_V2) continue;
    // Each level begins with its length: signers, the first one, its signed data, the digests, then the certificates.
    const digests = entry + 24;
    const certificate = digests + 4 + long(digests) + 4;
    return file.slice(certificate + 4, certificate + 4 + long(certificate));
  }
  throw new Error('There is no signature of this scheme.');
}

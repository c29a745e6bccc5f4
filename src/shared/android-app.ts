import {
  FILE_HEADER_LENGTH,
  findDirectory,
  headerLength,
  LONGEST_END,
  listedFiles,
  unpack,
  viewOf,
} from './archive';
import { atOnce } from './in-turns';
import { sha256Bytes } from './sha256';

/** What an Android app's file says of itself. */
export interface AndroidAppFacts {
  packageName: string;
  versionName: string;
  versionCode: number;
  /** It names the signer and proves nothing: Android checks the signature when it installs the file. */
  signingCertificateSha256: string;
}

/** A file that may be too long for a phone's memory, so it is read in parts. */
export interface LongFile {
  byteLength: number;
  /** Gives less where the file ends before. */
  read(from: number, length: number): Promise<Uint8Array>;
}

export const inMemory = (file: Uint8Array): LongFile => ({
  byteLength: file.length,
  read: async (from, length) => file.subarray(from, from + length),
});

/** No part that tells of an app comes near it; a damaged file may ask for any length. */
const LONGEST_PART = 1 << 24;

export async function readAndroidApp(file: LongFile): Promise<AndroidAppFacts> {
  async function part(from: number, length: number): Promise<Uint8Array> {
    const bytes = from >= 0 && length <= LONGEST_PART ? await file.read(from, length) : null;
    if (bytes?.length !== length) throw new Error('The file ends too early.');
    return bytes;
  }
  try {
    const end = Math.min(file.byteLength, LONGEST_END);
    const directory = findDirectory(await part(file.byteLength - end, end));
    const attributes = firstElement(await manifestOf(directory, part));
    return {
      packageName: String(attributes.get('package')),
      versionName: String(attributes.get('versionName')),
      versionCode: Number(attributes.get('versionCode')),
      signingCertificateSha256: sha256Bytes(
        signingCertificate(await signaturesBefore(directory.start, part)),
      ),
    };
  } catch {
    throw new Error('This file is no signed Android app, or it is damaged.');
  }
}

type ReadPart = LongFile['read'];

async function manifestOf(
  { start, byteLength, count }: ReturnType<typeof findDirectory>,
  part: ReadPart,
): Promise<Uint8Array> {
  const files = [...listedFiles(await part(start, byteLength), count)];
  const manifest = files.find(({ name }) => name === 'AndroidManifest.xml')!;
  if (manifest.byteLength > LONGEST_PART) throw new Error('The manifest is too long.');
  const { header, packedLength } = manifest;
  const content = header + headerLength(await part(header, FILE_HEADER_LENGTH));
  return atOnce(unpack(manifest, await part(content, packedLength)));
}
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

const SIGNING_BLOCK_END = 'APK Sig Block 42';
/** The block's length, and the text. */
const FOOTER_LENGTH = 8 + SIGNING_BLOCK_END.length;

/** The signatures stand in a block of their own right before the archive's list of files. */
async function signaturesBefore(directory: number, part: ReadPart): Promise<Uint8Array> {
  const footer = await part(directory - FOOTER_LENGTH, FOOTER_LENGTH);
  if (new TextDecoder().decode(footer.subarray(8)) !== SIGNING_BLOCK_END) {
    throw new Error('There is no signature.');
  }
  const length = viewOf(footer).getUint32(0, true);
  return part(directory - length, length - FOOTER_LENGTH);
}

/** Versions 3.1, 3 and 2 of the signature; a phone goes by the newest that it knows. */
const SIGNATURE_SCHEMES = [0x1b93ad61, 0xf05368c0, 0x7109871a];

function signingCertificate(signatures: Uint8Array): Uint8Array {
  const view = viewOf(signatures);
  const found = new Map<number, Uint8Array>();
  for (let at = 0; at < signatures.length; ) {
    const end = at + 8 + view.getUint32(at, true);
    found.set(view.getUint32(at + 8, true), signatures.subarray(at + 12, end));
    at = end;
  }
  const signers = SIGNATURE_SCHEMES.map((scheme) => found.get(scheme)).find(Boolean);
  // The signers, the first one, and what it signed: the digests of the content, then the certificates.
  const signed = inner(inner(inner(signers!)));
  return inner(inner(signed.subarray(4 + inner(signed).length)));
}

/** What stands in a part that begins with its length. */
function inner(part: Uint8Array): Uint8Array {
  const end = 4 + viewOf(part).getUint32(0, true);
  if (end > part.length) throw new Error('The signature ends too early.');
  return part.subarray(4, end);
}

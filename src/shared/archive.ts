import { Inflate, strFromU8 } from 'fflate';
import { crc32 } from './crc32';
import { asPart, type ShownSteps } from './in-slices';
import { atOnce } from './in-turns';

/** What an archive from outside may ask of the phone. */
export interface ArchiveLimits {
  entries: number;
  /** All files together, unpacked. */
  unpackedBytes: number;
}

export interface ArchiveEntry {
  /** With the folders it lies in. */
  name: string;
  isFolder: boolean;
  byteLength: number;
  /** Unpacks the file; fails when it isn't what was packed. */
  bytes(): Uint8Array;
  /** The same for a long file. */
  unpacking(): ShownSteps<Uint8Array>;
  /** The same, read as UTF-8. */
  text(): string;
}

const NOT_AN_ARCHIVE = 'This file is not a ZIP archive, or it is damaged.';

/** The entries of a ZIP archive, in its order. Refuses one that asks too much, or whose names lead out of it. */
export function openArchive(archive: Uint8Array, limits: ArchiveLimits): ArchiveEntry[] {
  const { count, start } = findDirectory(archive);
  if (count > limits.entries) throw new Error(`The archive holds more than ${limits.entries} files.`);
  const entries: ArchiveEntry[] = [];
  let unpackedBytes = 0;
  for (const listed of listedFiles(archive.subarray(start), count)) {
    unpackedBytes += listed.byteLength;
    if (unpackedBytes > limits.unpackedBytes) {
      throw new Error(`The archive unpacks to more than ${Math.round(limits.unpackedBytes / 1e6)} MB.`);
    }
    if (leadsElsewhere(listed.name)) {
      throw new Error(`The archive holds a file whose name leads out of it: "${listed.name}".`);
    }
    entries.push(entryOf(archive, listed));
  }
  return entries;
}

const leadsElsewhere = (name: string): boolean =>
  /^(?:[\\/]|[a-z]:)/i.test(name) || name.split(/[\\/]/).includes('..');

export const END_SIGNATURE = 0x06054b50;
export const END_LENGTH = 22;
const LONGEST_COMMENT = 0xffff;
/** The list of files is found from this many bytes at the archive's end. */
export const LONGEST_END = END_LENGTH + LONGEST_COMMENT;

export const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

/** The list of files stands at the archive's end, and only a comment may follow it. */
export function findDirectory(archive: Uint8Array): { count: number; start: number; byteLength: number } {
  const view = viewOf(archive);
  const last = view.byteLength - END_LENGTH;
  for (let at = last; at >= 0 && at >= last - LONGEST_COMMENT; at -= 1) {
    if (view.getUint32(at, true) !== END_SIGNATURE) continue;
    const [count, byteLength] = [view.getUint16(at + 10, true), view.getUint32(at + 12, true)];
    return { count, byteLength, start: view.getUint32(at + 16, true) };
  }
  throw new Error(NOT_AN_ARCHIVE);
}

export const ENTRY_SIGNATURE = 0x02014b50;
export const ENTRY_LENGTH = 46;
export const FILE_HEADER_LENGTH = 30;
export const UTF8_NAME = 1 << 11;

/** What the list says of a file. */
export interface ListedFile {
  name: string;
  isEncrypted: boolean;
  method: number;
  checksum: number;
  packedLength: number;
  byteLength: number;
  /** Where the file's own header stands in the archive; the content follows it. */
  header: number;
}

export function* listedFiles(directory: Uint8Array, count: number): Generator<ListedFile> {
  const view = viewOf(directory);
  let start = 0;
  for (let read = 0; read < count; read += 1) {
    const nameStart = start + ENTRY_LENGTH;
    const isEntry = nameStart <= view.byteLength && view.getUint32(start, true) === ENTRY_SIGNATURE;
    if (!isEntry) throw new Error(NOT_AN_ARCHIVE);
    const short = (offset: number) => view.getUint16(start + offset, true);
    const long = (offset: number) => view.getUint32(start + offset, true);
    const nameEnd = nameStart + short(28);
    const flags = short(8);
    yield {
      name: strFromU8(directory.subarray(nameStart, nameEnd), !(flags & UTF8_NAME)),
      isEncrypted: (flags & 1) !== 0,
      method: short(10),
      checksum: long(16),
      packedLength: long(20),
      byteLength: long(24),
      header: long(42),
    };
    start = nameEnd + short(30) + short(32);
  }
}

/** The length of a file's own header, which its beginning tells. */
export function headerLength(header: Uint8Array): number {
  if (header.length < FILE_HEADER_LENGTH) throw new Error(NOT_AN_ARCHIVE);
  const view = viewOf(header);
  return FILE_HEADER_LENGTH + view.getUint16(26, true) + view.getUint16(28, true);
}

function entryOf(archive: Uint8Array, listed: ListedFile): ArchiveEntry {
  const { name, header, packedLength, byteLength } = listed;
  function unpacking() {
    const from = header + headerLength(archive.subarray(header, header + FILE_HEADER_LENGTH));
    return unpack(listed, archive.subarray(from, from + packedLength));
  }
  const bytes = () => atOnce(unpacking());
  return {
    name,
    isFolder: name.endsWith('/'),
    byteLength,
    bytes,
    unpacking,
    text: () => strFromU8(bytes()),
  };
}

export const STORED = 0;
export const DEFLATED = 8;

/** The file out of its content; fails when that isn't what was packed. */
export function* unpack(listed: ListedFile, content: Uint8Array): ShownSteps<Uint8Array> {
  const { name, isEncrypted, method, checksum, byteLength } = listed;
  if (isEncrypted) throw new Error(`"${name}" in the archive is protected by a password.`);
  if (method !== STORED && method !== DEFLATED) {
    throw new Error(`"${name}" in the archive is packed in a way that this app can't read.`);
  }
  const bytes = method === STORED ? content : yield* asPart(inflate(content, byteLength), 0, 0.5);
  if (bytes?.length !== byteLength || (yield* asPart(checksumOf(bytes), 0.5, 1)) !== checksum) {
    throw new Error(`"${name}" in the archive is damaged.`);
  }
  return bytes;
}

/** Small enough that what one piece unpacks to fits into any phone's memory. */
const PIECE_BYTES = 16_384;

const CHECKED_BYTES = 1 << 18;

function* checksumOf(bytes: Uint8Array): ShownSteps<number> {
  let checksum = 0;
  for (let at = 0; at < bytes.length; at += CHECKED_BYTES) {
    checksum = crc32(bytes.subarray(at, at + CHECKED_BYTES), checksum);
    yield at / bytes.length;
  }
  return checksum;
}

/** Null as soon as there is more than the archive said, or when it can't be unpacked. */
function* inflate(content: Uint8Array, byteLength: number): ShownSteps<Uint8Array | null> {
  const bytes = new Uint8Array(byteLength);
  let length = 0;
  const unpacking = new Inflate((piece) => {
    bytes.set(piece, length); // fails when the piece doesn't fit
    length += piece.length;
  });
  try {
    for (let at = 0; at < content.length; at += PIECE_BYTES) {
      unpacking.push(content.subarray(at, at + PIECE_BYTES), at + PIECE_BYTES >= content.length);
      yield at / content.length;
    }
  } catch {
    return null;
  }
  return length === byteLength ? bytes : null;
}

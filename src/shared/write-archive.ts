import { deflateSync, strToU8 } from 'fflate';
import {
  DEFLATED,
  END_LENGTH,
  END_SIGNATURE,
  ENTRY_LENGTH,
  ENTRY_SIGNATURE,
  FILE_HEADER_LENGTH,
  STORED,
  UTF8_NAME,
} from './archive';
import { crc32 } from './crc32';

/** A file as it will lie in an archive; what it was made of is no longer needed. */
export interface PackedFile {
  name: Uint8Array;
  method: number;
  checksum: number;
  byteLength: number;
  content: Uint8Array;
}

const SAMPLE_BYTES = 16_384;

/** Photos and PDF files are packed in themselves: to try it again takes a phone seconds and saves nothing. */
function canBePacked(bytes: Uint8Array): boolean {
  const sample = bytes.subarray(0, SAMPLE_BYTES);
  return deflateSync(sample, { level: 1 }).length < 0.95 * sample.length;
}

/** One file at a time, so that many large ones needn't be in memory together. */
export function packFile(name: string, file: Uint8Array | string): PackedFile {
  const bytes = typeof file === 'string' ? strToU8(file) : file;
  const packed = canBePacked(bytes);
  return {
    name: strToU8(name),
    method: packed ? DEFLATED : STORED,
    checksum: crc32(bytes),
    byteLength: bytes.length,
    content: packed ? deflateSync(bytes, { level: 6 }) : bytes,
  };
}

const FILE_SIGNATURE = 0x04034b50;
const FORMAT_VERSION = 20;

/** The ZIP archive of these files, in their order. The same files and time give the same bytes on every phone. */
export function archiveOf(files: readonly PackedFile[], time: string): Uint8Array {
  const headers = FILE_HEADER_LENGTH + ENTRY_LENGTH;
  const length = files.reduce(
    (sum, { name, content }) => sum + headers + 2 * name.length + content.length,
    0,
  );
  const archive = new Uint8Array(length + END_LENGTH);
  const view = new DataView(archive.buffer);
  let at = 0;
  const short = (...values: number[]) => {
    for (const value of values) {
      view.setUint16(at, value, true);
      at += 2;
    }
  };
  const long = (...values: number[]) => {
    for (const value of values) {
      view.setUint32(at, value, true);
      at += 4;
    }
  };
  const put = (bytes: Uint8Array) => {
    archive.set(bytes, at);
    at += bytes.length;
  };
  const facts = ({ name, method, checksum, byteLength, content }: PackedFile) => {
    short(FORMAT_VERSION, UTF8_NAME, method);
    long(archiveTime(time), checksum, content.length, byteLength);
    short(name.length, 0);
  };

  const starts = files.map((file) => {
    const start = at;
    long(FILE_SIGNATURE);
    facts(file);
    put(file.name);
    put(file.content);
    return start;
  });
  const directory = at;
  for (const [i, file] of files.entries()) {
    long(ENTRY_SIGNATURE);
    short(FORMAT_VERSION);
    facts(file);
    short(0, 0, 0);
    long(0, starts[i]!);
    put(file.name);
  }
  const directoryLength = at - directory;
  long(END_SIGNATURE);
  short(0, 0, files.length, files.length);
  long(directoryLength, directory);
  return archive;
}

/** The time in UTC, to two seconds, as archives write it; they begin with 1980. */
function archiveTime(time: string): number {
  const date = new Date(time);
  const year = date.getUTCFullYear();
  if (!(year >= 1980 && year < 2100)) return (1 << 21) | (1 << 16);
  const day = ((year - 1980) << 9) | ((date.getUTCMonth() + 1) << 5) | date.getUTCDate();
  const moment = (date.getUTCHours() << 11) | (date.getUTCMinutes() << 5) | (date.getUTCSeconds() >> 1);
  return ((day << 16) | moment) >>> 0;
}

import { compressBlock } from './sha256-block';

const BLOCK_BYTES = 64;

/** Takes content piece by piece; spent once its digest is taken. */
export class Sha256Digest {
  private readonly state = new Int32Array([
    0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a, 0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19,
  ]);
  private readonly block = new Uint8Array(BLOCK_BYTES);
  private blockLength = 0;
  private totalLength = 0;

  updateByte(byte: number): void {
    this.block[this.blockLength] = byte;
    this.blockLength += 1;
    this.totalLength += 1;
    if (this.blockLength < BLOCK_BYTES) return;
    compressBlock(this.state, this.block, 0);
    this.blockLength = 0;
  }

  update(bytes: ArrayLike<number>): void {
    let at = 0;
    while (at < bytes.length && this.blockLength > 0) this.updateByte(bytes[at++]!);
    // Whole blocks are read where they lie.
    const wholeBlocksEnd = bytes.length - BLOCK_BYTES;
    for (; at <= wholeBlocksEnd; at += BLOCK_BYTES) {
      compressBlock(this.state, bytes, at);
      this.totalLength += BLOCK_BYTES;
    }
    while (at < bytes.length) this.updateByte(bytes[at++]!);
  }

  hex(): string {
    const bitLength = this.totalLength * 8;
    this.updateByte(0x80);
    while (this.blockLength !== BLOCK_BYTES - 8) this.updateByte(0);
    for (const word of [Math.floor(bitLength / 2 ** 32), bitLength]) {
      for (const shift of [24, 16, 8, 0]) this.updateByte(word >>> shift);
    }
    let digest = '';
    for (const word of this.state) digest += (word >>> 0).toString(16).padStart(8, '0');
    return digest;
  }
}

export function sha256Bytes(bytes: ArrayLike<number>): string {
  const digest = new Sha256Digest();
  digest.update(bytes);
  return digest.hex();
}

export function sha256Text(text: string): string {
  return sha256Bytes(utf8Bytes(text));
}

/** What the first of 1 to 4 bytes begins with. */
const LEADING_BITS = [0, 0xc0, 0xe0, 0xf0];

/** An unpaired surrogate keeps its own value in 3 bytes; the engines' own encoders would replace it. */
export function utf8Bytes(text: string): Uint8Array {
  const bytes = new Uint8Array(text.length * 3);
  let length = 0;
  for (let i = 0; i < text.length; i += 1) {
    const point = text.codePointAt(i)!;
    if (point < 0x80) {
      bytes[length++] = point;
      continue;
    }
    const further = point < 0x800 ? 1 : point < 0x10000 ? 2 : 3;
    bytes[length++] = LEADING_BITS[further]! | (point >> (6 * further));
    for (let shift = 6 * further - 6; shift >= 0; shift -= 6) {
      bytes[length++] = 0x80 | ((point >> shift) & 0x3f);
    }
    if (further === 3) i += 1; // the surrogate pair's second half
  }
  return bytes.slice(0, length);
}

const WRONG_CHARACTER = 'Photo data is not valid base64.';
const BASE64_ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';

/** The six bits of every UTF-16 unit, -1 outside the alphabet. */
const SIX_BITS = new Int8Array(0x10000).fill(-1);
for (let value = 0; value < 64; value += 1) SIX_BITS[BASE64_ALPHABET.charCodeAt(value)] = value;

/** Whole blocks and whole groups of three bytes. */
const DECODED_BYTES = BLOCK_BYTES * 3;

/** The digest of the bytes a Base64 text or data URL encodes, without ever holding them all. */
export function sha256Base64(value: unknown): string {
  let text = String(value ?? '');
  if (text.startsWith('data:')) text = text.slice(text.indexOf(',') + 1);
  text = text.replace(/\s/g, '');
  if (!text || text.length % 4 !== 0) throw new Error('Photo data is not valid padded base64.');

  const digest = new Sha256Digest();
  const decoded = new Uint8Array(DECODED_BYTES);
  let length = 0;
  const end = text.length;
  for (let at = 0; at < end; at += 4) {
    const bits =
      (SIX_BITS[text.charCodeAt(at)]! << 18) |
      (SIX_BITS[text.charCodeAt(at + 1)]! << 12) |
      (SIX_BITS[text.charCodeAt(at + 2)]! << 6) |
      SIX_BITS[text.charCodeAt(at + 3)]!;
    if (bits < 0) {
      digest.update(decoded.subarray(0, length));
      digest.update(paddedBytes(text.slice(at, at + 4), at + 4 === end));
      return digest.hex();
    }
    decoded[length] = bits >> 16;
    decoded[length + 1] = bits >> 8;
    decoded[length + 2] = bits;
    length += 3;
    if (length === DECODED_BYTES) {
      digest.update(decoded);
      length = 0;
    }
  }
  digest.update(decoded.subarray(0, length));
  return digest.hex();
}

/** The one or two bytes of a group that ends in padding; a group that isn't the last one may have none. */
function paddedBytes(group: string, isLast: boolean): number[] {
  const first = SIX_BITS[group.charCodeAt(0)]!;
  const second = SIX_BITS[group.charCodeAt(1)]!;
  const third = SIX_BITS[group.charCodeAt(2)]!;
  if (first < 0 || second < 0) throw new Error(WRONG_CHARACTER);
  const padding = group.endsWith('==') ? 2 : group.endsWith('=') ? 1 : 0;
  if ((group[2] === '=' && padding !== 2) || (padding > 0 && !isLast)) {
    throw new Error('Photo data has invalid base64 padding.');
  }
  if (padding === 0 || (padding === 1 && third < 0)) throw new Error(WRONG_CHARACTER);
  return [(first << 2) | (second >> 4), ((second << 4) | (third >> 2)) & 0xff].slice(0, 3 - padding);
}

/** Whether a text can be a digest, in the small letters that they are written in here. */
export const isSha256 = (text: unknown): text is string =>
  typeof text === 'string' && /^[0-9a-f]{64}$/.test(text);

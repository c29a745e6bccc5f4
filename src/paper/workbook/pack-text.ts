import { Deflate, strToU8 } from 'fflate';
import { DEFLATED } from '../../shared/archive';
import { crc32 } from '../../shared/crc32';
import type { Steps } from '../../shared/in-turns';
import type { PackedFile } from '../../shared/write-archive';

/** Packs a text while it is made, a step for each piece: the whole of a long one needn't be in memory. */
export function* packText(name: string, pieces: Iterable<string>): Steps<PackedFile> {
  const packed: Uint8Array[] = [];
  const packing = new Deflate({ level: 6 }, (piece) => packed.push(piece));
  let checksum = 0;
  let byteLength = 0;
  for (const piece of pieces) {
    const bytes = strToU8(piece);
    checksum = crc32(bytes, checksum);
    byteLength += bytes.length;
    packing.push(bytes);
    yield;
  }
  packing.push(new Uint8Array(), true);
  return { name: strToU8(name), method: DEFLATED, checksum, byteLength, content: joined(packed) };
}

function joined(pieces: readonly Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(pieces.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const piece of pieces) {
    whole.set(piece, at);
    at += piece.length;
  }
  return whole;
}

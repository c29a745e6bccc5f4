import { Deflate, strToU8 } from 'fflate';
import { DEFLATED } from '../../shared/archive';
import { crc32 } from '../../shared/crc32';
import type { ShownSteps } from '../../shared/in-slices';
import type { PackedFile } from '../../shared/write-archive';

/** Packs a text while it is made, a step for each of about `count` pieces: a long one needn't be in memory as a whole. */
export function* packText(name: string, pieces: Iterable<string>, count: number): ShownSteps<PackedFile> {
  const packed: Uint8Array[] = [];
  // More would take a phone twice as long, for a file that is a tenth smaller.
  const packing = new Deflate({ level: 2 }, (piece) => packed.push(piece));
  let checksum = 0;
  let byteLength = 0;
  let done = 0;
  for (const piece of pieces) {
    const bytes = strToU8(piece);
    checksum = crc32(bytes, checksum);
    byteLength += bytes.length;
    packing.push(bytes);
    done += 1;
    yield done / count;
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

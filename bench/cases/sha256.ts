/*
 * Measures SHA-256 on bytes, on text and on Base64, with inputs built beforehand.
 */
import { sha256Base64, sha256Bytes, sha256Text } from '../../src/shared/sha256';
import type { BenchCase } from '../harness';

const MEGABYTE = 1024 * 1024;
/**
 * The shift adds one for every 256 bytes, so the blocks differ: index 0 gives 0 and index 256
 * gives 1.
 */
const bytes = Uint8Array.from({ length: MEGABYTE }, (_, i) => (i * 31 + (i >> 8)) & 0xff);
const text = 'TallowVane range day '.repeat(MEGABYTE / 16).slice(0, MEGABYTE);
const base64 = 'iVBORw0KGgoAAAANSUhEUgAA+/9x'.repeat(MEGABYTE / 2).slice(0, 10 * MEGABYTE);

export const cases: BenchCase[] = [
  { name: 'SHA-256 of 1 MB of bytes', run: () => sha256Bytes(bytes) },
  { name: 'SHA-256 of 1 MB of text', run: () => sha256Text(text) },
  { name: 'SHA-256 of 10 MB of Base64 text', run: () => sha256Base64(base64) },
];

/*
 * Draws from the browser's own sources; more than 65,536 bytes at once fail, the limit of
 * getRandomValues.
 */
import type { Randomness } from './random';

export const random: Randomness = {
  fraction: () => Math.random(),
  bytes: (count) => crypto.getRandomValues(new Uint8Array(count)),
};

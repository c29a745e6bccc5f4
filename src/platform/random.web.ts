import type { RandomSource } from './random';

export const random: RandomSource = {
  fraction: () => Math.random(),
  bytes: (count) => crypto.getRandomValues(new Uint8Array(count)),
};

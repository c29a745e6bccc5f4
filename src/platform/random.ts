import { getRandomBytes } from 'expo-crypto';

export interface Randomness {
  /** At least 0, below 1. */
  fraction(): number;
  /** Bytes that can't be predicted, fit for keys and tokens. */
  bytes(count: number): Uint8Array;
}

export const random: Randomness = { fraction: () => Math.random(), bytes: getRandomBytes };

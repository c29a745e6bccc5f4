import { getRandomBytes } from 'expo-crypto';

export interface RandomSource {
  /** At least 0, below 1. */
  fraction(): number;
  /** Bytes that can't be predicted, fit for keys and tokens. */
  bytes(count: number): Uint8Array;
}

export const random: RandomSource = { fraction: () => Math.random(), bytes: getRandomBytes };

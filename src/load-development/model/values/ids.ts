import { sha256Text } from '../../../shared/sha256';
import { uuidFrom } from '../../../shared/uuid';
import { randomFraction } from './random-fraction';

/** Gives numbers from 0 to below 1. */
export type RandomSource = () => number;

const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

export function isDevelopmentUuid(value: unknown): boolean {
  return typeof value === 'string' && UUID.test(value.trim());
}

/** A new random id. The label names who asked for it and is no part of it. */
export function createDevelopmentId(label: string, randomSource: RandomSource = randomFraction): string {
  if (!label.trim()) throw new Error('A load-development ID call-site label is required.');
  let digits = '';
  for (let i = 0; i < 16; i += 1) digits += randomByte(randomSource).toString(16).padStart(2, '0');
  return uuidFrom(digits, 4);
}

function randomByte(randomSource: RandomSource): number {
  const fraction = randomSource();
  if (fraction >= 0 && fraction < 1) return Math.floor(fraction * 256);
  throw new Error(
    'The load-development random source must return a number from 0 (inclusive) to 1 (exclusive).',
  );
}

/** The same id for the same key on every phone and in every restore. */
export function stableDevelopmentUuid(key: string): string {
  return uuidFrom(sha256Text(`quenlark-load-development|${key}`), 4);
}

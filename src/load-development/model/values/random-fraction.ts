import { sha256Text } from '../../../shared/sha256';

let digits = '';

/**
 * A number from 0 to below 1, for ids. The phone engine's own generator has only 2^31 states, so ids made with it alone
 * would meet their like after some ten thousand; the time makes the difference.
 */
export function randomFraction(): number {
  digits ||= sha256Text(`${Date.now()}|${Math.random()}`);
  const fraction = Number.parseInt(digits.slice(0, 8), 16) / 2 ** 32;
  digits = digits.slice(8);
  return fraction;
}

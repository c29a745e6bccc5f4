import { nowMs } from '../../../shared/times';
import type { RandomSource } from './ids';

/** An ISO text, milliseconds since 1970 or a date. */
export type Instant = string | number | Date;

/** With both given, a constructor makes the same record again. */
export interface CreationOptions {
  now?: Instant | null;
  randomSource?: RandomSource;
}

/** The given time, or now, as the text that every record holds. */
export function isoTime(instant?: Instant | null): string {
  const isGiven = instant !== undefined && instant !== null && instant !== '';
  const time = isGiven ? new Date(instant) : new Date(nowMs());
  if (Number.isNaN(time.getTime())) throw new Error('A valid creation time is required.');
  return time.toISOString();
}

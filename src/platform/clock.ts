import { type RightTime, rightTime } from '../shared/right-time';

export interface Clock extends RightTime {
  /** Milliseconds since some fixed moment: they never jump when the user sets the clock. */
  monotonicMs(): number;
}

export const clock: Clock = { ...rightTime, monotonicMs: () => performance.now() };

export interface Clock {
  /** Milliseconds since 1970, as the device's clock shows them. */
  now(): number;
  /** Milliseconds since some fixed moment: they never jump when the user sets the clock. */
  monotonicMs(): number;
}

export const clock: Clock = { now: () => Date.now(), monotonicMs: () => performance.now() };

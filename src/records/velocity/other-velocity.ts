const LEAST_VELOCITY_CHANGE_FPS = 10;

/** Two days' velocities differ by a few feet per second. */
export const isOtherVelocity = (beforeFps: number, nowFps: number): boolean =>
  Math.abs(beforeFps - nowFps) >= LEAST_VELOCITY_CHANGE_FPS;

/** Few loads gain more with each degree, in fps. */
export const FASTER_PER_C = 3;

interface MeasuredVelocity {
  fps: number;
  /** How warm it was then. */
  measuredAtC: number;
}

/** Whether two days' velocities differ by more than their powder's warmth makes. */
export function isBeyondWarmth(one: MeasuredVelocity, other: MeasuredVelocity): boolean {
  const differenceFps = one.fps - other.fps;
  const ofWarmthFps = FASTER_PER_C * (one.measuredAtC - other.measuredAtC);
  return isOtherVelocity(differenceFps, asPowderAllows(differenceFps, [ofWarmthFps]));
}

/** As much of a difference as warmer or more powder may have made. */
export function asPowderAllows(differenceFps: number, fasterFps: readonly number[]): number {
  const [least, most] = [Math.min, Math.max].map((endOf) =>
    fasterFps.reduce((sum, each) => sum + endOf(0, each), 0),
  ) as [number, number];
  return Math.min(most, Math.max(least, differenceFps));
}

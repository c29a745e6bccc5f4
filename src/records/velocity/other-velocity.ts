const LEAST_VELOCITY_CHANGE_FPS = 10;

/** Two days' velocities differ by a few feet per second. */
export const isOtherVelocity = (beforeFps: number, nowFps: number): boolean =>
  Math.abs(beforeFps - nowFps) >= LEAST_VELOCITY_CHANGE_FPS;

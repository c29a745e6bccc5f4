import type { DevelopmentShot } from '../records/run-types';

/** How many were fired, as far as these tell. Every file numbers its rounds from 1: only the velocities tell them from typed ones. */
export const shotsAmong = (shots: readonly DevelopmentShot[]): number =>
  Math.max(
    new Set(shots.map(({ shotNumber }) => shotNumber)).size,
    shots.filter(({ velocityFps }) => velocityFps !== null).length,
  );

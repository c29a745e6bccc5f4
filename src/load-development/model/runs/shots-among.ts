import type { DevelopmentPointResult, DevelopmentShot } from '../records/run-types';

/** How many were fired, as far as these tell. Every file numbers its rounds from 1: only the velocities tell them from typed ones. */
export const shotsAmong = (shots: readonly DevelopmentShot[]): number =>
  Math.max(
    new Set(shots.map(({ shotNumber }) => shotNumber)).size,
    shots.filter(({ velocityFps }) => velocityFps !== null).length,
  );

/** How many were fired at a test point, and how many of these are somebody's word. */
export type ShotCount = Pick<DevelopmentPointResult, 'actualShotsFired' | 'countedShots'>;

export const countOf = ({ actualShotsFired, countedShots }: ShotCount): ShotCount => ({
  actualShotsFired,
  ...(countedShots !== undefined && { countedShots }),
});

/**
 * The count once shots tell of so many. What somebody has counted before stays known beside it: the log may take shots back, and it may
 * come later than they do.
 */
export const countedAnew = ({ actualShotsFired, countedShots }: ShotCount, shots: number): ShotCount => ({
  actualShotsFired: Math.max(actualShotsFired, shots),
  countedShots: countedShots ?? actualShotsFired,
});

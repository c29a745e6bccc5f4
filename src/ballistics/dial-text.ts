import { roundTo } from '../shared/numbers';

/** What each turret says of clicks above its zero, and below. */
export const TURRET_SIDES = { elevationClicks: ['UP', 'DOWN'], windClicks: ['RIGHT', 'LEFT'] } as const;

/** One turret in the words of the solution: "8 DOWN". */
export function turretText(clicks: number, positive: string, negative: string): string {
  const size = roundTo(Math.abs(clicks), 1);
  return size === 0 ? '0' : `${size} ${clicks > 0 ? positive : negative}`;
}

/** Both turrets: "81 UP / 12 RIGHT". */
export const dialText = (elevationClicks: number, windClicks: number): string =>
  `${turretText(elevationClicks, ...TURRET_SIDES.elevationClicks)} / ${turretText(windClicks, ...TURRET_SIDES.windClicks)}`;

import { roundTo } from '../shared/numbers';

/** One turret in the words of the solution: "8 DOWN". */
export function turretText(clicks: number, positive: string, negative: string): string {
  const size = roundTo(Math.abs(clicks), 1);
  return size === 0 ? '0' : `${size} ${clicks > 0 ? positive : negative}`;
}

/** Both turrets: "81 UP / 12 RIGHT". */
export const dialText = (elevationClicks: number, windClicks: number): string =>
  `${turretText(elevationClicks, 'UP', 'DOWN')} / ${turretText(windClicks, 'RIGHT', 'LEFT')}`;

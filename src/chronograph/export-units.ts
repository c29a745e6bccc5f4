import { median, readNumber } from '../shared/numbers';
import { METRES_PER_FOOT, METRES_PER_YARD } from '../shared/units';

export type VelocityUnit = 'fps' | 'mps';

/** The unit of speed that a header or a unit line names, or null. */
export function namedVelocityUnit(name: string): VelocityUnit | null {
  if (/m\/s|mps|met(?:er|re)s? per sec/i.test(name)) return 'mps';
  return /fps|ft\/s|f(?:ee|oo)t per sec/i.test(name) ? 'fps' : null;
}

/** "2,712" and "2,712.5" have a thousands separator: no bullet leaves a rifle at 2. */
export const readSpeed = (cell: string): number | null =>
  readNumber(cell.trim().replace(/^(\d),(?=\d{3}(?:\.\d*)?$)/, '$1'));

/** Whether they may be the muzzle velocities of rounds, in either unit. */
export function areLikeSpeeds(numbers: readonly number[]): boolean {
  const middle = median(numbers);
  return middle >= 300 && middle <= 5000;
}

export const toFps = (velocity: number, unit: VelocityUnit): number =>
  unit === 'mps' ? velocity / METRES_PER_FOOT : velocity;

const DISTANCE_UNITS: [name: RegExp, metres: number][] = [
  [/yard|\byds?\b/i, METRES_PER_YARD],
  [/feet|foot|\bft\b/i, METRES_PER_FOOT],
  [/met(?:er|re)|\bm\b/i, 1],
];

/** How many metres one unit of distance is, by the first text that names a unit; 1 when none does. */
export function metresPerUnit(...texts: string[]): number {
  for (const text of texts) {
    const unit = DISTANCE_UNITS.find(([name]) => name.test(text));
    if (unit) return unit[1];
  }
  return 1;
}

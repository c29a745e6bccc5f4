import { METRES_PER_FOOT, METRES_PER_YARD } from '../shared/units';

export type VelocityUnit = 'fps' | 'mps';

/** The unit of speed that a header or a unit line names, or null. */
export function namedVelocityUnit(name: string): VelocityUnit | null {
  if (/m\/s|mps|met(?:er|re)s? per sec/i.test(name)) return 'mps';
  return /fps|ft\/s|f(?:ee|oo)t per sec/i.test(name) ? 'fps' : null;
}

export const toFps = (velocity: number, unit: VelocityUnit): number =>
  unit === 'mps' ? velocity / METRES_PER_FOOT : velocity;

/** How many metres one unit of the named distance is; metres when none is named. */
export function metresPerUnit(name: string): number {
  if (/yard|\byds?\b/i.test(name)) return METRES_PER_YARD;
  return /feet|foot|\bft\b/i.test(name) ? METRES_PER_FOOT : 1;
}

import { RADIANS_PER_MOA } from '../../ballistics/angles';
import { roundTo } from '../../shared/numbers';
import type { Doubt } from '../../ui/form/fields';
import type { DevelopmentPointResult, DevelopmentRun, GroupMeasurements } from '../model/records/run-types';
import { shownRunTime } from './run-times';

// Results that can't be true together: one of them slipped, or stands in the other's place.

/** Rulers and callipers differ by less, and so do the yards and metres of one range. */
const SAME_SIZE = 0.2;

/** Of a group's size as an angle, beside the one in millimetres. */
export function angleDoubt(
  moa: unknown,
  { groupSizeMm: mm }: Pick<GroupMeasurements, 'groupSizeMm'>,
  { distanceM }: Pick<DevelopmentRun, 'distanceM'>,
): Doubt | undefined {
  if (typeof moa !== 'number' || !mm || !distanceM) return undefined;
  const measured = roundTo(mm / 1000 / distanceM / RADIANS_PER_MOA, 2);
  if (Math.abs(moa - measured) <= Math.max(SAME_SIZE * measured, 0.05)) return undefined;
  return {
    message: `${mm} mm at ${distanceM} m is ${measured} MOA. Is it ${moa} MOA?`,
    instead: String(measured),
  };
}

/** Of a standard deviation, beside the spread of the same shots. */
export const deviationDoubt = (
  sdFps: unknown,
  { summaryEsFps: esFps }: Pick<DevelopmentPointResult, 'summaryEsFps'>,
): Doubt | undefined =>
  typeof sdFps === 'number' && esFps !== null && sdFps > esFps
    ? {
        message: `An SD is never larger than the ES: ${roundTo(sdFps, 1)} fps beside ${roundTo(esFps, 1)} fps. Did they change places?`,
        isBeside: true,
      }
    : undefined;

/** Of the time when a run was shot, beside the one when its rounds were loaded. A day alone is any time of it. */
export function shotBeforeLoadedDoubt(
  shotAt: unknown,
  { loadedAt }: Pick<DevelopmentRun, 'loadedAt'>,
): Doubt | undefined {
  if (typeof shotAt !== 'string' || !loadedAt) return undefined;
  const [shot, loaded] = [shownRunTime(shotAt), shownRunTime(loadedAt)];
  const told = Math.min(shot.length, loaded.length);
  return shot.slice(0, told) < loaded.slice(0, told)
    ? { message: `These rounds were loaded later: ${loaded}. Is it right?` }
    : undefined;
}

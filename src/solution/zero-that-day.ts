import { calculateBallistics } from '../ballistics/firing-solution';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { zeroedInAir } from '../ballistics/zero-air';
import { lastOfDay } from '../calibration/ledger/standing-shots';
import { distancesZeroed, distanceZeroedAt } from '../calibration/shots/scope/distances-zeroed';
import { zeroOfShotByNow } from '../calibration/shots/scope/scope-then';
import type { LocalData } from '../document/local-data';
import type { RifleProfile } from '../records/record-types';
import { isNearlyAt } from '../shared/near';
import { isSameContent } from '../shared/same-content';
import { localDateOnly } from '../shared/times';
import { distanceText, storeDistance } from '../shared/units';
import type { Choice } from '../ui/ChoiceRow';
import type { DaySpan } from '../ui/form/day-span';
import { firingContext } from './firing-context';

// The clicks of an old notebook count from the zero that the rifle had by then.

/** In metres or yards. Of a rifle that was zeroed otherwise before its first shot here, nothing else tells. */
const USUAL = [50, 100, 200, 300];

type Turned = Pick<RifleProfile, 'zeroDistanceM' | 'clickUnit' | 'clickValue'>;

/**
 * What its shooter has said of that day, or what was last known by then; before anything was, the first that is. What was said of one
 * day in a notebook tells nothing of the next one.
 */
export function zeroThatDay(document: LocalData, rifle: RifleProfile, at: string, said?: string): number {
  if (said) return Number(said);
  const ofDay = lastOfDay(document.calibration, at, (snapshot) => snapshot.rifle.id === rifle.id);
  const then = ofDay ? zeroOfShotByNow(rifle, ofDay) : distanceZeroedAt(document, rifle, at);
  return distancesOffered(document, rifle).find((each) => isNearlyAt(then, each)) ?? rifle.zeroDistanceM;
}

/** Of each distance for which it was zeroed between two days, one on which it was. */
export function daysZeroed(document: LocalData, rifle: RifleProfile, [from, until]: DaySpan): string[] {
  const known = distancesZeroed(document, rifle).filter(
    ({ at, isOfOneDay }) => from < at && at < until && !isOfOneDay,
  );
  const times = new Map(known.map(({ at, zeroDistanceM }) => [zeroDistanceM, at]));
  return [...times.values()].map((at) => localDateOnly(new Date(at)));
}

export const zeroChoices = (document: LocalData, rifle: RifleProfile): Choice[] =>
  distancesOffered(document, rifle).map((distanceM) => ({
    value: `${distanceM}`,
    label: distanceText(distanceM, document.settings),
  }));

/** Each once: 110 yards are the 100 m of somebody who has changed the unit. */
function distancesOffered(document: LocalData, rifle: RifleProfile): number[] {
  const { distanceUnit } = document.settings;
  const all = [
    rifle.zeroDistanceM,
    ...new Set(distancesZeroed(document, rifle).map(({ zeroDistanceM }) => zeroDistanceM)),
    ...USUAL.map((each) => storeDistance(each, distanceUnit)),
  ];
  return all
    .filter((distanceM, index) => all.findIndex((other) => isNearlyAt(distanceM, other)) === index)
    .sort((one, other) => one - other);
}

/** The same solution, counted from that zero and in those clicks. */
export function solvedFor(
  document: LocalData,
  solution: BallisticSolution,
  { zeroDistanceM, clickUnit, clickValue }: Turned,
): BallisticSolution {
  const { calibratedRifle: rifle, calibratedLoad: load, baselineProfileVersionId } = firingContext(document);
  const { calculatedAt, inputs } = solution;
  const turned = { zeroDistanceM, clickUnit, clickValue };
  if (!inputs || !rifle || !load || isSameContent({ ...inputs, ...turned }, inputs)) return solution;
  const solved = calculateBallistics({ ...rifle, ...turned }, load, inputs.environment, {
    profileVersionId: baselineProfileVersionId,
    zeroAtmosphere: zeroDistanceM === inputs.zeroDistanceM ? zeroedInAir(solution) : undefined,
  });
  return { ...solved, calculatedAt };
}

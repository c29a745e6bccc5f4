import { clickRadians, RADIANS_PER_MOA } from '../../ballistics/angles';
import { calculateBallistics } from '../../ballistics/firing-solution';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import type { LoadProfile } from '../../records/record-types';
import { isNearlyAt } from '../ledger/distances';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import { effectiveObservationForShot, type ShotResult } from '../ledger/shot-results';
import { isSameValue } from '../profiles/calibrated-values';
import { LEAST_MISS_MOA } from './zero-results';

/** A result beside which a solution would miss again. */
export interface RepeatedMiss extends ShotResult {
  /** Hardly chance. A smaller one is worth knowing before the next group tells. */
  isLarge: boolean;
  /** What would centre such a group with this solution's air, distance and load. */
  neededClicks: number;
}

const LARGE_MISS_MOA = 1;
/** Fewer shots say little of where their group would be. */
const SHOTS_OF_GROUP = 3;

/**
 * The last result at about this distance, where these clicks would have missed it: those that were fired, or others that
 * a changed load gives since. Null for a load that is no longer the ammunition that was shot.
 */
export function repeatedMiss(
  ledger: CalibrationLedger,
  solution: BallisticSolution,
  load: LoadProfile,
  zeroedAt = '',
): RepeatedMiss | null {
  const last = ledger.shotEvents
    .filter((shot) => shot.usedAt > zeroedAt && concerns(shot, solution, load))
    .flatMap((shot): ShotResult[] => {
      const observation = effectiveObservationForShot(ledger, shot.id);
      return observation?.observedCorrection ? [{ shot, observation }] : [];
    })
    .reduce<ShotResult | null>((latest, result) => {
      return latest && latest.shot.usedAt > result.shot.usedAt ? latest : result;
    }, null);
  const centred = last?.observation.observedCorrection?.elevation.clicks;
  if (!last || centred === undefined) return null;
  const asked = askedThen(solution, last.shot);
  if (asked === null) return null;
  const click = clickRadians(solution.inputs);
  const missedRad = centred * click - asked;
  const missedMoa = Math.abs(missedRad) / RADIANS_PER_MOA;
  const isGroup = (last.observation.group.shotCount ?? 1) >= SHOTS_OF_GROUP;
  const isLarge = missedMoa >= LARGE_MISS_MOA;
  if (!isLarge && !(isGroup && missedMoa >= LEAST_MISS_MOA)) return null;
  return { ...last, isLarge, neededClicks: Math.round((dialledRad(solution) + missedRad) / click) };
}

const dialledRad = ({ inputs, elevationClicks, elevationDirection }: BallisticSolution): number =>
  (elevationDirection === 'DOWN' ? -1 : 1) * elevationClicks * clickRadians(inputs);

/** Whether it was fired with this ammunition at about this distance, and its clicks count from the same zero. */
function concerns(
  { snapshot, target }: UsedSolutionShotEvent,
  { rifleId, distanceM, inputs }: BallisticSolution,
  load: LoadProfile,
): boolean {
  const { zeroDistanceM, clickUnit, clickValue } = snapshot.calculation.inputs;
  return (
    snapshot.rifle.id === rifleId &&
    snapshot.load.id === load.id &&
    !RECIPE.some((member) => isReplaced(snapshot.load[member], load[member])) &&
    isNearlyAt(target.distanceM, distanceM) &&
    zeroDistanceM === inputs.zeroDistanceM &&
    clickUnit === inputs.clickUnit &&
    clickValue === inputs.clickValue
  );
}

const RECIPE = ['bullet', 'bulletWeightGrains', 'powder', 'powderChargeGrains'] as const;

/** What was only filled in later is the same ammunition. */
const isReplaced = (shot: unknown, now: unknown): boolean => !!shot && !!now && !isSameValue(shot, now);

/**
 * The angle that rifle and load as they are now would have dialled for that shot, in whole clicks as the solution's: the
 * weather of that day was another one, and the distance perhaps, too. Null where it can't be worked out.
 */
function askedThen(solution: BallisticSolution, { snapshot }: UsedSolutionShotEvent): number | null {
  const { sightHeightMm, muzzleVelocityFps, bcG7 } = solution.inputs;
  try {
    const then = calculateBallistics(
      { ...snapshot.rifle, sightHeightMm },
      { ...snapshot.load, muzzleVelocityFps, bcG7 },
      snapshot.environment,
    );
    return dialledRad(solution) + then.elevationRadSigned - solution.elevationRadSigned;
  } catch {
    return null;
  }
}

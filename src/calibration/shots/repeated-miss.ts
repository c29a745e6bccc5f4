import { clickRadians, RADIANS_PER_MOA } from '../../ballistics/angles';
import type { Environment } from '../../ballistics/environment/environment';
import { calculateBallistics } from '../../ballistics/firing-solution';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { isNearlyAt, LEAST_MISS_MOA } from '../../ballistics/missing-at-zero';
import { elevationInWindOf } from '../../ballistics/slope-wind';
import type { LoadProfile } from '../../records/record-types';
import type { CalibrationLedger, UsedSolutionShotEvent, UsedSolutionSnapshot } from '../ledger/ledger-types';
import { effectiveObservationForShot, type ShotResult } from '../ledger/shot-results';
import { isOtherVelocity } from '../profiles/calibrated-values';
import { isSameRound } from './same-round';

/** A result beside which a solution would miss again. */
export interface RepeatedMiss extends ShotResult {
  /** Hardly chance. A smaller one is worth knowing before the next group tells. */
  isLarge: boolean;
  /** Where such a group would be with this solution's clicks. */
  side: 'low' | 'high';
  /**
   * What would centre it with this solution's air, distance and load. Null where that depends on whether the load has
   * become faster or slower, or had a wrong velocity.
   */
  neededClicks: number | null;
}

const LARGE_MISS_MOA = 1;
/** Fewer shots say little of where their group would be. */
const SHOTS_OF_GROUP = 3;

/**
 * The last result at about this distance, where these clicks would have missed it: those that were fired, or others that
 * a changed load gives since. Null for a load that is no longer the ammunition that was shot. Another velocity either was
 * true on that day, too, or explains the other clicks: only a miss that remains both ways is one.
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
  const click = clickRadians(solution.inputs);
  const missedRads: number[] = [];
  for (const muzzleVelocityFps of possibleVelocities(solution, last.shot)) {
    const asked = askedThen(solution, last.shot, muzzleVelocityFps);
    if (asked === null) return null;
    missedRads.push(centred * click - asked);
  }
  const isLow = missedRads.every((missedRad) => missedRad > 0);
  if (!isLow && missedRads.some((missedRad) => missedRad > 0)) return null;
  const missedMoa = Math.min(...missedRads.map(Math.abs)) / RADIANS_PER_MOA;
  const isGroup = (last.observation.group.shotCount ?? 1) >= SHOTS_OF_GROUP;
  const isLarge = missedMoa >= LARGE_MISS_MOA;
  if (!isLarge && !(isGroup && missedMoa >= LEAST_MISS_MOA)) return null;
  const [neededClicks = null, ...others] = new Set(
    missedRads.map((missedRad) => Math.round((dialledRad(solution) + missedRad) / click)),
  );
  return {
    ...last,
    isLarge,
    side: isLow ? 'low' : 'high',
    neededClicks: others.length === 0 ? neededClicks : null,
  };
}

/** What the load's bullets may have flown with when that shot was fired. */
function possibleVelocities({ inputs }: BallisticSolution, { snapshot }: UsedSolutionShotEvent): number[] {
  const [now, then] = [inputs.muzzleVelocityFps, snapshot.calculation.inputs.muzzleVelocityFps];
  return isOtherVelocity(then, now) ? [now, then] : [now];
}

const dialledRad = ({ inputs, elevationClicks, elevationDirection }: BallisticSolution): number =>
  (elevationDirection === 'DOWN' ? -1 : 1) * elevationClicks * clickRadians(inputs);

/** Whether it was fired with this ammunition at about this distance, and its clicks count from the same zero. */
function concerns(
  shot: UsedSolutionShotEvent,
  { rifleId, distanceM, inputs }: BallisticSolution,
  load: LoadProfile,
): boolean {
  const { snapshot, target } = shot;
  const { zeroDistanceM, clickUnit, clickValue } = snapshot.calculation.inputs;
  return (
    snapshot.rifle.id === rifleId &&
    snapshot.load.id === load.id &&
    isSameRound(snapshot.load, load) &&
    isNearlyAt(target.distanceM, distanceM) &&
    zeroDistanceM === inputs.zeroDistanceM &&
    clickUnit === inputs.clickUnit &&
    clickValue === inputs.clickValue
  );
}

/**
 * The angle that rifle and load as they are now would have dialled for that shot with this velocity, in whole clicks as the
 * solution's: the weather of that day was another one, and the distance perhaps, too. Null where it can't be worked out.
 */
function askedThen(
  solution: BallisticSolution,
  shot: UsedSolutionShotEvent,
  muzzleVelocityFps: number,
): number | null {
  const { snapshot } = shot;
  const { sightHeightMm, bcG7, environment } = solution.inputs;
  try {
    const then = calculateBallistics(
      { ...snapshot.rifle, sightHeightMm },
      { ...snapshot.load, muzzleVelocityFps, bcG7 },
      conditionsThen(snapshot, environment),
    );
    return dialledRad(solution) + elevationInWindOf(shot, then) - solution.elevationRadSigned;
  } catch {
    return null;
  }
}

/** Beside the examples of a new phone, today's weather would look like another one: what nobody had entered was as it is now. */
function conditionsThen({ environment, unmeasured }: UsedSolutionSnapshot, now: Environment): Environment {
  const known = { ...environment };
  for (const field of unmeasured?.examples ?? []) known[field] = now[field];
  return known;
}

import { clickRadians, wholeClicks } from '../../../ballistics/angles';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { centreSpreadRad } from '../../../ballistics/group-centre';
import { isNearlyAt } from '../../../shared/near';
import type { ReadResult } from './telling-results';
import { isNoGroup, lackedRad, leastToDial, type RepeatedMiss, shotCountOf } from './told-miss';
import { isOtherAir, unsolvedNow } from './unsolved-air';

/** Whether it was dialled by more than the calculator. */
const isAdvised = ({ shot: { actualInitialDial: dial, snapshot } }: ReadResult): boolean =>
  dial.elevationClicks !== wholeClicks(snapshot.calculation.elevationRadSigned, dial);

/**
 * Whoever follows an advice and hits is told the same again: what chance leaves of such groups is no reason for other clicks. Null where
 * the last groups here weren't dialled by what the others ask for, or didn't hit. `adviceBy`: what results ask for.
 */
export function followedAdvice(
  solution: BallisticSolution,
  solvedRad: number,
  results: readonly ReadResult[],
  adviceBy: (results: readonly ReadResult[]) => RepeatedMiss | null,
): RepeatedMiss | null {
  const here = results.filter(
    (result) =>
      result.formerZero === null &&
      !isNoGroup(result) &&
      isNearlyAt(result.shot.target.distanceM, solution.distanceM) &&
      !isOtherAir(solution, result.air, unsolvedNow(solution, result.shot)),
  );
  const before = here.findIndex((result) => !isAdvised(result));
  const hits = before < 0 ? here : here.slice(0, before);
  const others = results.filter((result) => !hits.includes(result));
  const [last] = hits;
  if (!last || others.length === 0) return null;
  const shotCount = hits.reduce((sum, result) => sum + shotCountOf(result), 0);
  const besideRad =
    hits.reduce((sum, result) => sum + lackedRad(result) * shotCountOf(result), 0) / shotCount;
  const clickRad = clickRadians(solution.inputs);
  // No whole click would have brought them nearer, or no more than chance.
  const isHit =
    Math.abs(besideRad) < Math.max(clickRad / 2, centreSpreadRad({ shotCount }, last.shot.target.distanceM));
  const advice = isHit ? adviceBy(others) : null;
  if (!advice?.neededClicks || advice.isUnconfirmed) return null;
  const { turret, neededClicks, side, isLarge, movedSince, warmerC, isMeanWarmth, inLevelWind } = advice;
  const asked = leastToDial(neededClicks, side);
  const isFollowed = hits.every((result) => {
    const dialledRad = solvedRad + result.readings[0]!.missedRad - lackedRad(result);
    return Math.abs(dialledRad - asked * clickRad) < clickRad;
  });
  if (!isFollowed) return null;
  const { shot, observation } = last;
  const told = { shot, observation, isOfAll: true, isOfFew: false, isOfOtherZero: false };
  const ofAdvice = { turret, inLevelWind, side, isLarge, movedSince, warmerC, isMeanWarmth };
  return { ...told, ...ofAdvice, neededClicks: [asked, asked] };
}

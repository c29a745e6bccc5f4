import { wholeClicks } from '../../../ballistics/angles';
import { liftOfShotRad } from '../../../ballistics/crosswind-lift';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { leastMissRad } from '../../../ballistics/group-centre';
import { isNearlyAt } from '../../../shared/near';
import { counted } from '../../../shared/words';
import type { ShotResult } from '../../ledger/shot-results';
import { LIKELY_LIFT } from './causes-of-miss';
import { unsolvedNow, unsolvedThen } from './unsolved-air';

/**
 * The crosswind that clicks by results are for: that of now, or the strongest from its side that a group was shot in. What more of it
 * usually does takes nothing away from what groups have shown.
 */
export function seenLiftRad(solution: BallisticSolution, results: readonly ShotResult[]): number {
  const liftsRad = results.map(({ shot }) => liftOfShotRad(shot) ?? 0);
  const { liftRad } = unsolvedNow(solution, results[0]!.shot);
  return Math.min(Math.max(0, ...liftsRad), Math.max(Math.min(0, ...liftsRad), liftRad));
}

/**
 * Said at every distance as long as all groups were shot in other winds: how much of the usual lift a crosswind has for this load, only
 * one in such a wind tells. Empty where that hardly moves a hit, or where nothing was shot that calculated clicks could rely on.
 */
export function unseenWindText(
  solution: BallisticSolution,
  results: readonly ShotResult[],
  areClicksByResults: boolean,
): string {
  const { distanceM, inputs } = solution;
  const higherRadOf = ({ shot }: ShotResult) =>
    LIKELY_LIFT[1] * (unsolvedNow(solution, shot).liftRad - unsolvedThen(solution, shot).liftRad);
  // A wind lifts a bullet alike wherever it is shot.
  if (results.some((result) => Math.abs(higherRadOf(result)) < leastMissRad())) return '';
  // A group at the zero tells nothing else of other distances.
  const [first, ...others] = results
    .filter(
      ({ shot: { target } }) =>
        isNearlyAt(target.distanceM, distanceM) || !isNearlyAt(target.distanceM, inputs.zeroDistanceM),
    )
    .map(higherRadOf);
  if (first === undefined) return '';
  const isDialled = seenLiftRad(solution, results) === unsolvedNow(solution, results[0]!.shot).liftRad;
  if (areClicksByResults && isDialled) return '';
  const higherRad = others.reduce((least, each) => (Math.abs(each) < Math.abs(least) ? each : least), first);
  const clicks = counted(Math.abs(wholeClicks(higherRad, inputs)), 'click');
  return `You have shot no group in wind like this: hits may go up to ${clicks} ${higherRad > 0 ? 'higher' : 'lower'}. Dial nothing for that until a group shows it.`;
}

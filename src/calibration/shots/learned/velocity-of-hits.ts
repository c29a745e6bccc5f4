import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { centreSpreadRad, leastMissRad } from '../../../ballistics/group-centre';
import { moreInLevelWindRad } from '../../../ballistics/slope-wind';
import type { LocalData } from '../../../document/local-data';
import { isOtherVelocity } from '../../../records/velocity/other-velocity';
import { isReadLater } from '../../../shared/read-later';
import { WRONG_VELOCITY } from './causes-of-miss';
import { knownNow } from './known-now';
import { readingsOf } from './result-by-now';
import { tellingResults } from './telling-results';
import { isZeroFirst, type VelocityDoubt } from './velocity-doubt';

/** By this share, a second velocity is flown that is slower or faster, to see what that changes. */
const OTHER = 0.03;

/** What is known less surely corrects no velocity. */
const SURE_WITHIN = 0.015;

/** A doubt of a velocity that nobody has measured, with the one that the hits ask for. */
export const withVelocityOfHits = (
  document: LocalData,
  solution: BallisticSolution,
  doubt: VelocityDoubt | null,
): VelocityDoubt | null =>
  typeof doubt?.gap === 'string' && !doubt.otherClick && !isZeroFirst(doubt)
    ? { ...doubt, hitsFps: velocityOfHits(document, solution) }
    : doubt;

/** Whether all results together know the velocity, and it is the one that the load has. */
export function isVelocityOfHits(document: LocalData, solution: BallisticSolution): boolean {
  const fps = velocityOfHits(document, solution);
  return fps !== undefined && !isOtherVelocity(fps, solution.inputs.muzzleVelocityFps);
}

/** With which velocity all results of a load would have gone where it was dialled; undefined where there is none, or it isn’t sure. */
function velocityOfHits(document: LocalData, solution: BallisticSolution): number | undefined {
  const load = document.loads.find(({ id }) => id === solution.loadId);
  if (!load) return undefined;
  const { ownZero, known } = knownNow(document, solution, load, !isReadLater(document.chronographSessions));
  const { muzzleVelocityFps } = solution.inputs;
  // On a slope, the wind may have done what a velocity does.
  const telling = tellingResults(ownZero.ledger, solution, load, known).telling.filter(
    ({ formerZero, shot }) => !formerZero && moreInLevelWindRad(shot.snapshot.calculation) === 0,
  );
  const lowRad = telling.reduce((sum, { readings }) => sum + readings[0]!.missedRad, 0);
  const otherFps = (1 - Math.sign(lowRad) * OTHER) * muzzleVelocityFps;
  const seen = telling.flatMap((result) => {
    const velocities = [muzzleVelocityFps, otherFps];
    const readings = readingsOf(ownZero.ledger, solution, result, velocities, false) ?? [];
    const [now, other] = [readings[0], readings[readings.length / 2]];
    const { group } = result.observation;
    const { distanceM } = result.shot.target;
    return now && other
      ? {
          missedRad: now.missedRad,
          changeRad: other.missedRad - now.missedRad,
          weight: centreSpreadRad(group, distanceM) ** -2,
          chanceRad: leastMissRad(group, distanceM),
        }
      : [];
  });
  const sumOf = (term: (each: (typeof seen)[number]) => number) =>
    seen.reduce((sum, each) => sum + each.weight * term(each), 0);
  const told = sumOf(({ changeRad }) => changeRad ** 2);
  /** How far it is to the one that fits, as a part of the way to the other one. */
  const share = -sumOf(({ changeRad, missedRad }) => changeRad * missedRad) / told;
  const isSure = OTHER / Math.sqrt(told) <= SURE_WITHIN && OTHER * share <= WRONG_VELOCITY;
  const isOfAll = seen.every(
    ({ missedRad, changeRad, chanceRad }) => Math.abs(missedRad + share * changeRad) < chanceRad,
  );
  return isSure && isOfAll ? muzzleVelocityFps + share * (otherFps - muzzleVelocityFps) : undefined;
}

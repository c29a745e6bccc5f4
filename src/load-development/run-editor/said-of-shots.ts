import { createDevelopmentDisposition } from '../model/evidence/dispositions';
import {
  countOf,
  isTakingBack,
  mistakenShots,
  resultWithout,
  runWithout,
  sourceOf,
  type TakenBack,
} from '../model/evidence/taken-back';
import type { DevelopmentDisposition } from '../model/records/evidence-types';
import type { DevelopmentRun, DevelopmentShot } from '../model/records/run-types';
import { updateDevelopmentRun } from '../model/runs/runs';
import { movedShotId } from '../model/runs/shot-with-velocity';
import { countedByHand } from '../model/runs/shots-among';
import { stableDevelopmentUuid } from '../model/values/ids';
import type { DevelopmentChronographImport } from './chronograph-import';
import { isOfFile } from './without-files';

// What somebody said of a shot belongs to that shot, wherever it goes. The log knows shots by their ids, and each place gives a new one.

type Log = readonly DevelopmentDisposition[];

const shotsOf = ({ results }: DevelopmentRun) => results.flatMap(({ shots }) => shots);

/** The shots that only the later version has, in their order. */
export function addedShots(before: DevelopmentRun, after: DevelopmentRun): DevelopmentShot[] {
  const held = new Set(shotsOf(before).map(({ id }) => id));
  return shotsOf(after).filter(({ id }) => !held.has(id));
}

/** All that the log says of a shot, said of its copy at another test point. Two phones that move it alike write the same. */
export const saidAnew = (log: Log, shot: DevelopmentShot, copy: DevelopmentShot): DevelopmentDisposition[] =>
  log
    .filter(({ targetId }) => targetId === shot.id)
    .map((said) => ({
      ...said,
      id: stableDevelopmentUuid(`said-anew|${said.id}|${copy.id}`),
      targetId: copy.id,
    }));

const isSameRound = (a: DevelopmentShot, b: DevelopmentShot): boolean =>
  isOfFile(a) &&
  sourceOf(a.velocitySourceReference) === sourceOf(b.velocitySourceReference) &&
  a.velocitySourceObservationId === b.velocitySourceObservationId;

/** Whether a shot that was taken back is in the run once more: it was moved, or read again from its file. */
export const standsAnew = (run: DevelopmentRun, shot: DevelopmentShot): boolean =>
  shotsOf(run).some(
    (other) =>
      other.id === movedShotId(shot.id) ||
      (isSameRound(other, shot) &&
        countOf(other.velocitySourceReference) > countOf(shot.velocitySourceReference)),
  );

/**
 * What was taken back at each test point and has no other way back: a moved shot stands elsewhere, and a file that has left the run comes
 * again as a whole.
 */
export function returnableShots(run: DevelopmentRun, takenBack: TakenBack): readonly DevelopmentShot[][] {
  const standing = shotsOf(runWithout(run, takenBack));
  const files = new Set(standing.map(({ velocitySourceReference }) => sourceOf(velocitySourceReference)));
  const isReturnable = (shot: DevelopmentShot) =>
    takenBack.has(shot.id) &&
    !standing.includes(shot) &&
    !standsAnew(run, shot) &&
    (!isOfFile(shot) || files.has(sourceOf(shot.velocitySourceReference)));
  return run.results.map(({ shots }) => shots.filter(isReturnable));
}

/** The same of shots that were taken back, and come again from their file. Only that they were no shots is over. */
export function saidBefore(log: Log, run: DevelopmentRun, applied: DevelopmentRun): DevelopmentDisposition[] {
  const said = log.filter((each) => !isTakingBack(each));
  if (said.length === 0) return [];
  return addedShots(run, applied).flatMap((shot) => {
    const former = shotsOf(run)
      .filter((each) => isSameRound(each, shot))
      .sort((a, b) => countOf(a.velocitySourceReference) - countOf(b.velocitySourceReference))
      .at(-1);
    return former ? saidAnew(said, former, shot) : [];
  });
}

/** What says that rounds of a session don't count, now that they are shots of the run. */
export function leftOutInSession(
  run: DevelopmentRun,
  applied: DevelopmentRun,
  { id, mappings }: DevelopmentChronographImport,
  now: string,
): DevelopmentDisposition[] {
  const said = new Map(mappings.map(({ physicalRoundId, leftOut }) => [physicalRoundId, leftOut]));
  return addedShots(run, applied).flatMap((shot) => {
    const { velocitySourceReference: reference, velocitySourceObservationId: roundId } = shot;
    const leftOut = sourceOf(reference) === id && said.get(roundId ?? '');
    if (!leftOut) return [];
    return createDevelopmentDisposition({
      ...leftOut,
      run,
      targetType: 'shot_velocity',
      targetId: shot.id,
      decision: 'exclude',
      now,
    });
  });
}

/** The run once the log says this, too. */
export const withAllCounted = (run: DevelopmentRun, log: Log, said: Log): DevelopmentRun =>
  said.reduce((counted, latest, i) => withShotsCounted(counted, [...log, ...said.slice(0, i)], latest), run);

/** A mistyped velocity was no shot, and is one again once that is taken back. */
function withShotsCounted(
  run: DevelopmentRun,
  dispositions: readonly DevelopmentDisposition[],
  latest: DevelopmentDisposition,
): DevelopmentRun {
  const [before, after] = [mistakenShots(dispositions), mistakenShots([...dispositions, latest])];
  const results = run.results.map((result) => {
    const standing = resultWithout(result, before).shots;
    const more = resultWithout(result, after).shots.length - standing.length;
    if (more === 0) return result;
    const isTyped = result.shots.some((shot) => shot.id === latest.targetId && !isOfFile(shot));
    return {
      ...result,
      actualShotsFired: Math.max(0, result.actualShotsFired + more),
      countedShots: Math.max(0, countedByHand(result, standing) + (isTyped ? more : 0)),
    };
  });
  return results.every((result, i) => result === run.results[i])
    ? run
    : updateDevelopmentRun(run, { results });
}

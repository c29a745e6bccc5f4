import { roundCalculated } from '../../shared/numbers';
import { answerTo, isCalledRight } from '../called-right';
import type { LoadProfile, VelocityOfShots } from '../record-types';
import type { Barrelled } from '../rifle/barrel';
import type { Change, MeasuredLoad } from './session-beside-load';
import { roundOfVelocity, velocityQuestion } from './velocity-time';

// What a load's owner has said that its velocity holds for.

/** As what it is kept that a load's owner has called its velocity right beside that. */
export const keptBeside = (
  { id, muzzleVelocityFps }: Pick<LoadProfile, 'id' | 'muzzleVelocityFps'>,
  { fps, sessionId }: VelocityOfShots,
): string =>
  answerTo(`${muzzleVelocityFps} fps holds beside ${roundCalculated(fps, 1)} fps of ${sessionId}`, id);

/** The same for the barrel that its rifle has now; with the next one, that is another matter. */
export const keptForBarrel = (
  { id, muzzleVelocityFps }: MeasuredLoad,
  rifle: Barrelled | undefined,
): string | undefined => {
  const changedAt = rifle?.formerBarrels?.at(-1)?.until;
  return changedAt && answerTo(`${muzzleVelocityFps} fps holds since ${changedAt}`, id);
};

/** What is asked for the rounds that the load has now. The first is the question of its form, whose answer counts here, too. */
function askedForRound(load: MeasuredLoad): string[] {
  const then = roundOfVelocity(load);
  return then ? then.since.map((round) => velocityQuestion(load.muzzleVelocityFps, then.round, round)) : [];
}

/** The same though other shots gave it to the load than its own. */
export const keptForShots = ({ id, muzzleVelocityFps }: MeasuredLoad, gap: Change['gap']): string =>
  answerTo(`${muzzleVelocityFps} fps holds, ${gap}`, id);

/** What is kept once the owner of a load has said that its velocity holds for what is fired now. */
export const keptAsItIs = (load: MeasuredLoad, rifle: Barrelled | undefined): string[] =>
  [
    keptForBarrel(load, rifle) ?? [],
    askedForRound(load)
      .slice(0, 1)
      .map((question) => answerTo(question, load.id)),
  ].flat();

type Kept = [change: Change, load: MeasuredLoad, rifle: Barrelled | undefined, answers: readonly string[]];

/** Whether its owner stands by a velocity, though this has changed since it was measured. */
export const isKept = (...kept: Kept): boolean => {
  const [{ of, isTold }, load] = kept;
  // Whoever has entered it since the load was changed has entered it for that.
  return isSaidToHold(...kept) || ((of === 'round' || isTold === true) && !roundOfVelocity(load));
};

/** The same where they have answered that question, and not only entered it. */
export function isSaidToHold(...[{ of, gap, isTold }, load, rifle, answers]: Kept): boolean {
  if (of === 'barrel') return answers.includes(keptForBarrel(load, rifle) ?? '');
  if (of === 'shots' && answers.includes(keptForShots(load, gap))) return true;
  return (of === 'round' || isTold === true) && isKeptForRound(load, answers);
}

export const isKeptForRound = (load: MeasuredLoad, answers: readonly string[]): boolean =>
  askedForRound(load).some((question) => isCalledRight(question, load.id, answers));

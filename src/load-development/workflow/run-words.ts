import { partedNotes } from '../../records/charges/charge-doubts';
import { isKept } from '../../records/charges/notes/answered-notes';
import { isAboutLoading } from '../../records/charges/notes/told-of-charge';
import { notesDoubt } from '../../records/charges/words-doubts';
import type { Doubt } from '../../ui/form/fields';
import { questionOfHeld } from '../model/plans/held-question';
import { chargesText } from '../model/plans/round-charge';
import type { DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import type { EditorField } from '../run-editor/fields';
import { isAtPoint, RUN_DETAILS } from '../run-editor/run-fields';
import { besideRounds, isDoubtful } from './box-questions';
import { asOfRounds } from './kept-words';
import type { RevisionAtHand } from './limits';
import { roundsByNow } from './loaded-boxes';
import { powdersOfPlans } from './published-by-plans';

type RunAtHand = RevisionAtHand & {
  step: DevelopmentStep;
  run: Pick<DevelopmentRun, 'id' | 'results'>;
  snapshot: Pick<LoadDevelopmentSnapshot, 'developmentBatches'>;
};

/**
 * What is written of a run and its results tells of the range, and of the bench, too: what may be of the powder there is asked about as it is on
 * a box, unless the same words were answered for there.
 */
export function runWordsDoubt(
  place: RunAtHand,
  text: string,
  { key, isAboutRounds = false }: Pick<EditorField, 'key' | 'isAboutRounds'>,
  isStoodBy: (text: string) => boolean,
): Doubt | undefined {
  if (!text.trim()) return undefined;
  const { run, step, snapshot } = place;
  const { testPointId } = run.results.find(({ id }) => isAtPoint(key, id)) ?? {};
  const all = roundsByNow(place, step);
  const rounds = testPointId ? all.filter(({ point }) => point.id === testPointId) : all;
  const beside = besideRounds(text, place, rounds, testPointId);
  const known = key === RUN_DETAILS.label.key ? asOfRounds(beside) : beside;
  const doubt = notesDoubt(text, { ...known, onlyWithUnit: !isAboutRounds });
  // Whoever says what the rounds hold is asked of all that may be in them.
  if (doubt && !doubt.isAnsweredBy) return doubt;
  const powders = [...powdersOfPlans(snapshot), ...rounds.map(({ powder }) => powder)];
  const { own } = partedNotes(text, known);
  // "Loaded on Sunday" is harmless on a box, too.
  const isAsked =
    doubt !== undefined || (isAboutRounds && isAboutLoading(own, powders) && isDoubtful(own, place, known));
  const limited = rounds.filter(({ limits }) => limits.publishedMaxCharge);
  const held = chargesText(limited);
  const message = questionOfHeld(limited);
  const isAnswered = () =>
    isStoodBy(text) ||
    isKept(message, snapshot.answers, (former) => former === text.trim()) ||
    snapshot.developmentBatches.some(({ runId, notes }) => runId === run.id && notes === text.trim());
  return isAsked && held && !isAnswered() ? { message, kept: `YES, ${held.toUpperCase()}` } : undefined;
}

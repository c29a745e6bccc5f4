import type { Question } from '../../core/asking';
import { type Held, heldLabel, recordedWith } from '../../records/charges/held-rounds';
import type { Doubt } from '../../ui/form/fields';
import { loadedWith, type RoundCharge, roundsAt } from '../model/plans/round-charge';
import type { DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import { heldInsteadText, withHeld } from '../model/runs/held-charge';
import { grainsOf } from '../model/values/quantity';
import { isAtPoint, pointFields } from '../run-editor/run-fields';
import { aboveMaximum, roundsByNow } from './loaded-boxes';
import type { RevisionAtHand } from './plan-words';

// What rounds were found to hold may be more than they should have: whoever takes that back says it of rounds that may still lie in their box.

/** The run as it is saved, without what was typed since. */
type AtSavedRun = RevisionAtHand & { step: DevelopmentStep; run: DevelopmentRun };

/** What somebody has said of the rounds of these test points. */
export interface SaidToHold {
  held: Held;
  pointIds: readonly string[];
}

const grainsIn = ({ mayHold }: RoundCharge): number => (mayHold ? grainsOf(mayHold) : Infinity);

interface Released {
  message: string;
  /** "up to 46 gr" */
  recorded: string;
  /** "43 gr N 150" */
  now: string;
}

/**
 * What there is to ask where a run says less of these rounds than they were recorded with, or gives them the planned powder in place of the one
 * that was found in them.
 */
function releasedIn(
  { run: saved, ...place }: AtSavedRun,
  next: Pick<DevelopmentRun, 'results'>,
  testPointId: string,
  isEmptied = false,
): Released | undefined {
  const [before, after] = [saved, next].map(
    ({ results }) => roundsAt(roundsByNow(place, place.step, results), testPointId)[0]!,
  ) as [RoundCharge, RoundCharge];
  if (!before.instead) return undefined;
  const isLess = grainsIn(after) < grainsIn(before);
  if (!isEmptied && !isLess && after.powder === before.powder) return undefined;
  const recorded = heldInsteadText(before.instead);
  const above = aboveMaximum(before);
  const now = loadedWith(after);
  const message = [
    recordedWith(recorded),
    above && `By now ${above.most} is the most that is published.`,
    `Were they loaded with ${now}?`,
  ];
  return { message: message.filter(Boolean).join(' '), recorded, now };
}

/** Asked of whoever types that: once, of all that is typed of these rounds by now. */
function releasedDoubt(
  place: AtSavedRun,
  typed: DevelopmentRun,
  text: string,
  key: string,
): Doubt | undefined {
  const { run: saved } = place;
  const result = saved.results.find(({ id }) => isAtPoint(key, id));
  if (!result) return undefined;
  const { charge, ofSome, powder } = pointFields(result.id, 0);
  const fields = [charge, ofSome, powder];
  const field = fields.find((each) => each.key === key);
  if (!field) return undefined;
  const next = field.enter(typed, text);
  const isReleasedBy = (each: (typeof fields)[number]) => {
    const left = each.load(next);
    const isEmptied = left === '' && each.load(saved) !== '';
    return releasedIn(place, each.enter(saved, left), result.testPointId, isEmptied) !== undefined;
  };
  const isAskedHere = fields.find(isReleasedBy) === field;
  const released = isAskedHere ? releasedIn(place, next, result.testPointId, true) : undefined;
  return (
    released && {
      message: released.message,
      answer: { label: heldLabel(released.recorded), enters: field.load(saved) },
      kept: `YES, ${released.now.toUpperCase()}`,
      isFault: true,
    }
  );
}

/** Asked of whoever answers that, once for all test points of which the same is so. */
export function releasedQuestions(place: AtSavedRun, { held, pointIds }: SaidToHold): Question[] {
  const next = withHeld(place.run, pointIds, held);
  const released = pointIds.flatMap((id) => releasedIn(place, next, id) ?? []);
  return [...new Map(released.map((each) => [each.message, each])).values()].map(
    ({ message, recorded, now }) => ({
      title: 'What do these rounds hold?',
      message,
      confirm: `YES, ${now.toUpperCase()}`,
      cancel: heldLabel(recorded),
      isCancelFirst: true,
    }),
  );
}

/** That comes first, but for what can be no charge: it takes the place of none. */
export const orReleased = (
  doubt: Doubt | undefined,
  ...typed: Parameters<typeof releasedDoubt>
): Doubt | undefined => (doubt?.needsUnit ? doubt : (releasedDoubt(...typed) ?? doubt));

import { recordedWith } from '../../records/charges/held-rounds';
import type { Doubt } from '../../ui/form/fields';
import { loadedWith, type RoundCharge, roundsAt } from '../model/plans/round-charge';
import type { DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import { heldInsteadText } from '../model/runs/held-charge';
import { grainsOf } from '../model/values/quantity';
import { isAtPoint, pointFields } from '../run-editor/run-fields';
import { aboveMaximum, roundsByNow } from './loaded-boxes';
import type { RevisionAtHand } from './plan-words';

// What rounds were found to hold may be more than they should have: whoever takes that back says it of rounds that may still lie in their box.

/** The run as it is saved, without what was typed since. */
type AtSavedRun = RevisionAtHand & { step: DevelopmentStep; run: DevelopmentRun };

const grainsIn = ({ mayHold }: RoundCharge): number => (mayHold ? grainsOf(mayHold) : Infinity);

/** Asked of whoever types less than their rounds were recorded with, or the planned powder in place of the one that was found in them. */
function releasedDoubt(place: AtSavedRun, text: string, key: string): Doubt | undefined {
  const { step, run: saved } = place;
  const result = saved.results.find(({ id }) => isAtPoint(key, id));
  if (!result) return undefined;
  const { charge, ofSome, powder } = pointFields(result.id, 0);
  const field = [charge, ofSome, powder].find((each) => each.key === key);
  if (!field) return undefined;
  const roundOf = ({ results }: DevelopmentRun) =>
    roundsAt(roundsByNow(place, step, results), result.testPointId)[0]!;
  const recorded = roundOf(saved);
  if (!recorded.instead) return undefined;
  const typed = roundOf(field.enter(saved, text));
  const isLess = grainsIn(typed) < grainsIn(recorded);
  if (text.trim() !== '' && !isLess && typed.powder === recorded.powder) return undefined;
  const held = heldInsteadText(recorded.instead);
  const above = aboveMaximum(recorded);
  const loaded = loadedWith(typed);
  return {
    message: [
      recordedWith(held),
      above && `By now ${above.most} is the most that is published.`,
      `Were they loaded with ${loaded}?`,
    ]
      .filter(Boolean)
      .join(' '),
    answer: { label: `THEY HOLD ${held.toUpperCase()}`, enters: field.load(saved) },
    kept: `YES, ${loaded.toUpperCase()}`,
    isFault: true,
  };
}

/** That comes first, but for what can be no charge: it takes the place of none. */
export const orReleased = (
  doubt: Doubt | undefined,
  ...typed: Parameters<typeof releasedDoubt>
): Doubt | undefined => (doubt?.needsUnit ? doubt : (releasedDoubt(...typed) ?? doubt));

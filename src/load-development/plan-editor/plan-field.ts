import { doubtOf } from '../../records/plausible/plausible';
import type { FormField } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import type { PowderPlan, Published } from '../model/plans/plan-powders';
import type { ChargeLimits } from '../model/records/plan-types';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { asEntered, besideStart, limitsOfRecipe, lowerInPlan, plannedDoubt } from './charge-doubts';
import type { Edit } from './inputs';
import { countedInPlan, printedWordsDoubt } from './written-doubts';

/** A field of the plan editor: what it shows of all that stands there, and what a typed text makes of that. */
export interface PlanField extends FormField {
  load(state: PlanEditorState): string;
  enter(text: string): Edit;
}

export type Look = Partial<
  Pick<
    PlanField,
    | 'keyboard'
    | 'unit'
    | 'isOnTarget'
    | 'isStep'
    | 'multiline'
    | 'placeholder'
    | 'fullName'
    | 'problem'
    | 'doubt'
    | 'counted'
    | 'isNote'
  >
>;

export const field = (
  key: string,
  label: string,
  load: PlanField['load'],
  enter: PlanField['enter'],
  look: Look = {},
): PlanField => ({ key, label, load, enter, read: (typed) => typed, ...look });

/** A text that is no such number holds up the commit for as long as it stands there. */
export const numeric = (key: string, problem = 'Enter a plain number, such as 41.5, or leave it empty.') => ({
  keyboard: 'decimal' as const,
  problem: (_: unknown, { unappliedInputKeys }: PlanEditorState) =>
    unappliedInputKeys.includes(key) ? problem : undefined,
});

export const needed = (missing: string) => ({
  problem: (text: string) => (text.trim() ? undefined : missing),
});

/** What is published for a powder. */
export const weighed = { doubt: (grains: number, plan: PlanEditorState) => plannedDoubt(grains, plan) };

/** A charge of a powder, which is held to what is published for that: the recipe's, where no other one is named. */
export const weighedOf = (limitsIn: (plan: PlanEditorState) => ChargeLimits = limitsOfRecipe) => ({
  doubt: (grains: number, plan: PlanEditorState) => plannedDoubt(grains, plan, limitsIn(plan)),
});

/** Words that are printed beside charges. */
export const printedBeside = (stepOrPointId?: string) => ({
  doubt: (words: string, state: PlanEditorState) => printedWordsDoubt(words, state, stepOrPointId),
  counted: (state: PlanEditorState) => countedInPlan(state, stepOrPointId),
});

/** A published maximum, which is judged beside the start that stands there with it. */
export const asMaximum = (
  maximum: PlanField,
  start: PlanField,
  ownOf: (plan: PowderPlan) => Published,
): PlanField => ({
  ...maximum,
  doubt(grains: number, state: PlanEditorState) {
    const slip = maximum.doubt?.(grains, state);
    // What no cartridge holds would hold no charge to anything.
    if (slip) return doubtOf('powderChargeGrains', grains) ? { ...slip, mayStand: false } : slip;
    return (
      besideStart(grains, readTypedNumber(start.load(state)), state) ??
      lowerInPlan(grains, ownOf(asEntered(state)), asEntered(state))
    );
  },
});

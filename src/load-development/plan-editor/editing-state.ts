import { isSameContent } from '../../shared/same-content';
import { textOf } from '../../shared/stored-values';
import { recipeCharge } from '../model/plans/recipe-charge';
import type { DevelopmentPlan, DevelopmentRevision } from '../model/records/plan-types';
import type { DevelopmentQuantity } from '../model/values/quantity';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { PUBLISHED_LIMITS, RECIPE_QUANTITIES } from './inputs';
import { RECIPE_CHARGE_KEY } from './same-charge-question';

/** What a revision keeps of all that stands in the editor. */
export type RevisionContent = Pick<PlanEditorState, 'title' | 'fixedRecipe' | 'safetyEnvelope' | 'steps'>;

export const contentOf = ({
  title,
  fixedRecipe,
  safetyEnvelope,
  steps,
}: RevisionContent): RevisionContent => ({ title, fixedRecipe, safetyEnvelope, steps });

/** The same with texts that are no value yet, as they stand in their fields. */
export function asTyped(state: PlanEditorState): RevisionContent {
  const content = contentOf(state);
  const textsOf = (holder: 'fixedRecipe' | 'safetyEnvelope') =>
    Object.fromEntries(
      [...RECIPE_QUANTITIES, ...PUBLISHED_LIMITS]
        .filter((input) => input.holder === holder && state.unappliedInputKeys.includes(input.key))
        .map(({ key, quantity }) => [quantity, { enteredText: state.rawInputByKey[key], unit: '' }]),
    );
  return {
    ...content,
    fixedRecipe: { ...content.fixedRecipe, ...textsOf('fixedRecipe') },
    safetyEnvelope: { ...content.safetyEnvelope, ...textsOf('safetyEnvelope') },
  };
}

/** The editor as it opens on a revision that nobody has begun to change. */
export function editingStateOf(plan: DevelopmentPlan, revision: DevelopmentRevision): PlanEditorState {
  const quantities = [...RECIPE_QUANTITIES, ...PUBLISHED_LIMITS].map(({ key, holder, quantity, number }) => {
    const members = revision[holder] as unknown as Record<string, unknown>;
    const value = members[quantity] as DevelopmentQuantity | null;
    return [key, value?.enteredText ?? textOf(members[number])];
  });
  return {
    ...contentOf(revision),
    canonicalDirty: false,
    unappliedInputKeys: [],
    revisionReason: '',
    branchLabel: '',
    templateName: `${plan.title} workflow`,
    progressionByStepId: {},
    pointInputByPointId: {},
    rawInputByKey: {
      ...Object.fromEntries(quantities),
      [RECIPE_CHARGE_KEY]: recipeCharge(revision.fixedRecipe)?.enteredText ?? '',
    },
  };
}

/** Whether the editor holds something that would be missed: a name typed for a branch alone would not. */
export const isPending = ({ canonicalDirty, unappliedInputKeys }: PlanEditorState): boolean =>
  canonicalDirty || unappliedInputKeys.length > 0;

const NO_ASIDES = { revisionReason: '', branchLabel: '', templateName: '' };

/**
 * The editor of a revision that was made of `made`, while `typed` stands in the old one: keys that came since stay, and
 * so does the name of a branch that had to wait for the revision.
 */
export function carriedOver(
  { made, typed }: { made: PlanEditorState; typed: PlanEditorState },
  plan: DevelopmentPlan,
  revision: DevelopmentRevision,
): PlanEditorState {
  const isTypedOn = !isSameContent({ ...made, ...NO_ASIDES }, { ...typed, ...NO_ASIDES });
  return {
    ...(isTypedOn ? typed : editingStateOf(plan, revision)),
    canonicalDirty: isTypedOn && !isSameContent(contentOf(typed), contentOf(revision)),
    branchLabel: typed.branchLabel,
    revisionReason: typed.revisionReason === made.revisionReason ? '' : typed.revisionReason,
  };
}

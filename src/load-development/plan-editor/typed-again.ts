import { isSameContent } from '../../shared/same-content';
import { saysOwnCharges } from '../model/plans/plan-powders';
import { isSamePowder } from '../model/plans/powder';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { contentOf } from './editing-state';
import { LIMIT_FIELDS, REASON, RECIPE_FIELDS, SOURCE, TITLE } from './fields';
import type { PlanField } from './plan-field';
import { pointFields, powderFields, stepFields } from './step-fields';

const fieldsOf = ({ steps }: PlanEditorState): PlanField[] => [
  ...[TITLE, ...RECIPE_FIELDS, SOURCE, ...LIMIT_FIELDS],
  ...steps.flatMap((step) => [
    ...Object.values(stepFields(step.id)),
    ...step.testPoints.flatMap(({ id }, i) => {
      const { value, unit, shots, label, notes } = pointFields(step, id, i + 1);
      const ofPowder = saysOwnCharges(step) ? Object.values(powderFields(step, id, i + 1)).flat() : [];
      // A value may rename its point.
      return [value, unit, shots, label, notes, ...ofPowder];
    }),
  ]),
  REASON,
];

/**
 * What was typed over one revision, typed into another one. Null where only the owner can say what is to become of it: both
 * change the same, a charge would come to another powder, or more than the text of fields was changed.
 */
export function typedAgain(
  before: PlanEditorState,
  typed: PlanEditorState,
  into: PlanEditorState,
): PlanEditorState | null {
  const changed = fieldsOf(before).filter((field) => field.load(typed) !== field.load(before));
  const enterIn = (state: PlanEditorState) =>
    changed.reduce((entered, field) => field.enter(field.load(typed))(entered), state);
  const isOnePowder = [typed, into].every(({ fixedRecipe }) => isSamePowder(fixedRecipe, before.fixedRecipe));
  const isFree = changed.every((field) => field.load(into) === field.load(before));
  if (!isOnePowder || !isFree || !isSameContent(contentOf(enterIn(before)), contentOf(typed))) return null;
  return enterIn(into);
}

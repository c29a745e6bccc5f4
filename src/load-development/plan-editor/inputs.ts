import { nowIso } from '../../shared/times';
import { powderText } from '../model/plans/powder';
import { RECIPE_MEASURES } from '../model/plans/recipe-parts';
import type { FixedRecipe, SafetyEnvelope } from '../model/records/plan-types';
import {
  createCanonicalDevelopmentQuantity,
  type DevelopmentVariable,
  developmentQuantityNumber,
} from '../model/values/quantity';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';

/** One change of all that stands in the plan editor. */
export type Edit = (state: PlanEditorState) => PlanEditorState;

/** Marks what a revision keeps as changed. */
export const edited = (state: PlanEditorState): PlanEditorState =>
  state.canonicalDirty ? state : { ...state, canonicalDirty: true };

/** An input whose text is no value yet holds up the commit, until it is one or is cleared. */
export function judged(state: PlanEditorState, key: string, isValid: boolean): PlanEditorState {
  const { unappliedInputKeys: keys } = state;
  if (keys.includes(key) !== isValid) return state;
  const unappliedInputKeys = isValid ? keys.filter((other) => other !== key) : [...keys, key];
  return { ...state, unappliedInputKeys };
}

/** Keeps a text as it was typed. */
export const typed = (state: PlanEditorState, key: string, text: string, isValid: boolean): PlanEditorState =>
  judged({ ...state, rawInputByKey: { ...state.rawInputByKey, [key]: text } }, key, isValid);

/** Null when the text is no charge. */
export const typedCharge = (enteredText: string) =>
  createCanonicalDevelopmentQuantity({ enteredText, unit: 'gr', variable: 'powder_charge_grains' });

/** A measured value of the recipe or of the published limits. Nothing is ever converted into another unit. */
export interface QuantityInput {
  key: string;
  label: string;
  unit: string;
  variable: DevelopmentVariable;
  holder: 'fixedRecipe' | 'safetyEnvelope';
  /** Where the exact value stands, and its number for charts. */
  quantity: keyof FixedRecipe | keyof SafetyEnvelope;
  number: keyof FixedRecipe | keyof SafetyEnvelope;
}

export const RECIPE_QUANTITIES: readonly QuantityInput[] = RECIPE_MEASURES.map(({ name, ...measure }) => ({
  ...measure,
  key: `recipe.${measure.quantity}`,
  label: `${name} (${measure.unit})`,
  holder: 'fixedRecipe',
}));

export const LANDS_KEY = 'recipe.landsContactCbto';

const limit = (name: 'publishedStartCharge' | 'publishedMaxCharge', label: string): QuantityInput => ({
  key: `safety.${name}`,
  label: `${label} (gr)`,
  unit: 'gr',
  variable: 'powder_charge_grains',
  holder: 'safetyEnvelope',
  quantity: name,
  number: `${name}Grains`,
});

export const PUBLISHED_LIMITS: readonly QuantityInput[] = [
  limit('publishedStartCharge', 'Published start'),
  limit('publishedMaxCharge', 'Published maximum'),
];

/** What is entered of the rifling was measured in the barrel that is on, be it the number that stood there. */
const whenMeasured = ({ fixedRecipe }: PlanEditorState, quantity: QuantityInput['quantity']) =>
  quantity === 'landsContactCbto' || (quantity === 'jump' && !fixedRecipe.landsContactCbto)
    ? { landsMeasuredAt: nowIso() }
    : {};

/** Its owner has measured the rifling anew, and found it where it was. */
export const keepLands: Edit = (state) =>
  edited({ ...state, fixedRecipe: { ...state.fixedRecipe, landsMeasuredAt: nowIso() } });

/** The powder that stood in the recipe when the published maximum was entered. */
export const MAXIMUM_ENTERED_FOR = 'safety.enteredFor';

export const enterQuantity =
  ({ key, unit, variable, holder, quantity, number }: QuantityInput, text: string): Edit =>
  (state) => {
    const value = createCanonicalDevelopmentQuantity({ enteredText: text, unit, variable });
    const members = {
      ...state[holder],
      ...{ [quantity]: value, [number]: developmentQuantityNumber(value) },
      ...whenMeasured(state, quantity),
    };
    const isValid = text.trim() === '' || value !== null;
    const entered = edited({ ...typed(state, key, text, isValid), [holder]: members });
    return quantity === 'publishedMaxCharge'
      ? typed(entered, MAXIMUM_ENTERED_FOR, powderText(state.fixedRecipe), true)
      : entered;
  };

export const enterPublishedSource =
  (publishedDataReference: string): Edit =>
  (state) =>
    edited({ ...state, safetyEnvelope: { ...state.safetyEnvelope, publishedDataReference } });

export const enterTitle =
  (title: string): Edit =>
  (state) =>
    edited({ ...state, title });

/** Words that belong to the next revision, branch or template, and not to the plan. */
export const enterAside =
  (member: 'revisionReason' | 'branchLabel' | 'templateName', text: string): Edit =>
  (state) => ({ ...state, [member]: text });

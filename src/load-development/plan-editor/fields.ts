/*
 * Builds the fields that the plan editor's form shows for the title, recipe, published limits and
 * step test points, as well as for the words of a next revision, branch or template. A field joins
 * a key and label to a reader of the editor state and to a function that turns typed text into an
 * edit. Numeric fields show the text as typed, kept in the state under their key, because a text
 * that is no value yet leaves null in the recipe. Doubts get the parsed number together with the
 * state, so a value can be judged beside the rest of the plan.
 */
import { type MeasuredLength, roundLengthDoubt } from '../../records/plausible/plausible-lengths';
import { recipeMm } from '../../records/rounds/round-lengths';
import type { Doubt } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import { RECIPE_TEXTS, type RecipeText } from '../model/plans/recipe-parts';
import {
  coalDoubt,
  type DepthMeasure,
  depthDoubt,
  jumpDoubt,
  riflingDoubt,
} from '../model/plans/round-lengths';
import type { DevelopmentVariable } from '../model/values/quantity';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { abovePublished, besideTested } from './charge-doubts';
import {
  enterAside,
  enterPublishedSource,
  enterQuantity,
  enterTitle,
  PUBLISHED_LIMITS,
  type QuantityInput,
  RECIPE_QUANTITIES,
} from './inputs';
import { enterRecipeText } from './lots';
import {
  asMaximum,
  field,
  needed,
  numeric,
  type PlanField,
  printedBeside,
  weighed,
  weighedOf,
} from './plan-field';
import { enterRecipeCharge, RECIPE_CHARGE_KEY } from './same-charge-question';
import { depthKey, enterDepth, findStep } from './steps';
import { recipeNameDoubt, sourceDoubt, titleDoubt } from './written-doubts';

/**
 * Only variables listed here are checked by roundLengthDoubt. For the others the lookup gives
 * undefined and that check is skipped.
 */
const LENGTHS: Partial<Record<DevelopmentVariable, MeasuredLength>> = {
  coal_mm: 'coalMm',
  cbto_mm: 'cbtoMm',
};

/** Lengths of the recipe that are judged beside its others. */
const BESIDE_LENGTHS: Partial<
  Record<QuantityInput['quantity'], (value: number | null, plan: PlanEditorState) => Doubt | undefined>
> = { coal: coalDoubt, cbto: riflingDoubt, jump: jumpDoubt };

function quantityField(input: QuantityInput): PlanField {
  const length = LENGTHS[input.variable];
  return {
    ...field(
      input.key,
      input.label,
      ({ rawInputByKey }) => rawInputByKey[input.key] ?? '',
      (text) => enterQuantity(input, text),
      numeric(input.key),
    ),
    read: readTypedNumber,
    ...(input.variable === 'powder_charge_grains'
      ? weighed
      : {
          // The length's own check comes first, and the comparison with the recipe's other members
          // runs only if it finds nothing. An overall length can get either doubt, a jump only the
          // second, and a quantity in neither table gets none.
          doubt: (value: number | null, plan: PlanEditorState) =>
            (length && roundLengthDoubt(length, value, recipeMm(plan.fixedRecipe))) ??
            BESIDE_LENGTHS[input.quantity]?.(value, plan),
        }),
  };
}

export const TITLE = field('title', 'Plan title', ({ title }) => title, enterTitle, {
  ...needed('Enter a title for the plan.'),
  ...printedBeside(),
  doubt: titleDoubt,
});

const QUANTITY_FIELDS = RECIPE_QUANTITIES.map(quantityField);

/** Where the owner says how much powder is in the rounds of a step that varies something else. */
export const chargePlaceKey = (stepId: string): string => `step.${stepId}.charge`;

/**
 * One result is shared by the recipe's charge, its copies beneath the steps and the published
 * start.
 */
const OF_RECIPE = weighedOf();

/** The one charge of the recipe. It stands among its members, and beneath the test points of each step that gets it. */
const chargeField = (key: string, label: string): PlanField => ({
  ...field(
    key,
    label,
    ({ rawInputByKey }) => rawInputByKey[RECIPE_CHARGE_KEY] ?? '',
    enterRecipeCharge,
    numeric(RECIPE_CHARGE_KEY),
  ),
  read: readTypedNumber,
  ...OF_RECIPE,
});

/**
 * The doubt written here replaces the one that the spread brings in, so it has to call that one
 * itself. The copies beneath the steps keep the plain doubt.
 */
export const CHARGE: PlanField = {
  ...chargeField(RECIPE_CHARGE_KEY, 'Powder charge (gr)'),
  // The first doubt found wins: the weighing itself, then the published limits, then the charges
  // already tested.
  doubt: (grains: number, state: PlanEditorState) =>
    OF_RECIPE.doubt(grains, state) ?? abovePublished(grains, state) ?? besideTested(grains, state),
};

/**
 * Only the key belongs to the step, such as "step.s1.charge" for step "s1". Text and edit both go
 * through RECIPE_CHARGE_KEY, so typing here changes the one charge wherever it is shown.
 */
export const chargeOfStep = (stepId: string): PlanField =>
  chargeField(chargePlaceKey(stepId), 'Powder in each round (gr)');

/** Beneath the test points of a step whose depth an earlier one has found. */
export const depthOfStep = (stepId: string, { name, unit, variable }: DepthMeasure): PlanField => {
  // While this key is unapplied, the typed text is no value and is shown from the raw input.
  // Otherwise the step's own seated depth is shown, or nothing if the step has none or is gone.
  const key = depthKey(stepId);
  return {
    ...field(
      key,
      `Bullets seated to ${name} (${unit})`,
      (state) =>
        state.unappliedInputKeys.includes(key)
          ? (state.rawInputByKey[key] ?? '')
          : (findStep(state, stepId)?.seated?.enteredText ?? ''),
      (text) => enterDepth(stepId, text),
      numeric(key),
    ),
    read: readTypedNumber,
    doubt(length: number | null, state: PlanEditorState) {
      const step = findStep(state, stepId);
      // The tables name lengths in millimetres, so a depth in another unit skips this check and
      // goes straight to depthDoubt.
      const measure = unit === 'mm' ? LENGTHS[variable] : undefined;
      return (measure && roundLengthDoubt(measure, length, {})) ?? (step && depthDoubt(state, step));
    },
  };
};

export const recipeTextKey = (member: RecipeText): string => `recipe.${member}`;

/**
 * These texts are read from the recipe itself, since any text is accepted as it stands. An edit of
 * a part's name may also empty or restore its lot, so one keystroke can change two fields.
 * RECIPE_FIELDS puts the charge after the third entry, so the order of RECIPE_TEXTS matters.
 */
const TEXT_FIELDS = RECIPE_TEXTS.map(([member, label]) =>
  field(
    recipeTextKey(member),
    label,
    ({ fixedRecipe }) => fixedRecipe[member],
    (text) => enterRecipeText(member, text),
    {
      // Whoever opens another tin writes its name there.
      ...(member.endsWith('Lot') && printedBeside()),
      // A bullet has a weight of its own.
      ...(member !== 'projectileLot' && { doubt: recipeNameDoubt(member) }),
    },
  ),
);

/** The powder's maker, name and lot, how much of it, and the rest. */
export const RECIPE_FIELDS: readonly PlanField[] = [
  ...TEXT_FIELDS.slice(0, 3),
  CHARGE,
  ...TEXT_FIELDS.slice(3),
  ...QUANTITY_FIELDS,
];

export const SOURCE = field(
  'safety.source',
  'Published source / edition / page',
  ({ safetyEnvelope }) => safetyEnvelope.publishedDataReference,
  enterPublishedSource,
  { doubt: sourceDoubt },
);

/**
 * Taken by position: PUBLISHED_LIMITS must keep the start first and the maximum second, which the
 * cast does not check.
 */
const [START, PUBLISHED_MAXIMUM] = PUBLISHED_LIMITS.map(quantityField) as [PlanField, PlanField];
/**
 * Spread last, so that the recipe's weighing members replace those that quantityField gave.
 */
const PUBLISHED_START = { ...START, ...OF_RECIPE };

export const LIMIT_FIELDS: readonly PlanField[] = [
  PUBLISHED_START,
  asMaximum(PUBLISHED_MAXIMUM, PUBLISHED_START, ({ fixedRecipe, safetyEnvelope }) => ({
    powder: fixedRecipe,
    limits: safetyEnvelope,
  })),
];

/**
 * The key is also the name of the state member. enterAside leaves canonicalDirty alone, so words
 * typed here do not by themselves mark the plan as changed.
 */
const aside = (
  member: 'revisionReason' | 'branchLabel' | 'templateName',
  label: string,
  placeholder?: string,
): PlanField =>
  field(
    member,
    label,
    (state) => state[member],
    (text) => enterAside(member, text),
    { placeholder, ...printedBeside() },
  );

export const REASON = aside(
  'revisionReason',
  'Reason for this revision',
  'What changed after the last range trip?',
);
export const BRANCH = aside('branchLabel', 'New branch name', 'Plan B - different powder');
export const TEMPLATE = aside('templateName', 'Template name');

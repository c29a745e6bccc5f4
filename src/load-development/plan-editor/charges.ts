import type { Question } from '../../core/asking';
import { readNumber } from '../../shared/numbers';
import { textOf } from '../../shared/stored-values';
import { powderText } from '../model/plans/powder';
import {
  greaterNumbers,
  isSameChargeOpen,
  pointPowder,
  recipeCharge,
  valuesText,
  withRecipeCharge,
  withSameCharge,
} from '../model/plans/round-charge';
import type {
  DevelopmentStep,
  DevelopmentTestPoint,
  FixedRecipe,
  PointPowder,
} from '../model/records/plan-types';
import { createCanonicalDevelopmentQuantity, developmentQuantityLabel } from '../model/values/quantity';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { type Edit, edited, typed } from './inputs';
import { changeStep, findStep } from './steps';

export const RECIPE_CHARGE_KEY = 'recipe.powderCharge';

const grains = (enteredText: string) =>
  createCanonicalDevelopmentQuantity({ enteredText, unit: 'gr', variable: 'powder_charge_grains' });

/**
 * The charge of all rounds whose step varies something else. Typed beneath a step's test points, it is said of what stands there,
 * unless that may be a greater charge: then, and of the other steps, the owner is asked.
 */
export const enterRecipeCharge =
  (text: string, stepId?: string): Edit =>
  (state) => {
    const charge = grains(text);
    const isValid = text.trim() === '' || charge !== null;
    const said = edited({
      ...typed(state, RECIPE_CHARGE_KEY, text, isValid),
      fixedRecipe: withRecipeCharge(state.fixedRecipe, charge),
    });
    if (!charge) return said;
    const doubtful = said.steps.filter((step) => greaterNumbers(step, charge).length > 0);
    const asked = doubtful.reduce<PlanEditorState>(
      (next, { id }) => changeStep(id, () => ({ sameChargeBeside: undefined }))(next),
      said,
    );
    return stepId && !doubtful.some(({ id }) => id === stepId)
      ? confirmSameCharge({ id: stepId })(asked)
      : asked;
  };

/** Steps that the owner hasn't said yet to get the recipe's charge, where there is one. */
const openSteps = ({ fixedRecipe, steps }: Pick<PlanEditorState, 'fixedRecipe' | 'steps'>) =>
  recipeCharge(fixedRecipe) ? steps.filter(isSameChargeOpen) : [];

export const confirmSameCharge =
  (...steps: readonly Pick<DevelopmentStep, 'id'>[]): Edit =>
  (state) =>
    steps.reduce((next, { id }) => changeStep(id, withSameCharge)(next), state);

/** Where the first of them is. */
export const firstOpenStep = (state: PlanEditorState): string | undefined => openSteps(state)[0]?.id;

/** The greatest number in the steps' words that may be more powder than the recipe's charge; empty where none may. */
export function greaterText(recipe: FixedRecipe, steps: readonly DevelopmentStep[]): string {
  const charge = recipeCharge(recipe);
  const numbers = charge ? steps.flatMap((step) => greaterNumbers(step, charge)) : [];
  return numbers.sort((a, b) => (readNumber(b) ?? 0) - (readNumber(a) ?? 0))[0] ?? '';
}

/** Asked once for all steps, before they are saved. */
export function chargeQuestion(
  state: Pick<PlanEditorState, 'fixedRecipe' | 'steps'>,
): { question: Question; confirmed: Edit } | null {
  const steps = openSteps(state);
  if (steps.length === 0) return null;
  const charge = developmentQuantityLabel(recipeCharge(state.fixedRecipe));
  const told = steps.map((step) => {
    const values = valuesText(step);
    return `${state.steps.indexOf(step) + 1}. ${step.name}${values && `: ${values}`}`;
  });
  const powder = [charge, powderText(state.fixedRecipe)].filter(Boolean).join(' ');
  const greater = greaterText(state.fixedRecipe, steps);
  return {
    question: {
      title: greater
        ? `${charge}, though ${greater} is written there?`
        : `${charge} in each of these rounds?`,
      message: `${told.join('\n')}\n\nEach round gets ${powder}, whatever else is written there. If ${greater || 'a value'} is a powder charge, change it: choose at that step where its charge stands.`,
      confirm: `YES, ${charge.toUpperCase()} IN EACH`,
      cancel: 'CHANGE IT',
      // Pressed out of habit, it would send a charge to the bench that nobody has compared with the limits.
      isDestructive: true,
    },
    confirmed: confirmSameCharge(...steps),
  };
}

export const CHARGE_PLACES = ['recipe', 'points', 'values'] as const;
/** Where a step's charges stand. */
export type ChargePlace = (typeof CHARGE_PLACES)[number];

export const chargePlaceOf = ({ variable, hasOwnCharges }: DevelopmentStep): ChargePlace => {
  if (variable === 'powder_charge_grains') return 'values';
  return hasOwnCharges ? 'points' : 'recipe';
};

/** "43.5 gr", typed where any text could stand. */
const IN_GRAINS = /^(\S+?)\s*(?:gr|gn|grains?)$/i;

/** The owner says that the point's value is its charge. */
const asCharge = (point: DevelopmentTestPoint): DevelopmentTestPoint => {
  const { enteredText: typedText = textOf(point.value), unit: typedUnit = point.unit ?? '' } =
    point.quantity ?? {};
  const [, number] = IN_GRAINS.exec(typedText.trim()) ?? [];
  const [enteredText, unit] = number ? [number, 'gr'] : [typedText, typedUnit];
  // Nobody has chosen "count": it stands there until somebody does.
  const isOpen = ['', 'count'].includes(unit.trim().toLowerCase());
  const chosen = isOpen ? 'gr' : unit;
  return {
    ...point,
    value: enteredText || null,
    unit: chosen,
    quantity: createCanonicalDevelopmentQuantity({
      enteredText,
      unit: chosen,
      variable: 'powder_charge_grains',
    }),
  };
};

export const chooseChargePlace =
  (stepId: string, place: ChargePlace): Edit =>
  (state) => {
    if (place !== 'values') return changeStep(stepId, () => ({ hasOwnCharges: place === 'points' }))(state);
    const pointInputByPointId = { ...state.pointInputByPointId };
    for (const { id } of findStep(state, stepId)?.testPoints ?? []) delete pointInputByPointId[id];
    return changeStep(stepId, ({ testPoints }) => ({
      variable: 'powder_charge_grains',
      customVariable: null,
      hasOwnCharges: false,
      testPoints: testPoints.map(asCharge),
    }))({ ...state, pointInputByPointId });
  };

export type PowderMember = Exclude<keyof PointPowder, 'name'>;

export const powderKey = (pointId: string, member: PowderMember): string => `point.${pointId}.${member}`;

const findPoint = (state: PlanEditorState, stepId: string, pointId: string) => {
  const step = findStep(state, stepId);
  const point = step?.testPoints.find(({ id }) => id === pointId);
  return step && point ? pointPowder(step, point) : null;
};

export function pointPowderText(
  state: PlanEditorState,
  stepId: string,
  pointId: string,
  member: PowderMember,
): string {
  const key = powderKey(pointId, member);
  if (state.unappliedInputKeys.includes(key)) return state.rawInputByKey[key] ?? '';
  return findPoint(state, stepId, pointId)?.[member]?.enteredText ?? '';
}

export const enterPointPowder =
  (stepId: string, pointId: string, member: PowderMember, text: string): Edit =>
  (state) => {
    const before = findPoint(state, stepId, pointId);
    if (!before) return state;
    const value = grains(text);
    const powder = { ...before, [member]: value };
    const kept = typed(state, powderKey(pointId, member), text, text.trim() === '' || value !== null);
    return changeStep(stepId, ({ testPoints }) => ({
      testPoints: testPoints.map((point) => (point.id === pointId ? { ...point, powder } : point)),
    }))(kept);
  };

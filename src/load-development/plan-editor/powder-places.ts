import { textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import { named, type Published, pointPowder, saysOwnCharges } from '../model/plans/plan-powders';
import { powderText } from '../model/plans/powder';
import type { DevelopmentStep, DevelopmentTestPoint, PointPowder } from '../model/records/plan-types';
import { createCanonicalDevelopmentQuantity } from '../model/values/quantity';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { type Edit, MAXIMUM_ENTERED_FOR, typed, typedCharge } from './inputs';
import { changePoint } from './points';
import { changeStep, chooseVariable, findStep } from './steps';

// Where the powder of a step's rounds is said, and what is published for it there.

export const CHARGE_PLACES = ['recipe', 'points', 'values', 'powders'] as const;
/** Where a step's powder stands. */
export type ChargePlace = (typeof CHARGE_PLACES)[number];

export const chargePlaceOf = ({ variable, hasOwnCharges }: DevelopmentStep): ChargePlace => {
  if (variable === 'powder_charge_grains') return 'values';
  if (variable === 'powder') return 'powders';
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

/** That was no charge: only that answer had made grains of it. */
const asNoCharge = ({ value, unit, quantity, ...point }: DevelopmentTestPoint): DevelopmentTestPoint => {
  const enteredText = quantity?.enteredText ?? textOf(value);
  const open = unit === 'gr' ? 'count' : (unit ?? '');
  return {
    ...point,
    value,
    unit: open,
    quantity: createCanonicalDevelopmentQuantity({ enteredText, unit: open, variable: 'custom' }),
  };
};

/** A step that no longer compares powders keeps their names at its points. */
const asNoPowder = (point: DevelopmentTestPoint): DevelopmentTestPoint => ({
  ...point,
  powderName: textOf(point.value).trim(),
});

/** Its values say nothing of the powder any more. */
function withoutVariedPowder({ variable, testPoints }: DevelopmentStep): Partial<DevelopmentStep> {
  const asOther =
    variable === 'powder' ? asNoPowder : variable === 'powder_charge_grains' ? asNoCharge : undefined;
  return asOther
    ? { variable: 'custom', customVariable: 'Configuration', testPoints: testPoints.map(asOther) }
    : {};
}

export const chooseChargePlace =
  (stepId: string, place: ChargePlace): Edit =>
  (state) => {
    if (place === 'powders') return chooseVariable(stepId, 'powder')(state);
    if (place !== 'values') {
      return changeStep(stepId, (step) => ({
        ...withoutVariedPowder(step),
        hasOwnCharges: place === 'points',
      }))(state);
    }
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

const findPoint = (state: Pick<PlanEditorState, 'steps'>, stepId: string, pointId: string) => {
  const step = findStep(state, stepId);
  const point = step?.testPoints.find(({ id }) => id === pointId);
  return step && point ? pointPowder(step, point) : null;
};

/** What a point says is published for its own powder. */
export function publishedAt(
  state: Pick<PlanEditorState, 'steps'>,
  stepId: string,
  pointId: string,
): Published {
  const {
    name = '',
    publishedStartCharge = null,
    publishedMaxCharge = null,
  } = findPoint(state, stepId, pointId) ?? {};
  return { powder: named(name), limits: { publishedStartCharge, publishedMaxCharge } };
}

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

/**
 * The points of a step where the limits of their powder are entered: where the plan names it first, and wherever some stand.
 * The recipe's stand with the recipe.
 */
export function pointsWithLimits(
  plan: Pick<PlanEditorState, 'fixedRecipe' | 'steps'>,
  step: DevelopmentStep,
): string[] {
  const { powderName } = plan.fixedRecipe;
  const seen = new Set([powderName, powderText(plan.fixedRecipe)].map(bareName).filter(Boolean));
  const found: string[] = [];
  for (const each of plan.steps) {
    for (const point of saysOwnCharges(each) ? each.testPoints : []) {
      const { name, publishedStartCharge, publishedMaxCharge } = pointPowder(each, point);
      const isNew = name ? !seen.has(bareName(name)) : each.variable === 'powder';
      if (each.id === step.id && (isNew || publishedStartCharge || publishedMaxCharge)) found.push(point.id);
      if (name) seen.add(bareName(name));
    }
  }
  return found;
}

export const enterPointPowder =
  (stepId: string, pointId: string, member: PowderMember, text: string): Edit =>
  (state) => {
    const before = findPoint(state, stepId, pointId);
    if (!before) return state;
    const value = typedCharge(text);
    const powder = { ...before, [member]: value };
    const kept = typed(state, powderKey(pointId, member), text, text.trim() === '' || value !== null);
    return changePoint(stepId, pointId, { powder })(kept);
  };

/** For which powders somebody has typed the published maximum, be it the number that stood there. */
export const maximaEnteredFor = ({ rawInputByKey, steps }: PlanEditorState): string[] => [
  ...(MAXIMUM_ENTERED_FOR in rawInputByKey ? [rawInputByKey[MAXIMUM_ENTERED_FOR]!] : []),
  ...steps.flatMap((step) =>
    step.testPoints
      .filter(({ id }) => powderKey(id, 'publishedMaxCharge') in rawInputByKey)
      .map((point) => pointPowder(step, point).name),
  ),
];

/** What was entered before a powder had its name belongs to the first one that is named: another one has limits of its own. */
export const withNamedPowders: Edit = (state) => {
  const powder = powderText(state.fixedRecipe);
  const named = state.rawInputByKey[MAXIMUM_ENTERED_FOR] === '' && powder !== '';
  const isOpen = (step: DevelopmentStep, point: DevelopmentTestPoint) =>
    point.powder?.name === '' && pointPowder(step, point).name !== '';
  const steps = state.steps.map((step) =>
    step.testPoints.some((point) => isOpen(step, point))
      ? {
          ...step,
          testPoints: step.testPoints.map((point) =>
            isOpen(step, point) ? { ...point, powder: pointPowder(step, point) } : point,
          ),
        }
      : step,
  );
  const isSame = steps.every((step, i) => step === state.steps[i]);
  const settled = isSame ? state : { ...state, steps };
  return named ? typed(settled, MAXIMUM_ENTERED_FOR, powder, true) : settled;
};

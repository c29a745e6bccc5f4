import type { Question } from '../../core/asking';
import { farLessDoubt, notesDoubt } from '../../records/charge-doubts';
import { HOT } from '../../records/charge-words';
import { isAboveMaximum } from '../../records/known-charge';
import { powderKinship, powdersNamedIn } from '../../records/powder-names';
import { readNumber, roundDown, roundTo } from '../../shared/numbers';
import { textOf } from '../../shared/stored-values';
import { GRAINS_PER_GRAM } from '../../shared/units';
import { bareName } from '../../shared/words';
import type { Doubt } from '../../ui/form/fields';
import {
  type PowderPlan,
  pointPowder,
  publishedIn,
  recipeCharge,
  saysOwnCharges,
  withRecipeCharge,
} from '../model/plans/plan-powders';
import { powderText } from '../model/plans/powder';
import { mostPublished, roundCharges } from '../model/plans/round-charge';
import {
  doubtfulWords,
  getsRecipeCharge,
  isSameChargeOpen,
  otherChargeNamed,
  valuesText,
  weightAboveMaximum,
  withSameCharge,
  withStandingAnswer,
} from '../model/plans/same-charge';
import type { DevelopmentStep, DevelopmentTestPoint, PointPowder } from '../model/records/plan-types';
import {
  createCanonicalDevelopmentQuantity,
  developmentQuantityLabel,
  grainsOf,
} from '../model/values/quantity';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { type Edit, edited, MAXIMUM_ENTERED_FOR, typed } from './inputs';
import { changePoint } from './points';
import { changeStep, chooseVariable, findStep } from './steps';

export const RECIPE_CHARGE_KEY = 'recipe.powderCharge';

const grains = (enteredText: string) =>
  createCanonicalDevelopmentQuantity({ enteredText, unit: 'gr', variable: 'powder_charge_grains' });

/**
 * What is written of a plan, of a ladder or of its points is printed beside their charges. The words of other steps are asked about
 * with all that stands there.
 */
export function printedWordsDoubt(
  words: string,
  plan: PowderPlan,
  stepOrPointId?: string,
): Doubt | undefined {
  const rounds = plan.steps.flatMap((step) =>
    roundCharges(plan, step).filter(
      ({ point, by }) => !stepOrPointId || (by !== 'recipe' && [step.id, point.id].includes(stepOrPointId)),
    ),
  );
  const known = mostPublished(rounds, words);
  return known && notesDoubt(words, known);
}

/**
 * Why what a point is called reads like another charge than its rounds have. Where the recipe says that one, its owner is asked about the
 * whole step.
 */
export function pointNameDoubt(
  plan: PowderPlan,
  pointId: string,
  name: 'value' | 'label',
): Doubt | undefined {
  const step = plan.steps.find(({ testPoints }) => testPoints.some(({ id }) => id === pointId));
  const round = step && roundCharges(plan, step).find(({ point }) => point.id === pointId);
  const other = round && round.by !== 'recipe' && otherChargeNamed(round, name);
  const otherPowder = round && otherPowderNamed(plan, round.powder, textOf(round.point[name]));
  if (otherPowder) {
    return {
      message: `“${otherPowder}” is written here, and these rounds have ${round.powder}. Both would be printed. Is it right?`,
    };
  }
  return other
    ? {
        message: `“${other}” is written here, and these rounds have ${developmentQuantityLabel(round.charge)}. Both would be printed. Is it right?`,
      }
    : undefined;
}

/** Another powder of the plan, or of its limits, that somebody wrote beside rounds of this one. */
function otherPowderNamed(plan: PowderPlan, own: string, words: string): string | undefined {
  const powders = plan.steps
    .flatMap((step) => roundCharges(plan, step).map(({ powder }) => powder))
    .concat(powderText(plan.fixedRecipe));
  return powdersNamedIn(words, powders.filter(Boolean)).find(
    (powder) => powderKinship(powder, own) === 'other',
  );
}

/** What a point compares stays as its powder where somebody called the values powders by mistake. */
export function comparedAsPowder(plan: PowderPlan, pointId: string, powder: string): Doubt | undefined {
  const point = plan.steps.flatMap(({ testPoints }) => testPoints).find(({ id }) => id === pointId);
  const isCompared = powder.trim() !== '' && bareName(powder) === bareName(textOf(point?.value));
  return isCompared
    ? {
        message: `“${powder.trim()}” is what this point compares. Is it a powder?`,
        answer: { label: 'NO, CLEAR IT', enters: '' },
      }
    : undefined;
}

const isDoubtful = (step: DevelopmentStep, state: Plan): boolean =>
  Object.values(doubtfulWords(step, state)).some((words) => words.length > 0);

/** "Match 140", "CCI 450": it may also be the name of a powder. */
const isNamed = ({ value, quantity }: DevelopmentTestPoint): boolean =>
  !quantity && textOf(value).trim() !== '';

/**
 * The charge of all rounds whose step varies something else. Typed beneath a step's test points, it is said of what stands there,
 * unless that may be a greater charge or another powder: then, and of the other steps, the owner is asked.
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
    const doubtful = said.steps.filter((step) => isDoubtful(step, said));
    const asked = doubtful.reduce<PlanEditorState>(
      (next, { id }) => changeStep(id, () => ({ sameChargeBeside: undefined }))(next),
      said,
    );
    const step = asked.steps.find(({ id }) => id === stepId);
    return step && !doubtful.some(({ id }) => id === stepId) && !step.testPoints.some(isNamed)
      ? confirmSameCharge(step)(asked)
      : asked;
  };

type Plan = Pick<PlanEditorState, 'fixedRecipe' | 'steps'>;

/** Why the recipe's charge is to be looked at again. No step may get it, and it is shown and printed with the plan all the same. */
export function abovePublished(
  grains: number,
  { safetyEnvelope: { publishedMaxCharge: maximum } }: PlanEditorState,
): Doubt | undefined {
  return maximum && isAboveMaximum(grains, grainsOf(maximum))
    ? {
        message: `${grains} gr is above ${developmentQuantityLabel(maximum)}, the most that is published. Is it right?`,
      }
    : undefined;
}

/** Why a charge for whole steps looks like a slip beside those that the plan tests one by one, such as 42.4 for 41.4, or 14 for 41. */
export function besideTested(grains: number, plan: PowderPlan): Doubt | undefined {
  const tested = plan.steps
    .flatMap((step) => roundCharges(plan, step))
    .flatMap(({ charge, by, isOfRecipe }) =>
      charge && isOfRecipe && by !== 'recipe' ? grainsOf(charge) : [],
    );
  const most = Math.max(0, ...tested);
  return tested.length > 0 && grains > most
    ? {
        message: `${grains} gr is more than any charge that this plan tests; the highest is ${most} gr. Is it right?`,
      }
    : farLessDoubt(grains, most, `the ${most} gr that this plan tests`);
}

/** The least charge of a step, where it is far less than others of its powder. It is asked about once, however long the ladder. */
export function leastCharge(
  plan: PowderPlan,
  step: DevelopmentStep,
): { pointId: string; doubt: Doubt } | undefined {
  const weighedRounds = (each: DevelopmentStep) =>
    roundCharges(plan, each).flatMap(({ point, powder, charge, by }) =>
      charge && by !== 'recipe' && grainsOf(charge) > 0
        ? { pointId: point.id, powder, grains: grainsOf(charge) }
        : [],
    );
  const all = plan.steps.flatMap(weighedRounds);
  const [least] = weighedRounds(step).sort((a, b) => a.grains - b.grains);
  if (!least) return undefined;
  const most = Math.max(...all.filter(({ powder }) => powder === least.powder).map(({ grains }) => grains));
  const doubt = farLessDoubt(least.grains, most, `the ${most} gr that this plan tests as well`);
  return doubt && { pointId: least.pointId, doubt };
}

/** No case that holds a maximum holds twice as much, and a scale may show grams: 2.95 beside a maximum of 47 gr. */
export function inGramsBeside(grains: number, plan: PowderPlan): Doubt | undefined {
  const maxima = publishedIn(plan).flatMap(({ limits: { publishedMaxCharge: maximum } }) =>
    maximum ? grainsOf(maximum) : [],
  );
  const most = Math.max(...maxima);
  const meant = roundDown(grains * GRAINS_PER_GRAM, 1);
  if (maxima.length > 0 && grains > 0 && meant < 2 * most) {
    return {
      message: `${grains} gr is hardly any powder beside the published ${most} gr. Grams?`,
      // Nobody is offered more than is published.
      instead: meant > most ? undefined : String(meant),
    };
  }
  // The maximum may have been typed in grams, too.
  return grains > 0 && grains < FEW_GRAINS
    ? {
        message: `${grains} gr is less than nearly any rifle is loaded with. Grams?`,
        instead: String(meant),
      }
    : undefined;
}

/** Only quiet loads of the smallest rifles have so little. In grams, hardly any load has more than 5. */
const FEW_GRAINS = 4;

/** Manuals begin about a tenth below their maximum. */
const FARTHEST_ABOVE_START = 1.2;

/** 54 for 45 would let every charge of a ladder through. A start that was typed in grams is asked about by itself. */
export function farAboveStart(maximum: number, start: number | null, plan: PowderPlan): Doubt | undefined {
  if (!start || maximum <= FARTHEST_ABOVE_START * start || inGramsBeside(start, plan)) return undefined;
  const percent = roundTo((maximum / start - 1) * 100, 0);
  return {
    message: `${maximum} gr is ${percent} % above the published start of ${start} gr, and manuals rarely go more than 15 % above theirs. Is it what your source says?`,
  };
}

/** Whether the owner hasn't said yet that the step gets the recipe's charge, where there is one, or at least its powder. */
export const isStepOpen = (step: DevelopmentStep, plan: Plan): boolean =>
  (!getsRecipeCharge(step) || recipeCharge(plan.fixedRecipe) !== null) &&
  isSameChargeOpen(withStandingAnswer(step, plan), plan);

/** Whoever changes the value of a tuner isn't asked for its powder once more. */
export const withStandingAnswers: Edit = (state) => {
  const steps = state.steps.map((step) => withStandingAnswer(step, state));
  return steps.every((step, i) => step === state.steps[i]) ? state : { ...state, steps };
};

/** A number that can't stand on a box is refused anyway: its owner is asked of what is written in its place. */
const isRefused = (step: DevelopmentStep, plan: PowderPlan): boolean =>
  roundCharges(plan, step).some(weightAboveMaximum);

/** Those that can be asked about at once. */
export function openSteps(plan: PowderPlan, steps = plan.steps): DevelopmentStep[] {
  const open = steps.filter((step) => isStepOpen(step, plan) && !isRefused(step, plan));
  return open.filter((step) => getsRecipeCharge(step) === getsRecipeCharge(open[0]!));
}

export const confirmSameCharge =
  (...steps: readonly Pick<DevelopmentStep, 'id'>[]): Edit =>
  (state) =>
    steps.reduce((next, { id }) => changeStep(id, (step) => withSameCharge(step, state))(next), state);

export const firstOpenStep = (state: PowderPlan): DevelopmentStep | undefined => openSteps(state)[0];

/** What in the steps' words speaks most against the recipe's charge: another powder, or the greatest number; empty where nothing does. */
function doubtfulWord(steps: readonly DevelopmentStep[], plan: Plan): string {
  const found = steps.map((step) => doubtfulWords(step, plan, HOT));
  const numbers = found.flatMap((words) => words.numbers);
  const [greatest = ''] = numbers.sort((a, b) => (readNumber(b) ?? 0) - (readNumber(a) ?? 0));
  return found.flatMap(({ powders }) => powders)[0] ?? greatest;
}

/** "41 gr N 150", or only the powder where the steps have charges of their own. */
export function sameCharge(steps: readonly DevelopmentStep[], { fixedRecipe }: Plan): string {
  const powder = powderText(fixedRecipe);
  const charge = steps.every(getsRecipeCharge) ? developmentQuantityLabel(recipeCharge(fixedRecipe)) : '';
  return charge ? `${charge} ${powder || 'of one powder'}` : powder || 'One and the same powder';
}

/** "2. Cases: Lapua · Norma" */
export function stepLine(step: DevelopmentStep, { steps }: Plan): string {
  const values = valuesText(step);
  return `${steps.indexOf(step) + 1}. ${step.name}${values && `: ${values}`}`;
}

export interface PowderQuestion {
  question: Question;
  steps: readonly DevelopmentStep[];
  /** The same where the steps stand beside it. */
  beside: string;
  /** What in the steps' words speaks against it. */
  doubt?: string;
  confirmed: Edit;
}

/** "41.5 gr Kestrel N 150" stands on a button in two lines, also in large letters. */
const LONGEST_ON_BUTTON = 28;

/** Asked once for all steps, before they are saved. */
export function chargeQuestion(plan: PowderPlan, among = plan.steps): PowderQuestion | null {
  const steps = openSteps(plan, among);
  if (steps.length === 0) return null;
  const doubt = doubtfulWord(steps, plan);
  const same = sameCharge(steps, plan);
  const charge = steps.every(getsRecipeCharge) && recipeCharge(plan.fixedRecipe);
  const isNamed = powderText(plan.fixedRecipe) !== '' && same.length <= LONGEST_ON_BUTTON;
  const given = charge && !isNamed ? developmentQuantityLabel(charge) : same;
  const each = `${given.toUpperCase()} IN EACH`;
  const title = `${same} in each of these rounds${doubt && `, though ${doubt} is written there`}?`;
  const instead =
    steps[0]!.variable === 'powder_charge_grains'
      ? 'If they get another powder, name it in the recipe, with its own limits.'
      : `If ${doubt || 'a value'} is a powder or its charge, change it: choose at that step where its powder stands.`;
  return {
    question: {
      title,
      message: `${steps.map((step) => stepLine(step, plan)).join('\n')}\n\nThat is loaded, whatever else is written there. ${instead}`,
      confirm: doubt ? `${each}, NOT ${doubt.toUpperCase()}` : `YES, ${each}`,
      cancel: 'CHANGE IT',
      // Only what speaks against it looks like a warning: one that is always red is pressed out of habit.
      isDestructive: doubt !== '',
      isCancelFirst: doubt !== '',
    },
    steps,
    beside: title,
    doubt,
    confirmed: confirmSameCharge(...steps),
  };
}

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

/** A step that no longer compares powders keeps their names at its points. */
const withoutVariedPowder = ({ variable, testPoints }: DevelopmentStep): Partial<DevelopmentStep> =>
  variable === 'powder'
    ? {
        variable: 'custom',
        customVariable: 'Configuration',
        testPoints: testPoints.map((point) => ({ ...point, powderName: textOf(point.value).trim() })),
      }
    : {};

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

/**
 * The points of a step where the limits of their powder are entered: where the plan names it first, and wherever some stand.
 * The recipe's stand with the recipe.
 */
export function pointsWithLimits(plan: Plan, step: DevelopmentStep): string[] {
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
    const value = grains(text);
    const powder = { ...before, [member]: value };
    const kept = typed(state, powderKey(pointId, member), text, text.trim() === '' || value !== null);
    return changePoint(stepId, pointId, { powder })(kept);
  };

/** Whether somebody has typed what is published, be it the number that stood there. */
export const hasEnteredMaximum = ({ rawInputByKey, steps }: PlanEditorState): boolean =>
  MAXIMUM_ENTERED_FOR in rawInputByKey ||
  steps.some(({ testPoints }) =>
    testPoints.some(({ id }) => powderKey(id, 'publishedMaxCharge') in rawInputByKey),
  );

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

import type { Question } from '../../core/asking';
import { isSold } from '../../records/charges/names/made-powders';
import { phrasesIn } from '../../records/charges/names/powders-in-words';
import { numberNamed } from '../../records/charges/numbers/charge-names';
import { HOT } from '../../records/charges/numbers/charge-words';
import { readNumber } from '../../shared/numbers';
import { textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import type { KnownPowders, Powders as Plan, PowderPlan } from '../model/plans/plan-powders';
import { isNamed, powderText } from '../model/plans/powder';
import { printedAbove, type WrittenAbove, wordsOfStep } from '../model/plans/printed-words';
import { isBought, recipeCharge, withBoughtRounds, withRecipeCharge } from '../model/plans/recipe-charge';
import { mostPublished, roundCharges } from '../model/plans/round-charge';
import {
  doubtfulWords,
  getsRecipeCharge,
  hasOnlyValues,
  isOtherMeasure,
  isSameChargeOpen,
  mayGetOther,
  openDoubts,
  powdersCalledIn,
  valuesText,
  weightAboveMaximum,
  withDoubtsSettled,
  withSameCharge,
  withStandingAnswer,
} from '../model/plans/same-charge';
import { isNoWeight } from '../model/plans/units';
import type { DevelopmentStep } from '../model/records/plan-types';
import { chargeText } from '../model/values/quantity';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { isProposed } from '../templates/proposed-words';
import { type Edit, edited, typed, typedCharge } from './inputs';
import { changeStep } from './steps';

// Whether the rounds of a step that varies something else all get what the recipe says: its owner is asked once.

export const RECIPE_CHARGE_KEY = 'recipe.powderCharge';

const isDoubtful = (step: DevelopmentStep, state: Plan): boolean =>
  Object.values(doubtfulWords(step, state)).some((words) => words.length > 0);

/** Their makers call them by numbers, too: "CCI 450". */
const HAVE_NAMES: readonly DevelopmentStep['variable'][] = ['primer', 'brass'];

/**
 * "Match 140" may also be the name of a powder, unless the step says what it names. So may a mere 140, and "Varget" in the step's own name. A
 * tenth is hardly ever counted: 40.4 may be a charge.
 */
const mayMeanPowder = ({ variable, name, customVariable, testPoints }: DevelopmentStep): boolean =>
  phrasesIn(`${name} ${textOf(customVariable)}`, 3).some(({ phrase }) => isSold(phrase)) ||
  testPoints.some(({ value, quantity }) => {
    // A powder is called 100, and no length is one.
    if (quantity && isNoWeight(quantity.unit)) return false;
    const entered = textOf(value).trim();
    if (isOtherMeasure(entered)) return false;
    // "Less powder" is no primer.
    if (isSold(entered) || numberNamed(entered) === 'charge') return true;
    if (quantity) return !/^\d+$/.test(quantity.canonicalDecimal);
    return entered !== '' && !(HAVE_NAMES.includes(variable) && /\p{L}/u.test(entered));
  });

/**
 * Whether nothing in a step speaks against the charge that stands beneath its test points, such as a tuner's marks 38, 39 and 40 beside 41.5 gr:
 * that is no more powder, whatever it counts.
 */
function isPlain(step: DevelopmentStep, plan: Plan): boolean {
  const charge = recipeCharge(plan.fixedRecipe);
  return (
    (isBought(plan) ||
      (getsRecipeCharge(step) &&
        roundsIn(plan) === 'loaded' &&
        charge !== null &&
        isNamed(plan.fixedRecipe) &&
        hasOnlyValues(step, charge) &&
        !mayMeanPowder(step) &&
        !mayGetOther(step, plan))) &&
    !isDoubtful(step, plan)
  );
}

/** The same step with its answer, where nobody needs to be asked. */
function withPlainAnswer(step: DevelopmentStep, plan: Plan): DevelopmentStep {
  const said = withStandingAnswer(step, plan);
  return isPlain(said, plan) ? withSameCharge(said, plan) : said;
}

export const withStandingAnswers: Edit = (state) => {
  const steps = state.steps.map((step) => withPlainAnswer(step, state));
  return steps.every((step, i) => step === state.steps[i]) ? state : { ...state, steps };
};

/** The charge of all rounds whose step varies something else. Where their words may mean another one, the owner is asked anew. */
export const enterRecipeCharge =
  (text: string): Edit =>
  (state) => {
    const charge = typedCharge(text);
    const isValid = text.trim() === '' || charge !== null;
    // What stands beside rounds without powder was never said to be none.
    const steps =
      roundsIn(state) !== 'loaded'
        ? state.steps.map((step) => ({ ...step, sameChargeBeside: undefined }))
        : state.steps;
    const said = edited({
      ...typed(state, RECIPE_CHARGE_KEY, text, isValid),
      fixedRecipe: withRecipeCharge(state.fixedRecipe, charge),
      steps,
    });
    if (!charge) return said;
    const isDummy = charge.canonicalDecimal === '0';
    const doubtful = said.steps.filter((step) =>
      isDummy ? isDoubtful(step, said) : openDoubts(step, said).length > 0,
    );
    const asked = doubtful.reduce<PlanEditorState>(
      (next, { id }) => changeStep(id, () => ({ sameChargeBeside: undefined }))(next),
      said,
    );
    return withStandingAnswers(asked);
  };

/** Which powder the rounds get comes before how much of it; dummies and bought ones get none here. */
export const isNameless = (plan: Plan): boolean => roundsIn(plan) === 'loaded' && !isNamed(plan.fixedRecipe);

/** What the owner can say of all rounds, where nothing shows yet that they load them. */
export const ROUNDS = ['loaded', 'bought', 'dummies'] as const;
export type Rounds = (typeof ROUNDS)[number];

export const roundsIn = (plan: Plan): Rounds => {
  if (isBought(plan)) return 'bought';
  return recipeCharge(plan.fixedRecipe)?.canonicalDecimal === '0' ? 'dummies' : 'loaded';
};

/** A tenth is hardly ever counted: whoever chose what the rounds are may have overlooked such values. */
const hasTenths = (step: DevelopmentStep, plan: Plan): boolean =>
  doubtfulWords(step, plan).numbers.some((number) => /[.,]/.test(number));

/** Said of all steps: none of them names a powder or a charge. */
export const chooseRounds =
  (rounds: Rounds): Edit =>
  (state) => {
    const next = enterRecipeCharge(rounds === 'dummies' ? '0' : '')(state);
    if (rounds === 'loaded') return next;
    const fixedRecipe = rounds === 'bought' ? withBoughtRounds(next.fixedRecipe) : next.fixedRecipe;
    const chosen = { ...next, fixedRecipe };
    return confirmSameCharge(chosen.steps.filter((step) => !hasTenths(step, chosen)))(chosen);
  };

/** Whether the owner hasn't said yet that the step gets the recipe's charge, where there is one, or at least its powder. */
export const isStepOpen = (step: DevelopmentStep, plan: Plan): boolean =>
  (!getsRecipeCharge(step) || isBought(plan) || recipeCharge(plan.fixedRecipe) !== null) &&
  isSameChargeOpen(withPlainAnswer(step, plan), plan);

/** A number that can't stand on a box is refused anyway: its owner is asked of what is written in its place. */
const isRefused = (step: DevelopmentStep, plan: PowderPlan): boolean =>
  roundCharges(plan, step).some(weightAboveMaximum);

/** Those that can be asked about at once. */
export function openSteps(plan: PowderPlan, steps = plan.steps): DevelopmentStep[] {
  const open = steps.filter((step) => isStepOpen(step, plan) && !isRefused(step, plan));
  return open.filter((step) => getsRecipeCharge(step) === getsRecipeCharge(open[0]!));
}

/** Said of what was read beside `knownPowders`. */
export const confirmSameCharge =
  (steps: readonly Pick<DevelopmentStep, 'id'>[], knownPowders?: KnownPowders): Edit =>
  (state) =>
    steps.reduce(
      (next, { id }) => changeStep(id, (step) => withDoubtsSettled(step, { ...state, knownPowders }))(next),
      state,
    );

export const firstOpenStep = (state: PowderPlan): DevelopmentStep | undefined => openSteps(state)[0];

/** Charges of one powder hardly differ by more: a length that stands beside them does. */
const APART = 0.15;

/** What in the steps' words speaks most against the recipe's charge: another powder, or the greatest number that may be one of it; empty where nothing does. */
function doubtfulWord(steps: readonly DevelopmentStep[], plan: Plan): string {
  const found = steps.map((step) => doubtfulWords(step, plan, HOT));
  const charge = Number(recipeCharge(plan.fixedRecipe)?.canonicalDecimal);
  const isLikeCharge = (number: string) => Math.abs((readNumber(number) ?? 0) / charge - 1) <= APART;
  const numbers = found
    .flatMap((words) => words.numbers)
    .sort((a, b) => (readNumber(b) ?? 0) - (readNumber(a) ?? 0));
  return found.flatMap(({ powders }) => powders)[0] ?? numbers.find(isLikeCharge) ?? numbers[0] ?? '';
}

/** What is published for the rounds of these steps, where a number that stands in their values is more. */
function mostBelow(doubt: string, steps: readonly DevelopmentStep[], plan: PowderPlan): string | undefined {
  const most = mostPublished(steps.flatMap((step) => roundCharges(plan, step)))?.published.mostGrains;
  return most !== undefined && (readNumber(doubt) ?? 0) > most ? weighed(most) : undefined;
}

/** What in them is more than is published: nobody may take that for just another charge. */
const aboveMaximum = (
  steps: readonly DevelopmentStep[],
  plan: PowderPlan,
  bulletGrains?: number,
): WrittenAbove | undefined =>
  steps
    .map((step) => {
      const notes = step.testPoints.map((point) => point.notes);
      const rounds = roundCharges(plan, step);
      return printedAbove([...wordsOfStep(step), ...notes], (said) => ({
        ...mostPublished(rounds, said),
        bulletWeightGrains: bulletGrains,
      }));
    })
    .find(Boolean);

const wayOn = ({ charge }: WrittenAbove): string =>
  `These words are printed with the rounds, and somebody may load ${charge} by them. Write them anew, or every page will warn of them.`;

/** "41 gr N 150", or only the powder where the steps have charges of their own. */
export function sameCharge(steps: readonly DevelopmentStep[], { fixedRecipe }: Plan): string {
  const powder = powderText(fixedRecipe);
  const charge = steps.every(getsRecipeCharge) ? chargeText(recipeCharge(fixedRecipe)) : '';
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
  /** No answer lets these rounds through: `beside` says what is to be changed. */
  isRefused?: boolean;
  confirmed: Edit;
}

/** "41.5 gr Kestrel N 150" stands on a button in two lines, also in large letters. */
const LONGEST_ON_BUTTON = 28;

/** What is asked of rounds into which nobody puts powder here. */
const UNLOADED: Readonly<Partial<Record<Rounds, string>>> = {
  bought: 'Factory ammunition, as its maker loaded it',
  dummies: 'Dummy rounds, with no powder in any',
};

/** What their owner has written of how the steps are loaded and fired. */
const instructionsOf = (steps: readonly DevelopmentStep[]): string[] =>
  steps.map(({ instructions }) => instructions.trim()).filter((text) => text !== '' && !isProposed(text));

/** 71 mm are neither a powder nor a charge. */
const hasOnlyLengths = ({ testPoints }: DevelopmentStep): boolean =>
  testPoints.every(({ quantity }) => quantity !== null && isNoWeight(quantity.unit));

/** Asked once for all steps, before they are saved. */
export function chargeQuestion(
  plan: PowderPlan,
  among = plan.steps,
  bulletGrains?: number,
): PowderQuestion | null {
  const steps = openSteps(plan, among);
  if (steps.length === 0) return null;
  const lines = steps.map((step) => stepLine(step, plan));
  const instructions = instructionsOf(steps);
  const written = instructions.filter((text) => !lines.some((line) => line.includes(text)));
  const above = aboveMaximum(steps, plan, bulletGrains);
  const doubt = above?.charge ?? doubtfulWord(steps, plan);
  const same = sameCharge(steps, plan);
  const charge = steps.every(getsRecipeCharge) && recipeCharge(plan.fixedRecipe);
  const unloaded = steps.every(getsRecipeCharge) ? UNLOADED[roundsIn(plan)] : undefined;
  const isNamed = powderText(plan.fixedRecipe) !== '' && same.length <= LONGEST_ON_BUTTON;
  const given = charge && !isNamed ? chargeText(charge) : same;
  const each = unloaded ? unloaded.split(',')[0]!.toUpperCase() : `${given.toUpperCase()} IN EACH`;
  const most = above?.most ?? mostBelow(doubt, steps, plan);
  const beyond = most ? `, more than the published ${most}` : '';
  const title = `${unloaded ?? `${same} in each of these rounds`}${doubt && `, though ${doubt} is written there${beyond}`}?`;
  const arePowders = steps.some((step) => powdersCalledIn(step, plan).length > 0);
  const instead =
    steps[0]!.variable === 'powder_charge_grains'
      ? 'If they get another powder, name it in the recipe, with its own limits.'
      : arePowders
        ? `If some of them get ${doubt}, choose THE VALUES ARE POWDERS at that step: every powder has a maximum of its own.`
        : !doubt && steps.every(hasOnlyLengths)
          ? 'If one of them gets another powder, name it at that test point.'
          : `If ${doubt || 'one of these values'} is a powder or a charge, change it: choose at that step what its values are.`;
  return {
    question: {
      title,
      message: `${[...lines, ...written.map((text) => `“${text}”`)].join('\n')}\n\n${above ? wayOn(above) : instead}`,
      confirm: doubt ? `${each}, NOT ${doubt.toUpperCase()}` : `YES, ${each}`,
      cancel: 'CHANGE IT',
      // Only what speaks against it looks like a warning: one that is always red is pressed out of habit.
      isDestructive: doubt !== '',
      isCancelFirst: doubt !== '',
    },
    steps,
    beside: title,
    doubt,
    confirmed: confirmSameCharge(steps, plan.knownPowders),
  };
}

import { isAboveMaximum } from '../../records/charges/known-charge';
import { isCalledLikeOther } from '../../records/charges/names/lot-of-other';
import { powderKinship } from '../../records/charges/names/powder-names';
import { otherPowderIn, powdersNamedIn } from '../../records/charges/names/powders-in-words';
import { withoutNumbersOf } from '../../records/charges/numbers/known-names';
import { lowerMaximumIn } from '../../records/charges/numbers/noted-maximum';
import { decimal } from '../../records/charges/numbers/weights-in-words';
import { partDoubt, powderDoubt } from '../../records/charges/words';
import { textOf } from '../../shared/stored-values';
import { bareName, listed } from '../../shared/words';
import type { Counted, Doubt } from '../../ui/form/fields';
import { countedRounds } from '../model/plans/counted-rounds';
import { otherPowdersIn, type PowderPlan, powdersIn } from '../model/plans/plan-powders';
import { powderText } from '../model/plans/powder';
import { publishedDoubt } from '../model/plans/printed-words';
import type { RecipeText } from '../model/plans/recipe-parts';
import { type RoundCharge, roundCharges } from '../model/plans/round-charge';
import { otherChargeNamed } from '../model/plans/same-charge';
import { chargeText, type DevelopmentQuantity, grainsOf } from '../model/values/quantity';
import { asEntered, type SeenPlan } from './charge-doubts';

// What is written in a plan and reads like another charge or powder than its rounds have.

/** The rounds beside whose charges it is printed what is written of a plan, of a ladder or of a point. */
const roundsBeside = (plan: PowderPlan, stepOrPointId?: string): RoundCharge[] =>
  plan.steps.flatMap((step) =>
    roundCharges(plan, step).filter(
      ({ point }) => !stepOrPointId || [step.id, point.id].includes(stepOrPointId),
    ),
  );

/** What these count as, whatever is written there. */
export const countedInPlan = (plan: PowderPlan, stepOrPointId?: string): Counted | undefined =>
  countedRounds(roundsBeside(plan, stepOrPointId), '', 'These rounds count');

/** What there is to ask of such words. Those of other steps than ladders are asked about with all that stands there. */
export function printedWordsDoubt(
  words: string,
  plan: PowderPlan & Pick<SeenPlan, 'everPlanned'>,
  stepOrPointId?: string,
): Doubt | undefined {
  const rounds = roundsBeside(plan, stepOrPointId).filter(({ by }) => !stepOrPointId || by !== 'recipe');
  // Of its own powder, the question itself knows that the number in its name is no charge.
  return publishedDoubt(withoutNumbersOf(plan.everPlanned ?? [], words), rounds);
}

/** What the recipe's parts are called. Which powders have such a number in their name is known once the plan is saved, and asked there. */
export const recipeNameDoubt =
  (member: RecipeText) =>
  (name: string, plan: PowderPlan): Doubt | undefined =>
    member === 'powderName'
      ? powderDoubt(name)
      : (partDoubt(name) ?? (member === 'powderLot' ? lotDoubt(name, plan) : undefined));

function lotDoubt(lot: string, plan: PowderPlan): Doubt | undefined {
  const powder = powderText(plan.fixedRecipe);
  return isCalledLikeOther(lot, powder, powdersIn(plan))
    ? { message: `“${lot.trim()}” reads like another powder than ${powder}. Is its lot called so?` }
    : undefined;
}

/** Tables give charges in tenths: "37.0 - 38.7 gr", "38.7C". */
const IN_TENTHS = /(?<![\d.,])\d{2,3}[.,]\d{1,2}(?![.,]?\d)/g;

/** The most that a source has, where that is less than was entered. */
function lessInSource(source: string, entered: number, start: number): string | undefined {
  const told = [...source.matchAll(IN_TENTHS)]
    .map(([shown]) => ({ shown, grains: decimal(shown) }))
    .filter(({ grains }) => grains > start && grains < 2 * entered)
    .sort((one, other) => other.grains - one.grains);
  const [most, ...less] = told;
  // One alone may be what the source begins with.
  const isMost = start > 0 || less.length > 0;
  return most && isMost && isAboveMaximum(entered, most.grains) ? most.shown : undefined;
}

/** Whoever writes another maximum than they have entered may have mistyped either. */
function otherMaximumDoubt(lower: string | undefined, entered: DevelopmentQuantity): Doubt | undefined {
  return lower
    ? {
        message: `“${lower}” is written here, and ${chargeText(entered)} is entered as the maximum. Is that right?`,
      }
    : undefined;
}

/** Where a maximum was found has pages and editions, and often the maximum itself. */
export function sourceDoubt(source: string, plan: SeenPlan): Doubt | undefined {
  const { publishedMaxCharge: entered, publishedStartCharge: start } = asEntered(plan).safetyEnvelope;
  const startGrains = start ? grainsOf(start) : 0;
  const aboveIn = (held: PowderPlan) =>
    publishedDoubt(
      source,
      held.steps.flatMap((step) => roundCharges(held, step)),
      { onlyWithUnit: true },
    );
  return (
    (entered &&
      otherMaximumDoubt(
        lowerMaximumIn(source, grainsOf(entered)) ?? lessInSource(source, grainsOf(entered), startGrains),
        entered,
      )) ??
    // It may well give the maximum that was entered from it, though another one counts.
    (aboveIn(asEntered(plan)) && aboveIn(plan))
  );
}

/** A name outlives the powder that it was given for. At the bench, it is read as what is in the rounds beneath it. */
function otherPowderAbove(
  name: string,
  planned: readonly string[],
  plan: SeenPlan,
  what: string,
): Doubt | undefined {
  if (planned.length === 0) return undefined;
  const isPlanned = (other: string) => planned.some((powder) => powderKinship(other, powder) === 'same');
  const others = [...(plan.everPlanned ?? []), ...powdersIn(plan)].filter((powder) => !isPlanned(powder));
  const named = powdersNamedIn(name, [...planned, ...others]);
  const [other] = named.some(isPlanned) ? [] : named;
  const written =
    otherPowdersIn(name, plan).find((each) => !isPlanned(each)) ??
    (other && (otherPowderIn(name, planned, [other])?.shown ?? other));
  if (!written) return undefined;
  const isOne = planned.length === 1 && name.includes(written);
  const instead = isOne ? name.replace(written, planned[0]!) : undefined;
  const question = instead ? `Is it “${instead}” by now?` : 'Is it right?';
  return {
    message: `“${written}” is written here, and ${what} is for ${listed(planned)}. ${question}`,
    instead,
  };
}

/** The same of the plan's title, which heads all that is printed of it. */
export const titleDoubt = (title: string, plan: SeenPlan): Doubt | undefined =>
  printedWordsDoubt(title, plan) ?? otherPowderAbove(title, powdersIn(plan), plan, 'this plan');

/** The same of a step, after which its runs are called. */
export function stepNameDoubt(name: string, plan: SeenPlan, stepId: string): Doubt | undefined {
  const step = plan.steps.find(({ id }) => id === stepId);
  const powders = step ? roundCharges(plan, step).map(({ powder }) => powder) : [];
  return (
    printedWordsDoubt(name, plan, stepId) ??
    otherPowderAbove(name, [...new Set(powders)].filter(Boolean), plan, 'this step')
  );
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
        message: `“${other}” is written here, and these rounds have ${chargeText(round.charge)}. Both would be printed. Is it right?`,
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

import { farLessDoubt, isOverfull, withSoundOffer } from '../../records/charges/charge-slips';
import { isAboveMaximum } from '../../records/charges/known-charge';
import { isCalledLikeOther } from '../../records/charges/names/lot-of-other';
import { otherPowderIn, powderKinship, powdersNamedIn } from '../../records/charges/names/powder-names';
import { decimal } from '../../records/charges/numbers/weights-in-words';
import { lowerMaximumIn, partDoubt, powderDoubt } from '../../records/charges/words';
import { doubtOf } from '../../records/plausible/plausible';
import { chargeDoubt, type LoadValues, valuesOfLoad } from '../../records/plausible/plausible-load';
import { roundDown, roundTo } from '../../shared/numbers';
import { textOf } from '../../shared/stored-values';
import { GRAINS_PER_GRAM, gramsInGrains, weighed } from '../../shared/units';
import { bareName, listed } from '../../shared/words';
import type { Doubt } from '../../ui/form/fields';
import { inUnit } from '../../ui/form/typed-unit';
import {
  limitsOfPowder,
  otherPowdersIn,
  type PowderPlan,
  type Published,
  pointPowder,
  powdersIn,
  publishedIn,
} from '../model/plans/plan-powders';
import { isNamed, powderText } from '../model/plans/powder';
import { publishedDoubt } from '../model/plans/printed-words';
import type { RecipeText } from '../model/plans/recipe-parts';
import { type RoundCharge, roundCharges } from '../model/plans/round-charge';
import { otherChargeNamed } from '../model/plans/same-charge';
import type { ChargeLimits, DevelopmentStep, RifleProjectileProfile } from '../model/records/plan-types';
import { chargeText, type DevelopmentQuantity, grainsOf, isSameUnit } from '../model/values/quantity';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';

// What in a plan reads like a slip, or like another charge than its rounds have.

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
  return publishedDoubt(words, rounds);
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

type RoundParts = Pick<RifleProjectileProfile, 'rifle' | 'projectile'>;

/** A plan with the maxima that count by now, all powders that it ever had, and what it is for. */
export type SeenPlan = PowderPlan & {
  everPlanned?: readonly string[];
  limitsBefore?: readonly ChargeLimits[];
  profile?: RoundParts;
  /** With the maxima that stand in it. */
  entered?: PowderPlan;
};

/** What is judged as a maximum is compared with the others that stand there, whichever of them count. */
export const asEntered = (plan: SeenPlan): PowderPlan => plan.entered ?? plan;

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

/** Why the recipe's charge is to be looked at again. No step may get it, and it is shown and printed with the plan all the same. */
export function abovePublished(
  grains: number,
  { safetyEnvelope: { publishedMaxCharge: maximum } }: PlanEditorState,
): Doubt | undefined {
  return maximum && isAboveMaximum(grains, grainsOf(maximum))
    ? {
        message: `${weighed(grains)} is above ${chargeText(maximum)}, the most that is published. Is it right?`,
      }
    : undefined;
}

/** Why one of two maxima for a powder looks like a slip. The lower one holds, and charges up to the other are refused. */
export function lowerInPlan(
  grains: number,
  { powder, limits: { publishedMaxCharge: own } }: Published,
  plan: PowderPlan,
): Doubt | undefined {
  const others = publishedIn(plan).filter(({ limits }) => limits.publishedMaxCharge !== own);
  const lower = isNamed(powder) && limitsOfPowder(others, powder).publishedMaxCharge;
  if (!lower || !isAboveMaximum(grains, grainsOf(lower))) return undefined;
  const step = plan.steps.find((each) =>
    each.testPoints.some((point) => pointPowder(each, point).publishedMaxCharge === lower),
  );
  const where = step ? `in “${step.name}”` : 'in the limits of this plan';
  return {
    message: `${chargeText(lower)} is the maximum for ${powderText(powder)} ${where}, and the lower one holds. Is ${weighed(grains)} right?`,
  };
}

/** A charge that the plan tests one by one. */
interface TestedCharge extends Pick<RoundCharge, 'powder' | 'isOfRecipe' | 'limits'> {
  pointId: string;
  grains: number;
}

const testedIn = (plan: PowderPlan): TestedCharge[] =>
  plan.steps
    .flatMap((step) => roundCharges(plan, step))
    .flatMap(({ point, charge, by, ...round }) =>
      // One in another unit isn't loaded before that is changed.
      charge && by !== 'recipe' && isSameUnit(charge.unit, 'gr') && grainsOf(charge) > 0
        ? { ...round, pointId: point.id, grains: grainsOf(charge) }
        : [],
    );

/** What no case holds is a slip, and makes no other charge doubtful. */
const mostTested = (plan: SeenPlan, tested: readonly TestedCharge[]): number =>
  [...tested]
    .sort((one, other) => other.grains - one.grains)
    .find(({ grains, limits }) => !isOverfull(grains, heldTo(plan, limits)))?.grains ?? 0;

/** Why a charge for whole steps looks like a slip beside those that the plan tests one by one, such as 42.4 for 41.4, or 14 for 41. */
export function besideTested(grains: number, plan: SeenPlan): Doubt | undefined {
  const most = mostTested(
    plan,
    testedIn(plan).filter(({ isOfRecipe }) => isOfRecipe),
  );
  return most > 0 && grains > most
    ? {
        message: `${weighed(grains)} is more than any charge that this plan tests; the highest is ${weighed(most)}. Is it right?`,
      }
    : withSoundOffer(
        farLessDoubt(grains, most, `the ${weighed(most)} that this plan tests`),
        grains,
        heldTo(plan, limitsOfRecipe(plan)),
      );
}

/**
 * The charge of a step that looks most like a slip, by itself or beside others of its powder: one that no case holds, else the least. It is
 * asked about once, however long the ladder.
 */
export function oddCharge(
  plan: SeenPlan,
  step: DevelopmentStep,
): { pointId: string; grains: number; doubt: Doubt } | undefined {
  const tested = testedIn(plan);
  const ofStep = tested
    .filter(({ pointId }) => step.testPoints.some(({ id }) => id === pointId))
    .sort((one, other) => one.grains - other.grains);
  const [least, greatest] = [ofStep[0], ofStep.at(-1)];
  if (!least || !greatest) return undefined;
  const overfull = isOverfull(greatest.grains, heldTo(plan, greatest.limits))
    ? plannedDoubt(greatest.grains, plan, greatest.limits)
    : undefined;
  if (overfull) return { ...greatest, doubt: overfull };
  const most = mostTested(
    plan,
    tested.filter(({ powder }) => powder === least.powder),
  );
  const doubt =
    plannedDoubt(least.grains, plan, least.limits) ??
    withSoundOffer(
      farLessDoubt(least.grains, most, `the ${weighed(most)} that this plan tests as well`),
      least.grains,
      heldTo(plan, least.limits),
    );
  return doubt && { ...least, doubt };
}

export const limitsOfRecipe = (plan: PowderPlan): ChargeLimits =>
  limitsOfPowder(publishedIn(plan), plan.fixedRecipe);

/** What a charge is judged beside, and what is offered in its place is held to: its rifle's case, its bullet, and the maximum of its powder. */
function heldTo({ profile }: SeenPlan, { publishedMaxCharge: maximum }: Partial<ChargeLimits> = {}) {
  const load = profile && roundOf(profile);
  const isSlip = maximum && slipOf(grainsOf(maximum), load);
  return { ...load, published: maximum && !isSlip ? { mostGrains: grainsOf(maximum) } : undefined };
}

const slipOf = (grains: number, load?: LoadValues): Doubt | undefined =>
  load ? chargeDoubt(grains, load) : doubtOf('powderChargeGrains', grains);

/** No case that holds a maximum holds twice as much, and a scale may show grams: 2.95 beside a maximum of 47 gr. */
function inGramsBeside(grains: number, most: number): Doubt | undefined {
  const meant = gramsInGrains(grains);
  return most > 0 && grains > 0 && meant < 2 * most
    ? {
        message: `${weighed(grains)} is hardly any powder beside the published ${weighed(most)}. Grams?`,
        instead: String(meant),
      }
    : undefined;
}

/**
 * Why a charge, or what is published, looks like a slip. All of a plan may have been typed in grams: only its rifle and bullet tell that.
 * `limits` are those of its powder, where it is a charge.
 */
export function plannedDoubt(grains: number, plan: SeenPlan, limits?: ChargeLimits): Doubt | undefined {
  const load = plan.profile && roundOf(plan.profile);
  const held = heldTo(plan, limits);
  // Beside a maximum that is a slip itself, such as 432 for 43.2, every charge would look like one.
  const maxima = publishedIn(plan).flatMap(({ limits }) => heldTo(plan, limits).published?.mostGrains ?? []);
  const most = held.published?.mostGrains ?? Math.max(0, ...maxima);
  const doubt = doubtOf('powderChargeGrains', grains) ?? inGramsBeside(grains, most) ?? slipOf(grains, load);
  return withSoundOffer(doubt, grains, held);
}

/** Ladders go up by a hundredth or two of the charge. */
const WIDEST_STEP = 0.05;

/** Why the way from one charge of a ladder to the next looks like a slip, such as 2.5 for 0.25. */
export function stepDoubt(increment: number, start: number): Doubt | undefined {
  const [way, tenth] = [Math.abs(increment), roundTo(increment / 10, 3)];
  return start > 0 && way > WIDEST_STEP * start
    ? {
        message: `Steps of ${weighed(way)} are wide for a ladder from ${weighed(start)} on. Is a point missing?`,
        instead: String(tenth),
      }
    : undefined;
}

const gramsToo = (value: number, grains: number, instead: string): Doubt => ({
  message: `Another value of this ladder was in grams, and ${Math.abs(value)} g are ${weighed(Math.abs(grains))}. Grams?`,
  instead,
  isPossible: true,
});

/** Why the step of a ladder may be in grams where another of its values was. */
export function stepInGrams(increment: number, start: number): Doubt | undefined {
  // What is added up never grows, as where its unit is typed.
  const meant = Math.sign(increment) * roundDown(Math.abs(increment) * GRAINS_PER_GRAM, 2);
  return meant === 0 || stepDoubt(meant, start) ? undefined : gramsToo(increment, meant, String(meant));
}

/** The same of its end. With its unit, that stands for the charge of the ladder that reads so. */
export function endInGrams(end: number, start: number, plan: SeenPlan): Doubt | undefined {
  const meant = gramsInGrains(end);
  const doubt =
    end > 0 && end < start / 2 && meant < 2 * start ? gramsToo(end, meant, `${end} g`) : undefined;
  return withSoundOffer(doubt, end, heldTo(plan, limitsOfRecipe(plan)), (typed) =>
    Number(inUnit(typed, 'gr')),
  );
}

const roundOf = ({ rifle, projectile }: RoundParts) =>
  valuesOfLoad({ cartridge: rifle.calibre, bulletWeightGrains: projectile.weightGrains });

/** Manuals begin about a tenth below their maximum. */
const FARTHEST_ABOVE_START = 1.16;

/**
 * 54 for 45 would let every charge of a ladder through, and 4.28 for 42.8 none. A start that looks like a slip is asked about by itself.
 */
export function besideStart(maximum: number, start: number | null, plan: SeenPlan): Doubt | undefined {
  if (!start || !maximum || plannedDoubt(start, plan)) return undefined;
  if (maximum < start) {
    const told = `${weighed(maximum)} is less than the published start of ${weighed(start)}.`;
    const meant = roundTo(maximum * 10, 3);
    return meant >= start && meant <= FARTHEST_ABOVE_START * start
      ? { message: `${told} Is the point in its place?`, instead: String(meant) }
      : { message: `${told} Is it what your source says?` };
  }
  const isSaidBefore = plan.limitsBefore?.some(
    ({ publishedStartCharge, publishedMaxCharge }) =>
      [publishedStartCharge, publishedMaxCharge].map((said) => said && grainsOf(said)).join() ===
      [start, maximum].join(),
  );
  if (isSaidBefore || maximum <= FARTHEST_ABOVE_START * start) return undefined;
  const percent = roundTo((maximum / start - 1) * 100, 0);
  return {
    message: `${weighed(maximum)} is ${percent} % above the published start of ${weighed(start)}, and manuals rarely go more than 15 % above theirs. Is it what your source says?`,
  };
}

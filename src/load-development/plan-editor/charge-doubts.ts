import { farLessDoubt, isOverfull, withSoundOffer } from '../../records/charges/charge-slips';
import { isAboveMaximum } from '../../records/charges/known-charge';
import { doubtOf } from '../../records/plausible/plausible';
import { chargeDoubt, type LoadValues, valuesOfLoad } from '../../records/plausible/plausible-load';
import { roundDown, roundTo } from '../../shared/numbers';
import { GRAINS_PER_GRAM, gramsInGrains, weighed } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { inUnit } from '../../ui/form/typed-unit';
import {
  limitsOfPowder,
  type PowderPlan,
  type Published,
  pointPowder,
  publishedIn,
} from '../model/plans/plan-powders';
import { isNamed, powderText } from '../model/plans/powder';
import { type RoundCharge, roundCharges } from '../model/plans/round-charge';
import type { ChargeLimits, DevelopmentStep, RifleProjectileProfile } from '../model/records/plan-types';
import { chargeText, grainsOf, isSameUnit } from '../model/values/quantity';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';

// Which charges and maxima of a plan look like a slip.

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

/** So much of a powder beside what is published for it; empty where nothing speaks against that. */
const aboveText = (grains: number, { publishedMaxCharge: maximum }: ChargeLimits): string =>
  maximum && isAboveMaximum(grains, grainsOf(maximum))
    ? `${weighed(grains)} is above ${chargeText(maximum)}, the most that is published.`
    : '';

/** Why the recipe's charge is to be looked at again. No step may get it, and it is shown and printed with the plan all the same. */
export function abovePublished(grains: number, { safetyEnvelope }: PlanEditorState): Doubt | undefined {
  const above = aboveText(grains, safetyEnvelope);
  return above ? { message: `${above} Is it right?` } : undefined;
}

/** The same of each test point of a step. It stands there unasked: somebody may load by a draft, which no save has looked at. */
export const aboveAtPoints = (plan: PowderPlan, step: DevelopmentStep): string[] =>
  roundCharges(plan, step).map(({ mayHold, limits }) =>
    mayHold ? aboveText(grainsOf(mayHold), limits) : '',
  );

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
  const tested = testedIn(plan);
  const most = mostTested(
    plan,
    tested.filter(({ isOfRecipe }) => isOfRecipe),
  );
  // Where powders are compared, each has a charge of its own, and no round may get this one.
  const mostOfAny = mostTested(plan, tested);
  return most > 0 && grains > mostOfAny
    ? {
        message: `${weighed(grains)} is more than any charge that this plan tests; the highest is ${weighed(mostOfAny)}. Is it right?`,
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

import { isAboveMaximum, knownCharge, surelyPublished } from '../../records/charges/known-charge';
import { mayBeHotter } from '../../records/charges/other-primer';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import type { LoadProfile } from '../../records/record-types';
import { weighed } from '../../shared/units';
import {
  limitsOfPowder,
  loadsRecipePowder,
  mostIn,
  named,
  type PowderPlan,
  publishedIn,
} from '../model/plans/plan-powders';
import { isSamePowder } from '../model/plans/powder';
import { limitsText, revisionWithLimits } from '../model/plans/published-limits';
import { isBought, recipeCharge } from '../model/plans/recipe-charge';
import { getsRecipeCharge } from '../model/plans/same-charge';
import type { ChargeLimits } from '../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { grainsOf } from '../model/values/quantity';
import { type Edit, enterPublishedSource, enterQuantity, PUBLISHED_LIMITS, typedCharge } from './inputs';
import { enterRecipeText } from './lots';
import { enterRecipeCharge } from './same-charge-question';

// What stands in the load of a plan's bullet needn't be typed again.

/** What a button tells of it, and enters. */
export interface Part {
  told: string;
  enter: Edit;
}

type Load = Pick<LoadProfile, 'name' | 'powder' | 'powderChargeGrains' | 'primer' | 'brass'>;

/** What is published for a load, and where its owner has read that. */
interface KnownLimits {
  source: string;
  limits: ChargeLimits;
}

/** As they have entered it for these rounds before: of their book, or in another plan. */
export function limitsOfLoad(
  load: LoadProfile,
  publishedCharges: readonly PublishedCharge[],
  { plans, revisions }: Pick<LoadDevelopmentSnapshot, 'plans' | 'revisions'>,
): KnownLimits | undefined {
  const said = surelyPublished(knownCharge(load, publishedCharges));
  if (!said || said.loadId) return undefined;
  if (said.isOfBook) {
    const publishedMaxCharge = typedCharge(String(said.mostGrains));
    return {
      source: `My book, as for “${load.name}”`,
      limits: { publishedStartCharge: null, publishedMaxCharge },
    };
  }
  const plan = plans.find(({ id }) => id === said.planId);
  const revision = plan && revisionWithLimits(plan, revisions, named(load.powder));
  // They were looked up for its own primer.
  if (!revision || mayBeHotter(load.primer, revision.fixedRecipe.primer)) return undefined;
  const limits = revision.safetyEnvelope;
  const most = limits.publishedMaxCharge;
  return most && grainsOf(most) === said.mostGrains
    ? { source: limits.publishedDataReference, limits }
    : undefined;
}

export const enterLimits =
  ({ source, limits }: KnownLimits): Edit =>
  (state) =>
    PUBLISHED_LIMITS.reduce((current, input) => {
      const known = limits[input.quantity as keyof ChargeLimits];
      return known?.unit === input.unit ? enterQuantity(input, known.enteredText)(current) : current;
    }, enterPublishedSource(source)(state));

/**
 * What a load says that the plan doesn't yet. A charge that the plan is to find isn't its load's. `mostGrains` is what counts for the load,
 * whoever gives it: others' limits are entered by no press.
 */
export function partsOfLoad(
  load: Load,
  plan: PowderPlan,
  known?: KnownLimits,
  mostGrains = Number.POSITIVE_INFINITY,
): Part[] {
  // Nobody loads anything into those.
  if (isBought(plan)) return [];
  const { fixedRecipe, safetyEnvelope, steps } = plan;
  const { powderName, primer, brass } = fixedRecipe;
  const isOfPowder = load.powder.trim() !== '' && loadsRecipePowder(plan);
  const isSame = isOfPowder && (!powderName.trim() || isSamePowder(fixedRecipe, named(load.powder)));
  // No button proposes more than is published.
  const most = Math.min(mostGrains, mostIn(limitsOfPowder(publishedIn(plan), named(load.powder))));
  const isSound = !isAboveMaximum(load.powderChargeGrains, most);
  const hasCharge =
    load.powderChargeGrains > 0 && isSound && steps.length > 0 && steps.every(getsRecipeCharge);
  const texts = [
    ['powderName', isOfPowder ? load.powder.trim() : ''],
    ['primer', load.primer.trim()],
    ['brass', load.brass.trim()],
  ] as const;
  const isBegun = [powderName, primer, brass].some((text) => text.trim());
  const parts = isBegun ? [] : texts.filter(([, text]) => text !== '');
  const isPublished = safetyEnvelope.publishedDataReference.trim() || safetyEnvelope.publishedMaxCharge;
  return [
    ...parts.map(([member, text]) => ({ told: text, enter: enterRecipeText(member, text) })),
    ...(isSame && hasCharge && !recipeCharge(fixedRecipe)
      ? [{ told: weighed(load.powderChargeGrains), enter: enterRecipeCharge(`${load.powderChargeGrains}`) }]
      : []),
    ...(isSame && known && !isPublished
      ? [{ told: `published ${limitsText(known.limits)}`, enter: enterLimits(known) }]
      : []),
  ];
}

export const enterParts =
  (parts: readonly Part[]): Edit =>
  (state) =>
    parts.reduce((current, { enter }) => enter(current), state);

import { isAboveMaximum } from '../../../records/charges/known-charge';
import { sayerOf } from '../../../records/charges/maximum-in-words';
import type { PublishedCharge } from '../../../records/charges/published/published-charges';
import { bareName } from '../../../shared/words';
import type { ChargeLimits, DevelopmentPlan, DevelopmentRevision } from '../records/plan-types';
import { chargeText, type DevelopmentQuantity, grainsOf } from '../values/quantity';
import { outsideLimits } from './executable';
import { hasMaximum } from './plan-powders';
import { isSamePowder, type Powder } from './powder';

/** "37 gr to 41.5 gr", or "up to 41.5 gr": by itself, a weight would read like a charge. */
export function limitsText({ publishedStartCharge, publishedMaxCharge }: ChargeLimits): string {
  const most = chargeText(publishedMaxCharge);
  // Another plan may give less than this one begins with.
  const isBelow =
    publishedStartCharge &&
    publishedMaxCharge &&
    grainsOf(publishedStartCharge) > grainsOf(publishedMaxCharge);
  const least = isBelow ? '' : chargeText(publishedStartCharge);
  if (least && most) return `${least} to ${most}`;
  return most ? `up to ${most}` : least && `from ${least}`;
}

/** The current revision has the last word, and then the newest. */
export const rankIn = (plan: DevelopmentPlan, { id, revisionNumber }: DevelopmentRevision): number =>
  id === plan.activeRevisionId ? Number.MAX_SAFE_INTEGER : revisionNumber;

/**
 * Where the plan has its last word on what is published for the powder of a recipe: in the current revision, or else in
 * the newest one with that powder. One that isn't named may be the same.
 */
export function revisionWithLimits(
  plan: DevelopmentPlan,
  revisions: readonly DevelopmentRevision[],
  recipe: Powder,
): DevelopmentRevision | undefined {
  const mayBeSame = (other: Powder) =>
    isSamePowder(other, recipe) || [other, recipe].some(({ powderName }) => bareName(powderName) === '');
  return revisions
    .filter(
      ({ planId, safetyEnvelope, fixedRecipe }) =>
        planId === plan.id && hasMaximum(safetyEnvelope) && mayBeSame(fixedRecipe),
    )
    .sort((a, b) => rankIn(plan, b) - rankIn(plan, a))[0];
}

/** Whether a charge weighs more than another one, in whichever units they were written. */
export const isMore = (one: DevelopmentQuantity, other: DevelopmentQuantity): boolean =>
  isAboveMaximum(grainsOf(one), grainsOf(other));

/** What is published by now for the powder of a plan, and who says so. */
export interface LatestLimits {
  /** Of the plan itself. */
  revisionNumber: number;
  safetyEnvelope: ChargeLimits;
  /** The powder that these limits are for, where the rounds are only called after it. */
  called?: string;
  /** Another plan for what is, or may be, the same has given less since. */
  lowerElsewhere?: PublishedCharge & {
    /** Its bullet, where that isn't surely the plan's own. */
    behind?: string;
    /** The same of its powder. */
    of?: string;
  };
  /** The powder that these limits are for, where the plan has gone on to another one. */
  leftBehind?: { powder: string; plansNow: string };
}

/** The way out: the current revision is of no use to whoever loads a powder that it doesn't have any more. */
export const wayOnIn = (
  { leftBehind }: Pick<LatestLimits, 'leftBehind'>,
  inCurrent: string,
  inAnother: string,
): string =>
  leftBehind
    ? `This plan is for ${leftBehind.plansNow} by now. To go on with ${leftBehind.powder}, begin another plan for it${inAnother}`
    : inCurrent;

/** Limits that were corrected hold for what was planned before that, too. */
export function assertStillPublished(charges: readonly DevelopmentQuantity[], latest: LatestLimits): void {
  const { revisionNumber, safetyEnvelope, lowerElsewhere: other } = latest;
  for (const charge of charges) {
    const problem = outsideLimits(chargeText(charge), charge, safetyEnvelope, isMore);
    if (!problem) continue;
    if (other) {
      const cartridge = other.cartridge && ` in ${other.cartridge}`;
      const wayOn = wayOnIn(
        latest,
        'Then enter the right maximum in this plan’s current revision, even if it stands there already, and save it.',
        ', and enter the right maximum there.',
      );
      const compared = other.isOfBook ? 'this plan with it' : 'both maxima with their source';
      throw new Error(
        `${problem} By now ${sayerOf(other)} gives ${chargeText(safetyEnvelope.publishedMaxCharge)} as the most for ${other.of ?? 'this powder'} behind ${other.behind ?? 'this projectile'}${cartridge}. Compare ${compared}. ${wayOn}`,
      );
    }
    const wayOn = wayOnIn(
      latest,
      'Plan a charge within these limits in the current revision.',
      ', with a charge within these limits.',
    );
    throw new Error(
      `${problem} By now this plan gives ${limitsText(safetyEnvelope)} (revision ${revisionNumber}). ${wayOn}`,
    );
  }
}

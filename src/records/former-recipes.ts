import { isSameContent } from '../shared/same-content';
import { weighed } from '../shared/units';
import { type Bullet, isOtherBullet, isOtherWeight, weighedBullet } from './bullet-names';
import { powderKinship } from './charges/powder-names';
import type { ChronographSession } from './chronograph-session';
import { asCalledNow } from './part-names';
import type { LoadProfile } from './record-types';

// What was measured of a load belongs to what that was made of then.

/** What decides how fast a round is. */
export type Driven = Bullet & Pick<LoadProfile, 'powder' | 'powderChargeGrains'>;

/** What a load was made of, and until when. */
export interface FormerRecipe extends Driven {
  until: string;
}

export type Remade = Driven & Partial<Pick<LoadProfile, 'formerRecipes' | 'partNames'>>;

const drivenOf = ({ bullet, bulletWeightGrains, powder, powderChargeGrains }: Driven): Driven => ({
  bullet,
  bulletWeightGrains,
  powder,
  powderChargeGrains,
});

/** Every shot keeps its load as it was, and so a copy of these. */
const MOST_FORMER = 20;

/** Small changes add up, so each is kept. Another name for a part is none. */
export function formerRecipesOf(before: Remade, now: Driven, until: string): FormerRecipe[] | undefined {
  const former = drivenOf(asCalledNow(before, now));
  return isSameContent(former, drivenOf(now))
    ? before.formerRecipes
    : [...(before.formerRecipes ?? []), { ...former, until }].slice(-MOST_FORMER);
}

/** What a load was made of at a time, with the names that its parts have by now. */
export function recipeAt(load: Remade, time: string): Driven {
  const former = load.formerRecipes?.find(({ until }) => time < until);
  return former ? asCalledNow(former, load) : load;
}

/** What a session's load was made of when its rounds were saved; undefined where it still is. */
export function otherRecipeOf(
  load: Remade,
  { createdAt = '' }: Pick<ChronographSession, 'createdAt'>,
): Driven | undefined {
  const then = recipeAt(load, createdAt);
  return createdAt && isOtherRound(load, then) ? then : undefined;
}

/** One percent more or less powder changes a velocity by some 20 fps, more than two series of one load differ. */
const isOtherCharge = ({ powderChargeGrains: one }: Driven, { powderChargeGrains: other }: Driven): boolean =>
  one > 0 && other > 0 && Math.abs(one - other) > other / 100;

const isForOtherBullet = (load: Driven, then: Driven): boolean =>
  isOtherWeight(load, then) || isOtherBullet(load, then);

/** Whether a load's rounds have another velocity than those that were made so. What either doesn't say may be the same. */
export function isOtherRound(load: Driven, then: Driven): boolean {
  const isOtherPowder =
    then.powder.trim() !== '' &&
    load.powder.trim() !== '' &&
    powderKinship(load.powder, then.powder) === 'other';
  return isOtherPowder || isOtherCharge(load, then) || isForOtherBullet(load, then);
}

/** "41.5 gr Harrier", and behind which bullet where a load has another one. */
export function formerRoundText(then: Driven, load: Driven): string {
  const { powder, powderChargeGrains } = then;
  const charge = [powderChargeGrains && weighed(powderChargeGrains), powder.trim()].filter(Boolean).join(' ');
  return [charge, isForOtherBullet(load, then) && weighedBullet(then)].filter(Boolean).join(' behind ');
}

import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { bareName, counted } from '../../shared/words';
import type { Doubt } from '../../ui/form/fields';
import { answerTo } from '../called-right';
import { mayBeSameCartridge } from '../cartridges/case-capacities';
import { isSameCartridge } from '../cartridges/same-cartridge';
import type { NamedParts } from '../charges/names/one-by-answer';
import { isMisspelt } from '../charges/names/powder-names';
import { type Bullet, isOneBullet, isOtherWeight, isPutRight, weighedBullet } from '../parts/bullet-names';
import { bulletsOfCartridge } from '../parts/bullet-sizes';
import { isAmong } from '../parts/part-names';
import { isSurelyCalled } from '../parts/surely-called';
import { knownWeightDoubt } from '../plausible/plausible-weight';
import type { ComponentRecord, LoadProfile, RifleProfile } from '../record-types';
import { type Barrelled, barrelOf, isOtherPart, withUnnamedBarrel } from '../rifle/barrel';
import { formerScopeOf, type Scoped } from '../rifle/former-scope';
import { clickOfPart, clickText } from '../rifle/scope-click';
import { velocityQuestion, velocitySince } from '../velocity/velocity-time';
import { calledAsSaid } from './called-as-said';
import { type Driven, isOtherRound, type Remade, recipeAt } from './former-recipes';

// Values that stayed in a record when what they were measured with was changed.

/**
 * A load as it was, to judge by what is left of it. Whoever has let its name and weight tell of two bullets was asked about all the rest
 * then: once one of them is put right, it is still the bullet that they meant.
 */
export function asMeant<Load extends LoadProfile | undefined>(
  before: Load,
  now: NamedParts,
  document: Pick<LocalData, 'loads' | 'components' | 'publishedCharges' | 'confirmedChanges'>,
): Load {
  const stored = calledAsSaid(before, now, document.confirmedChanges);
  if (!stored || !isPutRight(stored, now)) return stored;
  const { bullet, bulletWeightGrains } = now;
  const isOf = (one: Bullet, other: Bullet) =>
    isAmong([one.bullet], other.bullet) && one.bulletWeightGrains === other.bulletWeightGrains;
  const first = stored.formerRecipes?.findLast((then) => !isOf(then, stored));
  const isBack = first !== undefined && isOf(first, now);
  const doubt = knownWeightDoubt(stored, document);
  const isAnswered = doubt && document.confirmedChanges.includes(answerTo(doubt.message, stored.id));
  return isAnswered && !isBack ? { ...stored, bullet, bulletWeightGrains } : stored;
}

type OfBullet = 'bcG7' | 'bulletLengthInches' | 'bulletDiameterInches';

/** What is true of a bullet, and stayed when that was changed for another one. */
const formerBulletDoubt =
  <Member extends OfBullet>(member: Member, told: (value: number) => string) =>
  (
    value: number,
    load: Bullet,
    stored: (Bullet & Pick<LoadProfile, Member>) | undefined,
  ): Doubt | undefined =>
    stored &&
    value > 0 &&
    value === stored[member] &&
    stored.bullet.trim() &&
    (isOtherWeight(load, stored) || !(isOneBullet(load, stored) || isMisspelt(load.bullet, stored.bullet)))
      ? {
          message: `${told(value)} of ${weighedBullet(stored)}. Is it right for this bullet?`,
          isPossible: true,
        }
      : undefined;

export const formerG7Doubt = formerBulletDoubt('bcG7', (bcG7) => `${bcG7} was the G7`);

export const formerLengthDoubt = formerBulletDoubt(
  'bulletLengthInches',
  (inches) => `${inches} in was the length`,
);

const otherDiameterDoubt = formerBulletDoubt(
  'bulletDiameterInches',
  (inches) => `${inches} in was the diameter`,
);

/** All bullets of one cartridge have the same, and most tell by their name which one. */
export const formerDiameterDoubt = (
  inches: number,
  load: Bullet & Pick<LoadProfile, 'cartridge'>,
  stored: LoadProfile | undefined,
): Doubt | undefined =>
  bulletsOfCartridge(load.cartridge).length > 0 || isSameCartridge(load.cartridge, stored?.cartridge)
    ? undefined
    : otherDiameterDoubt(inches, load, stored);

/** The same of a published one: that belongs to a single bullet, also among those of one weight. */
export const formerReferenceDoubt = (
  publishedBcG7: number,
  load: Bullet,
  stored: (Bullet & Pick<LoadProfile, 'publishedBcG7'>) | undefined,
): Doubt | undefined =>
  stored?.bullet.trim() &&
  publishedBcG7 > 0 &&
  publishedBcG7 === stored.publishedBcG7 &&
  (isOtherWeight(load, stored) ||
    (bareName(load.bullet) !== bareName(stored.bullet) && !isMisspelt(load.bullet, stored.bullet)))
    ? {
        message: `${publishedBcG7} was the published G7 of ${weighedBullet(stored)}. Is it published for this bullet, too?`,
      }
    : undefined;

/**
 * A velocity that stayed when its powder, charge or bullet was changed, also little by little. Whoever has kept it for another charge
 * has answered.
 */
export function formerVelocityDoubt(
  velocityFps: number,
  load: Driven,
  stored:
    | (Remade &
        Pick<LoadProfile, 'muzzleVelocityFps'> &
        Partial<Pick<LoadProfile, 'velocityAt' | 'createdAt'>>)
    | undefined,
): Doubt | undefined {
  if (!stored || velocityFps <= 0 || velocityFps !== stored.muzzleVelocityFps) return undefined;
  const then = recipeAt(stored, velocitySince(stored) ?? '');
  const isAnswered = isOtherRound(stored, then) && !isOtherRound(load, stored);
  if (isAnswered || !isOtherRound(load, then)) return undefined;
  return {
    // A chronograph's file may tell another charge. The answer goes by the question alone.
    message: `In this load, ${velocityQuestion(velocityFps, then, load)}`,
    isPossible: true,
  };
}

/** A click that stayed when its scope was changed for another one, of which nobody has entered it. */
export function formerClickDoubt(
  { scope, clickUnit, clickValue }: Pick<RifleProfile, 'scope' | 'clickUnit' | 'clickValue'>,
  stored: Scoped | undefined,
  parts: readonly ComponentRecord[],
): Doubt | undefined {
  const former = formerScopeOf({ clickUnit, clickValue }, stored);
  if (!former || isSurelyCalled('scope', former, scope)) return undefined;
  const click = clickText(clickUnit, clickValue);
  return parts.some((part) => part.name === scope.trim() && clickOfPart(part) === click)
    ? undefined
    : {
        message: `${click} was the click of ${former}. Is it right for this scope, too?`,
        kept: `YES, KEEP ${click}`,
      };
}

type ChamberedBarrel = Barrelled & Pick<RifleProfile, 'caliber'>;

/** "2 loads of this rifle have a muzzle velocity"; empty where none has. */
export function velocitiesTold(
  { id, caliber }: Pick<RifleProfile, 'id' | 'caliber'>,
  loads: readonly LoadProfile[],
): string {
  const { length } = loads.filter(
    (load) =>
      load.rifleId === id &&
      isSameCartridge(load.cartridge, caliber) &&
      load.muzzleVelocityFps > 0 &&
      isPersonalItemVisible(load),
  );
  return length > 0
    ? `${counted(length, 'load')} of this rifle ${length > 1 ? 'have' : 'has'} a muzzle velocity`
    : '';
}

/**
 * Velocities that were measured with another barrel. What was made for a former barrel rests on that one: where the
 * cartridge is surely another one, nothing is in doubt.
 */
export function formerBarrelDoubt(
  rifle: ChamberedBarrel,
  stored: (ChamberedBarrel & Pick<RifleProfile, 'id'>) | undefined,
  loads: readonly LoadProfile[],
): Doubt | undefined {
  const { caliber, barrelLengthMm = 0 } = rifle;
  if (!stored || barrelLengthMm <= 0 || !mayBeSameCartridge(caliber, stored.caliber)) return undefined;
  const [before, now] = [barrelOf(stored), barrelOf(withUnnamedBarrel(stored, rifle))];
  // Whether one of another length was changed, or only its record, is asked with the save, which keeps the answer: `settleRifle`.
  const have = isOtherPart(before, now) && velocitiesTold(stored, loads);
  if (!have) return undefined;
  return {
    message: `This is another barrel than until now, and ${have}: measure again with this one. Is ${barrelLengthMm} mm right for it?`,
    isPossible: true,
  };
}

import { otherNamesOf } from '../../records/cartridges/same-cartridge';
import { saidOfBullets } from '../../records/charges/names/bullet-question';
import { isPublishedFor, mayBePublishedFor } from '../../records/charges/published/counting-maxima';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import {
  type Bullet,
  isOneBullet,
  isOnlyOfOneWeight,
  mayBeOneBullet,
} from '../../records/parts/bullet-names';
import { bulletOf, makerAndModel } from '../model/plans/workspace';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import type { Plans } from './plan-words';

// Whether what is published for a cartridge and a bullet holds for the rounds of a workspace, whatever either of them is called there.

type ForWhat = Omit<PublishedCharge, 'planId' | 'plan' | 'powder' | 'mostGrains'>;

/** For which rounds the plans of a workspace are. */
export function roundsOf({ rifle, projectile }: RifleProjectileProfile, { rifles = [] }: Plans): ForWhat {
  const barrel = { rifleId: rifle.id, cartridge: rifle.calibre ?? '' };
  return {
    ...barrel,
    ...otherNamesOf(barrel, rifles),
    ...bulletOf(projectile),
  };
}

/** Whether it is surely for the cartridge of a workspace. */
export const isForCartridgeOf = (said: ForWhat, { rifle }: RifleProjectileProfile): boolean =>
  isPublishedFor(rifle.id, rifle.calibre ?? '')(said);

/** Its maker may be all that two names of one bullet share. */
const namesOfBullet = (own: RifleProjectileProfile): Bullet[] => [
  bulletOf(own.projectile),
  { ...bulletOf(own.projectile), bullet: makerAndModel(own.projectile) },
];

/** Whether it is surely for the bullet of a workspace. */
export const isForBulletOf = (said: ForWhat, own: RifleProjectileProfile): boolean =>
  said.bulletWeightGrains === own.projectile.weightGrains &&
  namesOfBullet(own).some((bullet) => isOneBullet(said, bullet));

/** The same where cartridge or bullet may have another name there, or the weight was mistyped: the owner compares the two once. */
export const mayBeForRoundsOf = (said: ForWhat, own: RifleProjectileProfile, { answers }: Plans): boolean =>
  namesOfBullet(own).some(
    (bullet) => mayBeOneBullet(said, bullet) || saidOfBullets(bullet, said, answers) === 'same',
  ) && mayBePublishedFor(own.rifle.id, own.rifle.calibre ?? '')(said);

/** The same rounds may have several workspaces, because another load names their bullet or a profile was imported. */
export const mayBeForSameRounds = (
  one: RifleProjectileProfile,
  other: RifleProjectileProfile,
  plans: Plans,
): boolean => mayBeForRoundsOf(roundsOf(one, plans), other, plans);

/**
 * Whether it is for a bullet that has nothing but its weight in common with the own one, unless either has a nickname. What is told by a former
 * name of the own bullet is for no other.
 */
export const isForOneWeight = (said: ForWhat, own: RifleProjectileProfile, { answers }: Plans): boolean =>
  isForCartridgeOf(said, own) &&
  !said.names?.some((bullet) => isForBulletOf({ ...said, bullet }, own)) &&
  namesOfBullet(own).every(
    (bullet) => isOnlyOfOneWeight(said, bullet) && saidOfBullets(bullet, said, answers) === undefined,
  );

import { isOneCartridge } from '../../records/cartridges/same-cartridge';
import { knownCaliber } from '../../records/repair/rifle';
import { withRifleNames } from '../model/plans/workspace';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import { type CabinetRifle, type Plans, withBulletOfCabinet } from './plan-words';

// A rifle may get a barrel for another cartridge. What was planned before is for the former one, charges and limits alike.

export interface OtherBarrel {
  rifle: CabinetRifle;
  /** What the plans were made for, and what the rifle has by now. */
  names: [string, string];
  /** Its owner has said so. Until then it may be another name for the same. */
  isCertain: boolean;
}

/** Null where the plans of a workspace are for the barrel that its rifle has by now. */
export function otherBarrelOf(
  { rifle: { id, calibre } }: RifleProjectileProfile,
  { rifles = [] }: Pick<Plans, 'rifles'>,
): OtherBarrel | null {
  const rifle = rifles.find((each) => each.id === id);
  const caliber = rifle && knownCaliber(rifle);
  const isSame = !caliber || !calibre || isOneCartridge(rifle, calibre, caliber);
  return isSame ? null : { rifle, names: [calibre, caliber], isCertain: isSame === false };
}

/** The workspace as the cabinet calls its rifle and bullet by now, and the cartridge where it is the same. */
export function asInCabinet(
  stored: RifleProjectileProfile,
  { rifles = [], ...cabinet }: Pick<Plans, 'rifles' | 'parts' | 'bullets'>,
): RifleProjectileProfile {
  const profile = withBulletOfCabinet(stored, cabinet);
  const rifle = rifles.find(({ id }) => id === profile.rifle.id);
  if (!rifle) return profile;
  const { calibre } = profile.rifle;
  return withRifleNames(profile, {
    name: rifle.name.trim() || profile.rifle.name,
    calibre: otherBarrelOf(profile, { rifles }) ? calibre : (knownCaliber(rifle) ?? calibre),
  });
}

/** Nobody plans or loads for a barrel that the rifle hasn't any more. */
export function assertForBarrel(profile: RifleProjectileProfile, plans: Pick<Plans, 'rifles'>): void {
  const other = otherBarrelOf(profile, plans);
  if (!other) return;
  const [planned, now] = other.names;
  throw new Error(
    other.isCertain
      ? `These plans are for ${planned}, and ${other.rifle.name} has a barrel for ${now} by now. Begin a new plan in a workspace of that.`
      : `These plans were made for ${planned}, and ${other.rifle.name} has ${now} by now. Say at the top of this page whether that is the same cartridge.`,
  );
}

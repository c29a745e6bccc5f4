import { itemsById } from '../document/items/items';
import { editedAtOf } from '../document/items/lifecycle';
import { preferStored } from '../shared/prefer-stored';
import { latestMatchingApply } from './applied-values';
import { hadThisBarrel, isOfThisBarrel } from './barrel';
import type { ChronographSession } from './chronograph-session';
import { historyOf } from './former-recipes';
import { ANOTHER_BARREL, isOfBarrel, velocityGap } from './provenance';
import type { LoadProfile, RifleProfile } from './record-types';

/** The edited loads, which know since when they have their velocity and recipe. Whoever changes one needn't think of it. */
export const withVelocityTimes = (before: readonly LoadProfile[], after: LoadProfile[]): LoadProfile[] =>
  preferStored(
    after,
    after.map((load, i) => {
      const old = load === before[i] ? load : (itemsById(before).get(load.id) as LoadProfile | undefined);
      if (!old || old === load) return load;
      const at = editedAtOf(load);
      return {
        ...load,
        ...(old.muzzleVelocityFps !== load.muzzleVelocityFps && { velocityAt: at }),
        ...historyOf(old, load, at),
      };
    }),
  );

/** Whether a load still has the velocity that it had with a former barrel, and no session with this one says the same. */
export function isOfFormerBarrel(
  load: LoadProfile,
  rifle: RifleProfile,
  sessions: readonly ChronographSession[],
): boolean {
  const { muzzleVelocityFps, createdAt, velocityAt = createdAt } = load;
  if (!(muzzleVelocityFps > 0)) return false;
  const gap = velocityGap(load, sessions, rifle);
  const applied = latestMatchingApply(sessions, load.id, 'mean_v0', muzzleVelocityFps);
  // Rounds of a former barrel stay that, whenever their velocity is put into the load.
  return applied && !isOfThisBarrel(rifle, applied.session)
    ? gap === ANOTHER_BARREL
    : isOfBarrel(gap) && !hadThisBarrel(rifle, (until) => velocityAt < until);
}

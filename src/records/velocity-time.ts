import { itemsById } from '../document/items/items';
import { editedAtOf } from '../document/items/lifecycle';
import { preferStored } from '../shared/prefer-stored';
import { numberOrNull } from '../shared/stored-values';
import { historyOf } from './former-recipes';
import type { LoadProfile } from './record-types';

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
        ...(old.muzzleVelocityFps !== load.muzzleVelocityFps && {
          // Whoever gives a former one back says how old that is.
          velocityAt: load.velocityAt === old.velocityAt ? at : load.velocityAt,
          ...ofFormer(old, load),
        }),
        ...historyOf(old, load, at),
      };
    }),
  );

/** One that was never changed is as old as the load. */
export const velocitySince = ({
  velocityAt,
  createdAt,
}: Partial<Pick<LoadProfile, 'velocityAt' | 'createdAt'>>): string | undefined => velocityAt ?? createdAt;

/** A temperature that nobody has entered anew is still that of the former velocity, and counts again with that. */
function ofFormer(old: LoadProfile, load: LoadProfile): Pick<LoadProfile, 'temperatureOfFps'> {
  const { muzzleVelocityTemperatureC, temperatureOfFps, muzzleVelocityFps } = old;
  const isEntered =
    load.muzzleVelocityTemperatureC !== muzzleVelocityTemperatureC ||
    load.temperatureOfFps !== temperatureOfFps;
  return isEntered || muzzleVelocityTemperatureC === undefined
    ? {}
    : { temperatureOfFps: temperatureOfFps ?? muzzleVelocityFps };
}

/** How warm it was when a load's velocity was measured; null where nobody has said so of this one. */
export const temperatureOfVelocity = ({
  muzzleVelocityFps,
  muzzleVelocityTemperatureC,
  temperatureOfFps = muzzleVelocityFps,
}: LoadProfile): number | null =>
  temperatureOfFps === muzzleVelocityFps ? numberOrNull(muzzleVelocityTemperatureC) : null;

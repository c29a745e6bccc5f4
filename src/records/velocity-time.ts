import { itemsById } from '../document/items/items';
import { editedAtOf } from '../document/items/lifecycle';
import { preferStored } from '../shared/prefer-stored';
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
        ...(old.muzzleVelocityFps !== load.muzzleVelocityFps && { velocityAt: at }),
        ...historyOf(old, load, at),
      };
    }),
  );

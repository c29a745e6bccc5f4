import { isPersonalItemVisible } from '../../document/items/lifecycle';
import { roundTo } from '../../shared/numbers';
import { weighed } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { mayBeSameCartridge } from '../cartridges/case-capacities';
import { isOneBullet } from '../parts/bullet-names';
import type { LoadProfile } from '../record-types';
import type { Recipe } from './known-charge';
import { powderKinship } from './names/powder-names';

/** A ladder hardly goes farther up from a charge that was good. */
const FAR_MORE = 1.1;

/** Where nothing is published, the owner's other loads with the same bullet and powder tell a finger that was one key off. */
export function besideOwnLoadsDoubt(
  grains: number,
  recipe: Recipe,
  others: readonly LoadProfile[],
): Doubt | undefined {
  if (recipe.powder === '' || recipe.bullet === '') return undefined;
  const [most] = others
    .filter(
      (load) =>
        load.powderChargeGrains > 0 &&
        isPersonalItemVisible(load) &&
        mayBeSameCartridge(load.cartridge, recipe.cartridge) &&
        isOneBullet(load, recipe) &&
        powderKinship(load.powder, recipe.powder) === 'same',
    )
    .sort((one, other) => other.powderChargeGrains - one.powderChargeGrains);
  return most && grains > most.powderChargeGrains * FAR_MORE
    ? {
        message: `${weighed(grains)} is ${weighed(roundTo(grains - most.powderChargeGrains, 2))} more than “${most.name}” has with the same bullet and powder. Is it right?`,
      }
    : undefined;
}

import { isPersonalItemVisible } from '../../document/items/lifecycle';
import { roundTo } from '../../shared/numbers';
import { weighed } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { mayBeSameCartridge } from '../cartridges/case-capacities';
import { isOneBullet } from '../parts/bullet-names';
import { roomIn } from '../plausible/plausible-load';
import type { LoadProfile } from '../record-types';
import type { Recipe } from './known-charge';
import { powderKinship } from './names/powder-names';
import { isSameCharge } from './numbers/charge-words';

/** Those with a charge of the same powder behind the same bullet, the greatest first. */
const ofOneRecipe = (recipe: Recipe, loads: readonly LoadProfile[]): LoadProfile[] =>
  recipe.powder === '' || recipe.bullet === ''
    ? []
    : loads
        .filter(
          (load) =>
            load.powderChargeGrains > 0 &&
            isPersonalItemVisible(load) &&
            mayBeSameCartridge(load.cartridge, recipe.cartridge) &&
            isOneBullet(load, recipe) &&
            powderKinship(load.powder, recipe.powder) === 'same',
        )
        .sort((one, other) => other.powderChargeGrains - one.powderChargeGrains);

/** A ladder hardly goes farther up from a charge that was good. */
const FAR_MORE = 1.1;

/** Where nothing is published, the owner's other loads with the same bullet and powder tell a finger that was one key off. */
export function besideOwnLoadsDoubt(
  grains: number,
  recipe: Recipe,
  others: readonly LoadProfile[],
): Doubt | undefined {
  const [most] = ofOneRecipe(recipe, others);
  return most && grains > most.powderChargeGrains * FAR_MORE
    ? {
        message: `${weighed(grains)} is ${weighed(roundTo(grains - most.powderChargeGrains, 2))} more than “${most.name}” has with the same bullet and powder. Is it right?`,
      }
    : undefined;
}

/** The load whose rounds these surely are, by their charge and powder, or because no case of their own load holds so much. */
export const loadMadeSo = (
  grains: number,
  powder: string,
  own: Pick<LoadProfile, 'id' | 'cartridge' | 'powderChargeGrains'>,
  loads: readonly LoadProfile[],
): LoadProfile | undefined =>
  // Bought rounds have no charge that anybody knows.
  grains === 0 || isSameCharge(grains, own.powderChargeGrains)
    ? undefined
    : loads.find(
        (load) =>
          load.id !== own.id &&
          isPersonalItemVisible(load) &&
          isSameCharge(grains, load.powderChargeGrains) &&
          (grains > roomIn(own.cartridge) ||
            (powder !== '' && load.powder !== '' && powderKinship(load.powder, powder) === 'same')),
      );

/** The load of another rifle whose charge this one has, where none for its own rifle has as much: in another chamber, it may be too much. */
export function workedUpElsewhere(recipe: Recipe, loads: readonly LoadProfile[]): LoadProfile | undefined {
  const { rifleId, powderChargeGrains: grains } = recipe;
  const asMuch = ofOneRecipe(recipe, loads).filter((load) => load.powderChargeGrains >= grains);
  return asMuch.some((load) => load.rifleId === rifleId)
    ? undefined
    : asMuch.find((load) => isSameCharge(load.powderChargeGrains, grains));
}

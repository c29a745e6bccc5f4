import type { PersonalItemKind, PersonalRecord } from '../document/items/kinds';
import type { SettleChoices } from '../document/join/join-fields';
import { membersOf, textOf } from '../shared/stored-values';
import { bareName } from '../shared/words';
import { mayBeSamePowder } from './powder-names';
import { RECIPE } from './record-fields';
import type { LoadProfile } from './record-types';
import { isSameCartridge } from './same-cartridge';

/** What a charge was meant for beside its own field: a hotter primer makes the same charge more. */
const BESIDE_CHARGE = ['primer', 'brass'];

interface Recipe {
  cartridge: string;
  powder: unknown;
  bullet: string;
}

/** Whether two charges can be compared: those of other powders or bullets say nothing of each other. */
export function isSameRecipe(one: object, other: object): boolean {
  const [own, others] = [one, other].map((recipe) => {
    const { cartridge, powder, bullet } = membersOf(recipe);
    return { cartridge: textOf(cartridge), powder, bullet: bareName(textOf(bullet)) };
  }) as [Recipe, Recipe];
  return (
    mayBeSamePowder(own.powder, others.powder) &&
    own.bullet === others.bullet &&
    (own.cartridge === others.cartridge || isSameCartridge(own.cartridge, others.cartridge))
  );
}

/**
 * Where two phones have both changed what a round is made of, the lower charge stands: nobody has loaded the higher one
 * with what the other phone says.
 */
export const settleCharge: SettleChoices<LoadProfile> = (choices, local, remote) => {
  const recipe = choices.get(RECIPE);
  const [own, others] = [local.powderChargeGrains, remote.powderChargeGrains];
  const isComparable = own > 0 && others > 0 && own !== others && isSameRecipe(local, remote);
  if (!recipe || !isComparable) return choices;
  const isMixed = BESIDE_CHARGE.some((field) => (choices.get(field)?.side ?? recipe.side) !== recipe.side);
  if (!recipe.isContested && !isMixed) return choices;
  const side = own < others ? 'local' : 'remote';
  return new Map([...choices, [RECIPE, { side, isContested: recipe.isContested || side !== recipe.side }]]);
};

/** None for a kind whose fields each go by themselves. */
export const settleOfKind = (kind: PersonalItemKind): SettleChoices<PersonalRecord> | undefined =>
  kind === 'load' ? (settleCharge as SettleChoices<PersonalRecord>) : undefined;

import { saidOfNames } from '../../records/charges/names/powder-question';
import { type Meant, whichPowder } from '../../records/charges/names/which-powder';
import { remembered, rememberedText } from '../../shared/remembered';
import { named } from '../model/plans/plan-powders';
import { isOnePowder, type Powder, powderText } from '../model/plans/powder';
import type { Plans } from './plan-words';

/**
 * What one name for a powder means beside another, also where only its owner knows that and has said so. A record of years compares few
 * names, each many times.
 */
export const kinFor = remembered(({ powders, answers = [] }: Plans) => {
  const kinOf = rememberedText((name) =>
    rememberedText(
      (powder): Meant =>
        isOnePowder(named(name), named(powder), powders)
          ? 'same'
          : whichPowder(name)({ powder, saidOfNames: saidOfNames({ powder }, answers) }),
    ),
  );
  return (one: Powder, other: Powder): Meant => kinOf(powderText(one))(powderText(other));
});

/** Names that are alike, such as “H435O” and “H4350”, are taken for one powder until its owner has said that they are two. */
export const isOneFor =
  (plans: Plans) =>
  (own: Powder, held: Powder): boolean =>
    ['same', 'alike'].includes(kinFor(plans)(own, held));

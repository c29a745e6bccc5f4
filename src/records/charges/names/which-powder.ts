import { rememberedText } from '../../../shared/remembered';
import { areSoldAsTwo, isSold } from './made-powders';
import {
  areSurelyOthers,
  isOneDigitOff,
  isOneName,
  type PowderKinship,
  powderKinship,
  productNumbersIn,
} from './powder-names';

// Whether a name means a certain powder, whatever else the account knows. Where only its owner can tell, they are asked: see
// `powder-question.ts`.

/**
 * Surely this one, maybe it, or surely another one; "unheard" where the two names have nothing in common, but one of them tells no product and
 * may be a nickname for anything, or a wrong key may have made one of the other; and "apart" where they are alike, and only their owner says that they are two: a new tin is easily called another powder.
 */
export type Meant = PowderKinship | 'unheard' | 'apart';

/** What the owner has said of a name: whether it means a certain powder. */
export interface SaidOfName {
  name: string;
  isSame: boolean;
}

/** A powder by one of its names. */
export interface KnownPowder {
  powder: string;
  names?: readonly string[];
  saidOfNames?: readonly SaidOfName[];
}

/** "?", "same" and "the usual" mean another powder every time. */
export const namesNothing = (name: string): boolean =>
  !isSold(name) &&
  (name.match(/[\p{L}\d]+/gu) ?? []).every((each) =>
    /^(?:the|my|a|same|other|another|new|old|last|next|usual|standard|normal|unknown|none|powder|pulver)$/i.test(
      each,
    ),
  );

/** Whether a name can be looked up: a "yellow tin" is called so only here. */
export const tellsProduct = (name: string): boolean => isSold(name) || productNumbersIn(name).length > 0;

/**
 * "Tolm 5" and "Tessin 8" are two products. With one number, or one wrong key in it, they may not be: a maker and a series both stand before
 * those.
 */
function tellTwoProducts(one: string, other: string): boolean {
  const [numbers, others] = [one, other].map(productNumbersIn) as [string[], string[]];
  const isShared = numbers.some((number) =>
    others.some((each) => each === number || isOneDigitOff(each, number)),
  );
  return tellsProduct(one) && tellsProduct(other) && !isShared && !isOneDigitOff(one, other);
}

const WORDS = /\p{L}{4,}/gu;

/**
 * Whether two names have no more than a number in common: "Sula 20" and "Rana 20". A maker and a series may both be written so, but nobody
 * mistypes one for the other: a slip hardly ever changes how a word begins. What is sold in several cans is known.
 */
export function shareOnlyNumber(one: string, other: string): boolean {
  const [begins, others] = [one, other].map((name) =>
    (name.toLowerCase().match(WORDS) ?? []).map((word) => word[0]),
  ) as [string[], string[]];
  const numbers = productNumbersIn(other);
  return (
    !(isSold(one) && isSold(other)) &&
    productNumbersIn(one).some((number) => numbers.includes(number)) &&
    begins.length > 0 &&
    others.length > 0 &&
    !begins.some((letter) => others.includes(letter))
  );
}

/** A record of years compares few names, each many times. */
const meantBeside = rememberedText((name) =>
  rememberedText((powder): Meant => {
    if (powder === '' || namesNothing(name)) return 'alike';
    const kinship = powderKinship(name, powder);
    if (kinship !== 'other' || areSurelyOthers(name, powder)) return kinship;
    // "H4360" beside H4350: only one of them is sold.
    if (isSold(name) !== isSold(powder) && isOneDigitOff(name, powder)) return 'alike';
    return tellTwoProducts(name, powder) ? 'other' : 'unheard';
  }),
);

/** Whether a name means each of these powders. */
export function whichPowder(name: string): (said: KnownPowder) => Meant {
  const meant = meantBeside(name);
  return ({ powder, saidOfNames = [] }) => {
    const answers = saidOfNames.filter((said) => isOneName(said.name, name));
    // Two phones may have been told otherwise: then nobody knows, and their owner is asked again.
    if (answers.some(({ isSame }) => isSame)) return answers.every(({ isSame }) => isSame) ? 'same' : 'alike';
    const known = meant(powder);
    if (answers.length === 0) return known;
    return known === 'unheard' || known === 'other' || areSoldAsTwo(name, powder) ? 'other' : 'apart';
  };
}

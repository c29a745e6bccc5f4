import { isSold } from './made-powders';
import { otherPowderIn, partsOfName, powderKinship } from './powder-names';

// Whoever opens another tin writes what stands on it into the field for the lot. That may be the name of another powder.

const wordsOf = (name: string): string[] => partsOfName(name).filter((part) => /^\p{L}+$/u.test(part));

/** "Kestrel 160" beside Kestrel 150: the maker's name stands before no lot of another one's number. */
const isOfOneMaker = (lot: string, powder: string): boolean =>
  wordsOf(powder).some((word) => wordsOf(lot).includes(word));

/** Whether the lot of a powder is called like another one: one that is sold, of the same maker, or among these. */
export const isCalledLikeOther = (lot: string, powder: string, powders: readonly string[]): boolean =>
  powder !== '' &&
  // A number alone is a lot's, unless a powder here is known by it.
  ((/\p{L}/u.test(lot) &&
    (isSold(lot) || isOfOneMaker(lot, powder)) &&
    powderKinship(lot, powder) === 'other') ||
    otherPowderIn(lot, [powder], powders) !== undefined);

import { isNameAsLot, isNamedApart, otherPowderIn } from './powder-names';

// Whoever opens another tin writes what stands on it into the field for the lot. That may be the name of another powder.

/** Whether the lot of a powder is called like another one, whether or not anybody here has heard of that. */
export const isCalledLikeOther = (lot: string, powder: string, powders: readonly string[]): boolean =>
  powder !== '' &&
  ((isNameAsLot(lot) && isNamedApart(lot, powder)) ||
    // A number alone is a lot's, unless a powder here is known by it.
    otherPowderIn(lot, [powder], powders) !== undefined);

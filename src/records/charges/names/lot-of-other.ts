import { rememberedText } from '../../../shared/remembered';
import { isNameAsLot, isNamedApart, otherPowderIn } from './powder-names';

// Whoever opens another tin writes what stands on it into the field for the lot. That may be the name of another powder.

type Asked = [lot: string, powder: string, powders: readonly string[]];

/** Each round of years has a lot, and hardly any save changes a name. */
const answerTo = rememberedText((asked) => {
  const [lot, powder, powders] = JSON.parse(asked) as Asked;
  return (
    (isNameAsLot(lot) && isNamedApart(lot, powder)) ||
    // A number alone is a lot's, unless a powder here is known by it.
    otherPowderIn(lot, [powder], powders) !== undefined
  );
});

/** Whether the lot of a powder is called like another one, whether or not anybody here has heard of that. */
export const isCalledLikeOther = (...asked: Asked): boolean =>
  asked[0] !== '' && asked[1] !== '' && answerTo(JSON.stringify(asked));

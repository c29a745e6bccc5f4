import { rememberedText } from '../../../shared/remembered';
import { monthsCalled } from '../../../ui/form/calendar-names';
import { isSold, madeKinship, OF_TIN } from './made-powders';
import { isNamedApart } from './powder-names';
import { otherPowderIn } from './powders-in-words';
import { isTelling, withoutLot } from './words-of-name';

// Whoever opens another tin writes what stands on it into the field for the lot. That may be the name of another powder.

const WORD_AND_NUMBER =
  /(?<!\p{L})(\p{L}{4,})(?:[\s.-]+\p{L}{1,3})?[\s.-]*(?!(?:19|20)\d\d(?!\d))\d{1,4}(?!\d)/u;

/** “Brimley 7” may be printed on a tin that nobody here has heard of. Other lots tell of the tin, its day or the powder's own maker. */
function isLikeName(lot: string, powder: string): boolean {
  const [, word = ''] = WORD_AND_NUMBER.exec(lot) ?? [];
  const isOfTin = OF_TIN.test(word.toLowerCase()) || monthsCalled(word).length > 0;
  return isTelling(word.toLowerCase()) && !isOfTin && madeKinship(`${word} ${powder}`, powder) !== 'same';
}

type Asked = [lot: string, powder: string, powders: readonly string[]];

/** Each round of years has a lot, and hardly any save changes a name. */
const answerTo = rememberedText((asked) => {
  const [lot, powder, powders] = JSON.parse(asked) as Asked;
  // "Brindle 150 lot 12", or "Lot: Brimley 7"
  const name = withoutLot(` ${lot}`).trim() || lot.replace(/^\P{L}*\p{L}+[^\p{L}\d]*/u, '');
  return (
    ((isSold(name) || isLikeName(name, powder)) && isNamedApart(name, powder)) ||
    // A number alone is a lot's, unless a powder here is known by it.
    otherPowderIn(lot, [powder], powders) !== undefined
  );
});

/** Whether the lot of a powder is called like another one, whether or not anybody here has heard of that. */
export const isCalledLikeOther = (...asked: Asked): boolean =>
  asked[0] !== '' && asked[1] !== '' && answerTo(JSON.stringify(asked));

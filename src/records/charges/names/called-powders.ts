import { rememberedText } from '../../../shared/remembered';
import { isSold } from './made-powders';
import { isSurelyOne, powderKinship } from './powder-names';
import { isNamedItself, otherPowderIn, phrasesIn } from './powders-in-words';

// Rounds that are compared are called after what is in them, and that may be another powder than their plan or load gives them.

/** No name of a powder that is sold has more words. */
const LONGEST_NAME = 3;

/** "450" may be a primer, and "4350" is none. */
const TELLS_POWDER = /^(?:\p{L}|\d{4})/u;

/** What in these words makers print on their tins of powder. */
export const soldPowdersIn = (words: string): string[] =>
  phrasesIn(words, LONGEST_NAME)
    .map(({ phrase }) => phrase)
    .filter((phrase) => TELLS_POWDER.test(phrase) && isSold(phrase));

/** Several names may stand side by side. */
const BETWEEN_NAMES = /[·,;/+]/;

const isOneBeside = rememberedText((name) => rememberedText((powder) => isSurelyOne(name, powder)));

/** Whether this is a name of the own powder and nothing else. */
export const isNameOfOwn = (name: string, own: readonly string[]): boolean =>
  /\p{L}/u.test(name) && own.some(isOneBeside(name));

function otherPowdersIn(names: string, own: readonly string[], powders: readonly string[]): string[] {
  return names.split(BETWEEN_NAMES).flatMap((name) => {
    const { shown = '', meant = [] } = otherPowderIn(name, own, powders) ?? {};
    // Makers of powder make cases and bullets, too.
    if (meant.some((powder) => isNamedItself(name, powder))) return shown;
    const isOther = (sold: string) => own.every((each) => powderKinship(sold, each) === 'other');
    return soldPowdersIn(name).find(isOther) ?? [];
  });
}

type Asked = Parameters<typeof otherPowdersIn>;

/** Every page that tells of charges asks for each test point, and hardly any save changes a name. */
const answerTo = rememberedText((asked) => otherPowdersIn(...(JSON.parse(asked) as Asked)));

/**
 * What in these names surely means another powder than the own one, by whichever of `own` that is known: one of `powders`, or any that is
 * sold.
 */
export const otherPowdersCalled = (...asked: Asked): string[] =>
  /\p{L}/u.test(asked[0]) ? answerTo(JSON.stringify(asked)) : [];

import { PLAUSIBLE } from '../../plausible/plausible';
import { openNumbersIn } from '../numbers/bare-numbers';
import { isDecimal } from '../numbers/number-neighbours';
import { DIGITS, decimal, weightsIn } from '../numbers/weights-in-words';
import { withoutQuotedCharges } from './noted-rounds';
import { sentencesOf, tellsOfOwn } from './perhaps-maximum';
import { isPlainWord } from './plain-words';
import { withoutDenied } from './pressure-signs';

// "Moenie 45.2 gr verbygaan nie", "Hornady p. 400: 39.0 40.1 41.5": no list has all words by which people tell the most. A note with numbers
// like charges may do so in any language: whoever loads more says once which of them is it.

/** Hardly any rifle is loaded with less. */
const FEWEST = 10;

export interface OpenMaximum {
  /** The sentences that hold them. */
  words: string;
  amounts: readonly string[];
}

const grainsIn = (shown: string): number => decimal(shown.match(DIGITS)?.[0] ?? '');

/** Numbers like charges, each once. A single whole one beside everyday words and names is of something else: "elk 44", "sold 44 to Jim". */
function amountsIn(sentence: string): string[] {
  const weights = weightsIn(sentence).filter(
    ({ grains, isOther }) => !isOther && grains > FEWEST && grains < PLAUSIBLE.powderChargeGrains.to,
  );
  const told = [...weights, ...openNumbersIn(sentence)].map(({ shown }) => shown);
  const amounts = told.filter((each, at) => told.findIndex((one) => grainsIn(one) === grainsIn(each)) === at);
  const isTold =
    weights.length > 0 ||
    amounts.length > 1 ||
    told.some(isDecimal) ||
    !(sentence.match(/(?<!\p{L})\p{Ll}\p{L}*/gu) ?? []).every(isPlainWord);
  return isTold ? amounts : [];
}

/** The numbers of a note that may be the most, though no word says so. */
export function openMaximaIn(note: string): OpenMaximum | undefined {
  const told = sentencesOf(withoutQuotedCharges(note))
    .filter((sentence) => !tellsOfOwn(sentence) && withoutDenied(sentence) === sentence)
    .map((words) => ({ words, amounts: amountsIn(words) }))
    .filter(({ amounts }) => amounts.length > 0);
  return told.length > 0
    ? { words: told.map(({ words }) => words).join('\n'), amounts: told.flatMap(({ amounts }) => amounts) }
    : undefined;
}

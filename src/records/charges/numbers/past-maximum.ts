import { latePattern } from '../../../shared/rare-pattern';
import { LETTER } from '../../../shared/words';
import { MAXIMUM, MORE, NOT_PAST, STEP, word } from '../notes/bench-words';
import { isNumberOfOther } from './number-neighbours';
import { withoutTolerances } from './tolerances';
import { DIGITS, inDecimals, UNIT, WHOLE_NUMBER } from './weights-in-words';

// "1 gr over max" is more than any maximum, whatever that is.

const GAP = /[^\p{L}\d]{0,3}/u.source;

const pastMaximumBy = (amount: string) => {
  const before = `${amount}\\s*${MORE}(?:\\s+${LETTER}+){0,3}?\\s+${MAXIMUM}`;
  const after = `${MAXIMUM}${GAP}(?:${LETTER}+${GAP})?${MORE}\\s*(?:${LETTER}+\\s+){0,3}?${amount}`;
  return latePattern(`${before}|${after}`, 'iu');
};
const SOME_GRAINS = `(?:(?:\\d\\/)?${DIGITS}[\\s.-]*|(?<!${LETTER}))${UNIT}`;
const BY_WEIGHT = pastMaximumBy(SOME_GRAINS);
const A_BIT =
  /(?<!\p{L})(?:bit|little|touch|hair|tad|smidge\p{L}*|some|slightly|just|bisschen|wenig|etwas|knapp|bietjie|beetje|iets|lite|litt|peu|poco|(?:one|two|half)(?=\s+(?:over|above|past))|(?<=plus\s+)(?:one|two|half))(?!\p{L})/u
    .source;
const BY_ANY = pastMaximumBy(`(?:${SOME_GRAINS}|${WHOLE_NUMBER}(?:\\s*%)?|${A_BIT})`);

/** "One grain more" is written in words, and so is "a grain over 42". */
const ONE = /(?<!\p{L})(?:an?|one|eine?|een|une?|uno|en|ett?|eitt)(?=\s+(?:gr|k[oö]rn(?!\p{L})))/giu;
export const withOne = (plain: string): string => plain.replace(ONE, '1');

/** So little is added to something; "max load 41 gr" is a maximum itself, and ".308 max" that of a cartridge. */
const FEW = `(?<![\\d.,])(0?[.,]\\d\\d?|\\d[.,]\\d|[1-4])(?![.,]?\\d)`;
const SOME_WORDS = `(?!\\s+(?:${STEP}\\s+)?${NOT_PAST})(?:\\s+${LETTER}+){1,3}?`;

/** Nobody can list how all languages say "over": so much beside a maximum is more, unless a word says that it is less. */
const besideMaximum = (unit: string) =>
  latePattern(`${FEW}${unit}${SOME_WORDS}\\s+${MAXIMUM}|${MAXIMUM}${SOME_WORDS}\\s+${FEW}${unit}`, 'iu');
const WEIGHT_BESIDE = besideMaximum(`[\\s.-]*${UNIT}`);
const NUMBER_BESIDE = besideMaximum(`(?!\\s*${UNIT})`);

/** What is less than something isn't above it. */
export const BELOW = new RegExp(
  word(
    `below|under|beneath|away|less|minus|lower|down|short|shy|reduc${LETTER}*|back(?:ed)?`,
    `unter${LETTER}*|weniger|niedriger|onder|minder|laer|lager`,
    'undir|minna|mindre|lavere|lägre|ned|ner|moins|(?:des)?sous|menos|debajo|bajo|abajo',
  ),
  'iu',
);

const CLAUSE = /[;:!?()\n]|[.,](?!\d)/;

/** Without a unit, "2 boxes max" looks the same: only tenths are taken for powder. */
function numberBeside(clause: string): string | undefined {
  const found = clause.match(NUMBER_BESIDE());
  const number = found?.slice(1).find((part) => /\d/.test(part ?? '')) ?? '';
  const at = clause.indexOf(number, found?.index);
  const isOther = isNumberOfOther(number, clause.slice(0, at), clause.slice(at + number.length));
  return /[.,]/.test(number) && !isOther ? found?.[0] : undefined;
}

const SAYS_MAXIMUM = new RegExp(MAXIMUM, 'iu');

/** "max + 1 gr", "1 over the published max", "max plus a bit", "2 gr über dem Buch" and "1 gr yfir max" are more than any maximum. */
export function pastMaximum(words: string, onlyWithUnit = false): string | undefined {
  if (!SAYS_MAXIMUM.test(words)) return undefined;
  const plain = withoutTolerances(inDecimals(words));
  return (
    plain.match((onlyWithUnit ? BY_WEIGHT : BY_ANY)())?.[0] ??
    withOne(plain)
      .split(CLAUSE)
      .filter((clause) => !BELOW.test(clause))
      .flatMap(
        (clause) => clause.match(WEIGHT_BESIDE())?.[0] ?? (onlyWithUnit ? [] : (numberBeside(clause) ?? [])),
      )[0]
  );
}

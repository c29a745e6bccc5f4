import { GRAINS_PER_GRAM } from '../../shared/units';
import { LETTER } from '../../shared/words';
import { MAXIMUM, word } from './bench-words';
import { HOT } from './charge-words';
import { isAboveMaximum } from './known-charge';
import { isDecimal, isNumberOfOther } from './number-neighbours';
import { FORBIDDEN } from './said-of-rounds';
import { DIGITS, decimal, inDecimals, UNIT, weightsIn } from './weights-in-words';

/** Of "33.0 - 36.0 gr", the last number is the most. */
const UP_TO = `(?:${DIGITS}(?:\\s*gr)?\\s*[-–]\\s*)?`;
const AMOUNT = `${UP_TO}${DIGITS}(?:[\\s-]*${UNIT})?(?![.,]?\\d)`;

const MAXIMUM_WORD = new RegExp(`${MAXIMUM}(?:\\s+${MAXIMUM})*`, 'giu');
const BEFORE = new RegExp(`(?<![\\d.,]|${LETTER}-?)${AMOUNT}(?:\\s+${LETTER}+){0,2}[\\s(]+$`, 'iu');
const BEHIND = new RegExp(`(?<![\\d.,]|${LETTER}-?)${AMOUNT}`, 'giu');
const NEXT_SENTENCE = new RegExp(`${/[;\n]|[.!?]\s+(?=\p{Lu})/u.source}|${MAXIMUM}`, 'u');

/** "Stop 36" and "stopped at 41.5". */
const STOP = new RegExp(
  `${word('stop(?:p?ed)?|stopp(?:en)?')}(?:\\s+(?:at|bei|by|bij|ved|vid))?\\s+${AMOUNT}`,
  'giu',
);

/** What each has to hold is seen much sooner: an account of years has thousands of notes. */
const TOLD_BY: readonly [sign: RegExp, told: RegExp][] = [
  [/m[aá](?:x|ks|ss|nual)|bo+k|bók|buch|boek|li[bv]r|chst/i, new RegExp(MAXIMUM, 'iu')],
  [
    /never|not |n['’]?t |nie |niemals|nicht|niet|nooit|moenie|aldri|ikke|inte |jamais|pas |nunca/i,
    new RegExp(FORBIDDEN.source, 'iu'),
  ],
  [/stop/i, new RegExp(STOP.source, 'iu')],
];

/** Whether words may tell a maximum. */
export const tellsOfMaximum = (words: string): boolean =>
  TOLD_BY.some(([sign, told]) => sign.test(words) && told.test(words));

/** A number that somebody has told as the most. */
export interface ToldMaximum {
  /** With the words that say so. */
  shown: string;
  amount: string;
  grains: number;
}

/** What a number weighs that stands for a charge: without a unit, "2.40" is in grams. */
export function grainsOfAmount(amount: string): number {
  const [weight] = weightsIn(amount).slice(-1);
  if (weight) return weight.grains;
  const number = amount.match(new RegExp(DIGITS, 'g'))?.at(-1) ?? '';
  return decimal(number) * (isDecimal(number) && decimal(number) < FEWEST_GRAINS ? GRAINS_PER_GRAM : 1);
}

/** No rifle is loaded with less. */
const FEWEST_GRAINS = 5;

const toldAs = (shown: string, amount: string): ToldMaximum => ({
  shown: shown.trim(),
  amount,
  grains: grainsOfAmount(amount),
});

/** "45.0 max, 60 kpsi" and "45.0 max / 46.5 max": what comes behind such a sign is told of something else. */
const BREAK = /[,/(|]/;

/** What stands behind the word counts first: "150 gr max 46", "min 42 max 46". In between, bullets and cartridges may be named. */
function besideWord(plain: string, from: number, word: string): ToldMaximum[] {
  const to = from + word.length;
  const behind: ToldMaximum[] = [];
  const [sentence = ''] = plain.slice(to).split(NEXT_SENTENCE);
  for (const { 0: amount, index } of sentence.matchAll(BEHIND)) {
    if (isNumberOfOther(amount, plain.slice(0, to + index), plain.slice(to + index + amount.length))) break;
    behind.push(toldAs(plain.slice(from, to + index + amount.length), amount));
  }
  const [before] = plain.slice(0, from).match(BEFORE) ?? [];
  const [amount] = before?.match(new RegExp(AMOUNT, 'iu')) ?? [];
  if (!before || !amount) return behind;
  const [earlier, later] = [plain.slice(0, from - before.length), before.slice(amount.length)];
  if (isNumberOfOther(amount, earlier, later)) return behind;
  const isParted = BREAK.test(sentence.split(/\d/)[0] ?? '');
  const told = toldAs(`${before}${word}`, amount);
  return isParted ? [told, ...behind] : [...behind, told];
}

/** Tables print a charge so that fills the case: "52.0C". */
const COMPRESSED = /(\d[.,]\d)C(?![\p{L}\d])/gu;

/** What a book begins with. Of "start 33.0 - 36.0", the last number is the most. */
const START = new RegExp(
  `${word('start(?:s|ing)?|begin(?:nen)?|min(?:imum|imal)?|anfang|départ|début|inicio')}[\\s:=]+${DIGITS}(?:[\\s-]*${UNIT})?(?![.,]?\\d|\\s*[-–]\\s*\\d)`,
  'giu',
);

/**
 * The maxima that somebody has noted, as far as they may be such a charge: other numbers beside the word tell a bullet, a cartridge or a
 * powder.
 */
export function maximaIn(words: string, grains: number, others: readonly number[] = []): ToldMaximum[] {
  // "Manual: start 39.5 gr, max 43.5 gr" names the book before both.
  const plain = inDecimals(words)
    .replace(COMPRESSED, '$1')
    .replace(START, (told) => ' '.repeat(told.length));
  const isCharge = (told: ToldMaximum) =>
    told.grains > grains / HOT && told.grains < grains * 2 && !others.includes(told.grains);
  const forbidden = [FORBIDDEN, STOP].flatMap((pattern) =>
    [...plain.matchAll(pattern)].flatMap(({ 0: shown, index }) => {
      const amount = shown.match(new RegExp(`${AMOUNT}$`, 'iu'))![0];
      const end = index + shown.length;
      const isOther = isNumberOfOther(amount, plain.slice(0, end - amount.length), plain.slice(end));
      return isOther ? [] : toldAs(shown, amount);
    }),
  );
  const told = [...plain.matchAll(MAXIMUM_WORD)].flatMap(({ 0: word, index }) =>
    besideWord(plain, index, word).filter(isCharge).slice(0, 1),
  );
  return [...told, ...forbidden.filter(isCharge)];
}

/** Whoever did something has loaded so much: "Used max 40.0", "max 40.0 today". */
export const DONE = new RegExp(
  word(
    `(?!published)${LETTER}+ed|ge${LETTER}+[tn]|at|to|with|by|now|all|each|went|ran|shot|did|made|took`,
    'auf|mit|bei|jetzt|alle|met|op|nou|nu|med|på',
  ),
  'iu',
);
const DONE_BEHIND = new RegExp(
  `^\\s*${word('today|now|heute|jetzt|vandag|vandaag|nou|nu|idag|i dag')}`,
  'iu',
);

/** "Published 41 - 46 gr" and "laut Hersteller 41 bis 46 gr": from where to where a source goes. */
const BY_SOURCE = new RegExp(
  `${word('published|publiziert|according to|laut|selon|volgens|ifølge|enligt|según')}(?:\\s+${LETTER}+){0,3}[\\s:]+(${DIGITS})(?:[\\s-]*${UNIT})?\\s*(?:[-–]|to|bis|à|tot|til|till|a)\\s*(${DIGITS})[\\s-]*${UNIT}`,
  'giu',
);

/** Notes without the maxima that such a charge keeps to, and what a book begins with: they tell of no rounds. */
export function withoutBook(words: string, grains: number): string {
  const written = inDecimals(words);
  const plain = written.replace(BY_SOURCE, (told, least, _, most) =>
    decimal(least) <= grains && !isAboveMaximum(grains, decimal(most)) ? ' ' : told,
  );
  const kept = maximaIn(words, grains).filter((told) => !isAboveMaximum(grains, told.grains));
  const rest = kept.reduce((left, { shown }) => {
    const at = left.indexOf(shown);
    const [clause = ''] = left.slice(0, Math.max(0, at)).match(/[^,;.!?(\n]*$/) ?? [];
    const isDone = DONE.test(clause) || DONE_BEHIND.test(left.slice(at + shown.length));
    return at < 0 || isDone ? left : `${left.slice(0, at)} ${left.slice(at + shown.length)}`;
  }, plain);
  return rest === written
    ? words
    : rest.replace(START, (told) => (grainsOfAmount(told) <= grains ? ' ' : told));
}

/** One that is less than stands beside it: "book max 26.5" at 27 gr. */
export const lowerMaximumIn = (words: string, grains: number): string | undefined =>
  maximaIn(words, grains).find((told) => isAboveMaximum(grains, told.grains))?.shown;

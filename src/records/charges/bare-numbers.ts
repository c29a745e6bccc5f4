import { GRAINS_PER_GRAM } from '../../shared/units';
import { numberNamed } from './charge-names';
import { isDecimal, isNumberOfOther, POWDER_BEHIND } from './number-neighbours';
import { inFigures } from './spelled-numbers';
import { decimal, spellingsOf, WHOLE_NUMBER, withoutOtherWeights } from './weights-in-words';

// Numbers that stand in somebody's words without a unit.

/** With the words around it, which say what it is of. */
export interface BareNumber {
  shown: string;
  before: string;
  after: string;
}

const NUMBER = new RegExp(`(?<![\\d.,])${WHOLE_NUMBER}`, 'giu');

/** "2031-12-25", by which many call a lot, and "25/12/31". "41/42/43" are three charges. */
const DATE =
  /\b(?:\d{4}([-/])\d\d?\1\d\d?|\d\d?([-/])\d\d?\2\d{4}|[0-3]?\d([-/.])[01]?\d\3\d\d|[01]?\d([-/.])[0-3]?\d\4\d\d)\b/g;

const PHONE = /(?<![\d.,])(?:\+|0)\d+(?:[\s/-]\d{2,}){2,}/g;

/** "Lot 43, 5 rounds" tells two numbers. */
const LISTED = /,\s+(?=\d)/g;

export const bareNumbersIn = (words: string): BareNumber[] =>
  spellingsOf(
    withoutOtherWeights(words.replace(DATE, ' ').replace(PHONE, ' ').replace(LISTED, '; ')),
  ).flatMap((text) =>
    [...text.matchAll(NUMBER)].map(({ 0: shown, index }) => ({
      shown,
      before: text.slice(0, index),
      after: text.slice(index + shown.length),
    })),
  );

/** "Die 46er", "the 46s" and "46ish" tell of a charge, and so does "46N140". */
const ABOUT_SO_MUCH = /^(?:ers?|ish|s)(?!\p{L})/u;
const isInCode = (after: string): boolean =>
  /^[-_/]?\p{L}/u.test(after) && !ABOUT_SO_MUCH.test(after) && !POWDER_BEHIND.test(after);

/** "RL16-45-A", "RS50" and "M43" are codes, but "43.5N150" is none, and what else is counted, numbered or measured says so. */
export const isOfOther = ({ shown, before, after }: BareNumber): boolean =>
  (!isDecimal(shown) &&
    (/\p{L}[-_/]$|(?<!\p{L})(?:\p{L}|(?!GR)\p{Lu}{2})$/u.test(before) || isInCode(after))) ||
  isNumberOfOther(shown, before, after);

/** "43/50 good" tells of fifty cases, where so much powder fits into none. "43/50 m" is a charge at a distance. */
export const isShare = ({ after }: BareNumber, roomGrains: number): boolean =>
  Number(after.match(/^\/(\d\d)(?![\d.,/]|\s*[my])/i)?.[1] ?? 0) > roomGrains;

const WORD = /\p{L}+|\d+/gu;
export const partsOf = (text: string): string[] => inFigures(text).toLowerCase().match(WORD) ?? [];

/** The word before a number, and the one behind it. */
export const wordsBeside = ({ before, after }: BareNumber): [before: string, after: string] => [
  partsOf(before).at(-1) ?? '',
  partsOf(after)[0] ?? '',
];

/**
 * Who weighs in grams leaves out the unit as well: "ldg 3,05". With a point, that may be a round's length in inches: it counts beside the
 * powder, unless the charge stands there in grains ("41.5 H4350 2.80"), beside what the rounds have ("3.05 instead of 2.85"), and
 * alone on a label.
 */
export function mayBeGrams(
  number: BareNumber,
  told: { ofPowder: readonly string[]; isInGrains: boolean; isLoadedInGrams: boolean; isAlone: boolean },
): boolean {
  const [before, after] = wordsBeside(number);
  if (!/^\d\d?[.,]\d\d?$/.test(number.shown) || numberNamed(after) === 'otherNumber') return false;
  const isOfPowder =
    numberNamed(before) === 'charge' || [before, after].some((word) => told.ofPowder.includes(word));
  return (
    /,\d\d$/.test(number.shown) || told.isLoadedInGrams || told.isAlone || (isOfPowder && !told.isInGrains)
  );
}

/** The hundredth of a gram to which people weigh. */
const HUNDREDTH = GRAINS_PER_GRAM / 100;

export const isInGrams = (shown: string, grains: number): boolean =>
  Math.abs(decimal(shown) * GRAINS_PER_GRAM - grains) < HUNDREDTH / 2;

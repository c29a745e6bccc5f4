import { roundTo } from '../../../shared/numbers';
import { gramsInGrains } from '../../../shared/units';
import { LETTER } from '../../../shared/words';
import { monthsCalled } from '../../../ui/form/calendar-names';
import { unitCalled } from '../../../ui/form/typed-unit';
import { isAboveMaximum } from '../known-charge';
import { numberNamed } from './charge-names';
import {
  DIGITS,
  decimal,
  FEWEST_GRAINS,
  NAMES_BEFORE,
  UNIT,
  type WrittenCharge,
  weightsIn,
} from './weights-in-words';

// Which numbers in somebody's own words may be a powder charge. No text is ever taken for one: its owner is asked.

/** No case holds twice a charge: that is the name of a powder, or a bullet's weight. Beside no powder, any number may be one. */
export const isAbove = (grains: number, most: number, upTo = 2): boolean =>
  isAboveMaximum(grains, most) && (most === 0 || grains < upTo * most);

/** Much more stands beside charges of plans that compare bullets: 55 gr beside a maximum of 28 gr. */
export const HOT = 1.25;

/** Hardly more than a maximum fits into the case. Swapped digits do, such as 46.1 for 41.6. */
export const roomFor = (mostGrains: number): number => mostGrains * 1.15;

/** Scales show hundredths of a gram or tenths of a grain: 2.85 g are 43.98 gr, and 43.9 or 44 on the other one. Ladders go further. */
export const isSameCharge = (one: number, other: number): boolean => roundTo(Math.abs(one - other), 2) < 0.1;

export const isNear = (grains: number, charge: number): boolean =>
  grains * HOT > charge && grains < charge * HOT;

const MONEY = '€$£';

/** Behind a number, what else than powder it measures. "44,5 in Lapua cases" tells no inches. */
const MEASURED = `\\s*(?:[%°"″${MONEY}]|[.,]-|(?:[cf]|thou|mils?|moa|mrad|[cm]?m|in(?!\\s+${LETTER})|inch(?:es)?|m?s|kg|fps|yards?|yds?)(?!${LETTER}))`;
const NUMBER = new RegExp(`(?<![\\d.,])${DIGITS}(?![\\d.,]*\\d|${MEASURED})`, 'giu');

/** Nobody loads a rifle with 3 gr, and whoever weighs in grams writes 2.9. */
const isTooFew = (shown: string): boolean => /^\d+$/.test(shown) && Number(shown) < FEWEST_GRAINS;

/** All numbers that may mean more powder than this: where a charge may stand, each of them counts. */
export const numbersAbove = (words: string, most: number, upTo?: number): string[] => [
  ...new Set(
    (words.match(NUMBER) ?? []).filter((shown) => !isTooFew(shown) && isAbove(decimal(shown), most, upTo)),
  ),
];

interface Beside {
  bulletGrains?: number;
  /** The words may be about anything: only a weight with its unit counts. */
  onlyWithUnit?: boolean;
  /** Their owner weighs in grams, and leaves out the unit there: "loaded 2,95". */
  isInGrams?: boolean;
}

/** "25.12." */
const DATE = '(?:0[1-9]|[12]\\d|3[01])\\.(?:0[1-9]|1[0-2])\\.(?!\\d)';

/** A tenth is hardly ever counted, numbered or addressed: "loaded 43.5". What is measured so has its unit behind it, or its name before. "10x43.5" counts. */
const TENTHS = new RegExp(
  `(?<!(?<!\\d)${LETTER}|[\\d.,]|[${MONEY}]\\s*)(?!${DATE})\\d{2}[.,]\\d{1,2}(?![\\d.,]*\\d|${MEASURED}|\\s*${UNIT})`,
  'giu',
);
const GRAMS = new RegExp(`(?<!${LETTER}|[\\d.,])\\d[.,]\\d\\d(?![\\d.,]*\\d|${MEASURED}|\\s*${UNIT})`, 'giu');
const ALONE = new RegExp(`^\\s*${DIGITS}\\s*$`);
const BEFORE = /[^,;.()\n]*$/;
const FEW_WORDS = 30;

const wordsBefore = (words: string, at: number): string => words.slice(Math.max(0, at - FEW_WORDS), at);

const isOfOther = (words: string, at: number): boolean =>
  numberNamed(BEFORE.exec(wordsBefore(words, at))![0]) === 'otherNumber';

function bareChargesIn(words: string, isInGrams = false): WrittenCharge[] {
  const read = (pattern: RegExp, here: (number: number) => number) =>
    [...words.matchAll(pattern)]
      .filter(({ index }) => !isOfOther(words, index))
      .map(([shown]) => ({ shown, grains: here(decimal(shown)) }));
  return [
    ...(ALONE.test(words)
      ? [{ shown: words.trim(), grains: decimal(words.trim()) }]
      : read(TENTHS, (grains) => grains)),
    ...(isInGrams ? read(GRAMS, gramsInGrains) : []),
  ];
}

/** "Scale was on grams: 2.47 each". */
const NAMES_GRAMS = /gram/iu;

const chargesIn = (words: string, { bulletGrains, onlyWithUnit, isInGrams }: Beside): WrittenCharge[] =>
  [
    ...weightsIn(words),
    ...(onlyWithUnit ? [] : bareChargesIn(words, isInGrams || NAMES_GRAMS.test(words))),
  ].filter(({ grains }) => grains !== bulletGrains);

/** What reads like a charge where this one might stand. */
export const chargesNear = (words: string, charge: number, beside: Beside = {}): WrittenCharge[] =>
  chargesIn(words, beside).filter(({ grains }) => isNear(grains, charge));

export const chargeNear = (words: string, charge: number, beside?: Beside): WrittenCharge | undefined =>
  chargesNear(words, charge, beside)[0];

/** What reads like another charge than this one: "40,9" beside 39.2 gr. */
export const chargeBeside = (words: string, charge: number, beside?: Beside): string | undefined => {
  const near = chargesNear(words, charge, beside);
  // "2.69 g" is read in both units, and one of them may be this very charge.
  const isOwn = ({ shown }: WrittenCharge) =>
    near.some((each) => each.shown === shown && isSameCharge(each.grains, charge));
  return near.find((each) => !isOwn(each))?.shown;
};

/** Whoever has stood by 44 gr must hear of 46 gr that is written behind it later. */
const greatest = (charges: WrittenCharge[]): WrittenCharge | undefined =>
  charges.sort((one, other) => other.grains - one.grains)[0];

/** What reads like more than this. */
export function weightAbove(words: string, most: number, beside: Beside = {}): WrittenCharge | undefined {
  const { bulletGrains = 0 } = beside;
  return greatest(
    chargesIn(words, beside).filter(
      ({ grains }) =>
        isAbove(grains, most, HOT) || (isAboveMaximum(grains, most) && grains < bulletGrains / 2),
    ),
  );
}

export const chargeAbove = (...given: Parameters<typeof weightAbove>): string | undefined =>
  weightAbove(...given)?.shown;

/** Whole numbers that stand by themselves; those of lots and times don't. */
const WHOLE = new RegExp(
  `(?<!${NAMES_BEFORE}|[${MONEY}]\\s*)\\d{2}(?![\\d.,:/-]*\\d|${MEASURED}|\\s*${UNIT})`,
  'giu',
);

/** What is counted at a bench and a range: "45 rounds", "43 left", "44x". A word that is missing here costs one question. */
const COUNTED =
  /^(?:[x×]|rounds?|rnds?|shots?|cases?|bullets?|primers?|left|more|pcs|minutes?|mins?|hours?|days?|years?|schuss|patronen?|hülsen?|stück|stk|grad|st|skudd|skott|hylso?r|hylser|skote?n?|patroner|hulse|hulzen|doppies|tiros|coups)$/iu;
const NEXT_WORD = /^(\.?)\s*([^\s\d.,;()]+)/u;
const LAST_WORD = /([^\s\d.,;()]+)\.?\s+$/u;

/** "28 may be too much" names none. */
const isMonth = (word: string): boolean => /^\p{Lu}/u.test(word) && monthsCalled(word).length > 0;

/** Whether a whole number is a day, or its next word says what else it counts or measures: "45 rounds", "28 km/h", "28 Nov". */
function isOtherCount(words: string, { 0: shown, index }: RegExpExecArray): boolean {
  const [, point, next = ''] = NEXT_WORD.exec(words.slice(index + shown.length)) ?? [];
  const [, last = ''] = LAST_WORD.exec(wordsBefore(words, index)) ?? [];
  const isDay = Number(shown) <= 31 && [last, next].some(isMonth);
  // "44 in the last box" tells no inches, and "44. Rounds are hot" counts none.
  const isCount = COUNTED.test(next) || (next !== 'in' && unitCalled(next) !== undefined);
  return isDay || (isCount && !point);
}

/** Nobody weighs a charge so badly: whoever writes of a grain or more tells what was added. */
const LEAST_ADDED_GRAINS = 1;

/** What only its owner can tell: a whole number, as in "went up to 45", or what came on top of the charge, as in "1.5 gr too much". */
export function perhapsAbove(
  words: string,
  most: number,
  { charge, onlyWithUnit }: Beside & { charge: number },
): WrittenCharge | undefined {
  const isMore = ({ grains }: WrittenCharge) => isAboveMaximum(grains, most) && grains < roomFor(most);
  const whole = [...words.matchAll(WHOLE)].flatMap((found) => {
    const written = { shown: found[0], grains: Number(found[0]) };
    return isMore(written) && !isOtherCount(words, found) && !isOfOther(words, found.index) ? written : [];
  });
  const added = weightsIn(words)
    .filter(({ grains }) => charge > 0 && grains >= LEAST_ADDED_GRAINS && grains < FEWEST_GRAINS)
    .map(({ shown, grains }) => ({ shown, grains: roundTo(charge + grains, 2) }))
    .filter(isMore);
  return greatest([...(onlyWithUnit ? [] : whole), ...added]);
}

const NUMBER_WORD =
  '(?:an?|half|few|couple|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|(?:thir|four|fif|six|seven|eigh|nine)teen|(?:twen|thir|for|fif|six|seven|eigh|nine)ty)';

/** "Forty-five grains", "two grains over", but no "weighed in grains". */
const WEIGHT_IN_WORDS = new RegExp(
  `(?<!${LETTER})(?:${NUMBER_WORD}[\\s-]+(?:of\\s+)?)+grains?(?!${LETTER})`,
  'iu',
);

/** "Half a grain over the book", "max + 0.5". */
const BEYOND_BOOK = new RegExp(
  `(?<!${LETTER})(?:over|above|past|beyond)\\s+(?:the\\s+|my\\s+)?(?:book|max(?:imum)?|published)(?!${LETTER})|max${LETTER}*\\s*(?:\\+|plus)`,
  'iu',
);

/** Words that tell of powder without its number. Whoever writes so of rounds may mean more than they should have. */
export const toldInWords = (words: string): string | undefined =>
  (BEYOND_BOOK.exec(words) ?? WEIGHT_IN_WORDS.exec(words))?.[0];

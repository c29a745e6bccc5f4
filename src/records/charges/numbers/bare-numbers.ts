import { GRAINS_PER_GRAM } from '../../../shared/units';
import { LETTER } from '../../../shared/words';
import { INSTEAD, LOADED, MAXIMUM, NEXT_LETTERS, word } from '../notes/bench-words';
import { tellsOfPressure } from '../notes/pressure-signs';
import { isChargeName, numberNamed } from './charge-names';
import { isDecimal, isNumberOfOther, POWDER_BEHIND, ROUNDS } from './number-neighbours';
import { inFigures } from './spelled-numbers';
import { DIGITS, decimal, spellingsOf, UNIT, WHOLE_NUMBER, withoutOtherWeights } from './weights-in-words';

// Numbers that stand in somebody's words without a unit.

/** With the words around it, which say what it is of. */
export interface BareNumber {
  shown: string;
  before: string;
  after: string;
}

const NUMBER = new RegExp(`(?<![\\d.,])${WHOLE_NUMBER}`, 'giu');

/** "2031-12-25" and "2031-47", by which many call a lot, and "25/12/31". "41/42/43" are three charges, and "43 may be too much" is no day. */
const DATE =
  /\b(?:[0-3]?\d\.?\s+May\b(?:,?\s+20\d\d\b)?|(?:19|20)\d\d[-/]\d{1,3}(?![-/.,]?\d)|\d{4}([-/])\d\d?\1\d\d?|\d\d?([-/.])\d\d?\2\d{4}|[0-3]?\d([-/.])[01]?\d\3\d\d|[01]?\d([-/.])[0-3]?\d\4\d\d)\b/g;

const PHONE = /(?<![\d.,])(?:\+|0)\d+(?:[\s/-]\d{2,}){2,}/g;

/** "Lot 43, 5 rounds" tells two numbers. */
const LISTED = /,\s+(?=\d)/g;

export const withoutDates = (words: string): string => words.replace(DATE, ' ');

export const bareNumbersIn = (words: string): BareNumber[] =>
  spellingsOf(withoutOtherWeights(withoutDates(words).replace(PHONE, ' ').replace(LISTED, '; '))).flatMap(
    (text) =>
      [...text.matchAll(NUMBER)].map(({ 0: shown, index }) => ({
        shown,
        before: text.slice(0, index),
        after: text.slice(index + shown.length),
      })),
  );

/** "Die 46er", "the 46s" and "46ish" tell of a charge, and so does "46N140". */
const ABOUT_SO_MUCH = /^(?:ers?|ish|s)(?!\p{L})/u;
/** "RL16-45-A" is a code, and "Match-44" a load. */
const isInCode = (after: string): boolean =>
  /^[-_/]?[A-Za-z]{1,2}(?!\p{L})/u.test(after) && !ABOUT_SO_MUCH.test(after) && !POWDER_BEHIND.test(after);

const OPTICS =
  /(?<!\p{L})(?:bino|scope|glas|optic|fernglas|zielf|spektiv|verkyker|verrekijker|jumelle|lunette)/iu;
const SO_MANY = `(?<!${LETTER}|[\\d.,-])(?:[1-5]|\\d{2,3})\\s*`;
const TIMES = new RegExp(`${SO_MANY}[x×*]\\s*$`, 'iu');
const SO_MANY_ROUNDS = new RegExp(`${SO_MANY}(?:${ROUNDS}|st|each)(?:\\s+(?:at|mit|met|à))?\\s*$`, 'iu');

/**
 * "10x42" and "5 rounds 45" tell how many have so much. "8x57" is a cartridge, "scope 10x42" none, "4x50" are four boxes, and of "44 rounds,
 * 43 fired" none has it.
 */
const isOfSoMany = ({ shown, before, after }: BareNumber): boolean =>
  (TIMES.test(before) || (SO_MANY_ROUNDS.test(before) && !/^\s*\p{L}/u.test(after))) &&
  !/^(?:20|25|50|100)$/.test(shown) &&
  !OPTICS.test(before.slice(-NEXT_LETTERS) + after.slice(0, NEXT_LETTERS));

/** "RL16-45-A", "RS50", "M43" and "D073.6" are codes, but "43.5N150" is none, and what else is counted, numbered or measured says so. */
const isOfOther = (number: BareNumber): boolean => {
  const { shown, before, after } = number;
  return (
    // Nobody loads a rifle with four grains: "3. Ladung" is the third one.
    /^(?:0\d.*|[0-4])$/.test(shown) ||
    (!isDecimal(shown) &&
      !isOfSoMany(number) &&
      (/(?<!\p{L})(?:[A-Za-z]{1,2}[-_/]|[A-Za-z]|(?!GR)[A-Z]{2})$/u.test(before) || isInCode(after))) ||
    isNumberOfOther(shown, before, after)
  );
};

/** "Loaded 43", "went to 43", "geladen mit 43", "now 43", "58 clicks = 43", "max 43". */
const BEFORE_CHARGE = new RegExp(
  `(?:[=@<>~]|${MAXIMUM}|(?:${LOADED.source})${LETTER}*|${word(
    'with|to|at|from|is|are|was|were|now|us(?:e|ed|ing)|took|threw|mit|auf|bei|ist|sind|waren?|jetzt|met|op|nou|nu|nå',
    'med|på|till?|er|är|avec|à|con|a|ahora|son|usar',
  )})[\\s.:=]*$`,
  'iu',
);

/** "43 instead of 41", "43 of the H4350". */
const BEHIND_CHARGE = new RegExp(`^[\\s(]*(?:${word(INSTEAD)}|${MAXIMUM})`, 'iu');
const OF = new RegExp(`^${word('of|the|de|del|von|van|dem|av')}$`, 'iu');

/** "48 or 46 gr", "40-43 gr" */
const SHARES_UNIT = new RegExp(
  `^\\s*(?:[-–/&+]|${word('or|oder|ou|eller|and|und|en|och|og|et|y|to|bis|tot|till?')})\\s*${DIGITS}[\\s-]*${UNIT}`,
  'iu',
);

const SOME =
  'last|first|next|letzten?|ersten?|nächsten?|laaste|laatste|eerste|sista|siste|första|derni[eè]re?s?|premi[eè]re?s?|últim[oa]s';
const REST =
  'rest|remaining|remainder|restlichen?|übrigen?|res|oorblywende|overige|restants?|reste|resto|resten';
const OTHERS = 'others|anderen|andere|autres|otros';
const HERE_ON =
  'from here|from now|ab hier|ab jetzt|van hier|vanaf hier|à partir|this time|diesmal|hierdie keer|deze keer|cette fois';

/** "Rest 45", "last five 45", "5 of them 45": what some of the rounds have. */
const OF_SOME_BEFORE = new RegExp(
  `(?:${word(SOME)}\\s+(?:\\d{1,2}|${LETTER}{3,6})|${word(REST)}|${word(HERE_ON)}|\\d\\s+${word('of (?:them|these|those)|davon|daarvan|hiervan')})[\\s:=]*$`,
  'iu',
);
/** "45 in the last five", "45 for the rest", "45 from round 11 on". */
const OF_SOME_BEHIND = new RegExp(
  `^\\s+(?:${LETTER}{1,4}\\s+){0,3}(?:${word(SOME)}\\s+(?:\\d|${LETTER}{3,6}(?!${LETTER}))|${word(`${REST}|${OTHERS}`)}|${word(HERE_ON)}|${word('round|patrone|rondte|nr|no')}\\.?\\s*\\d)|^\\s+${word(HERE_ON)}`,
  'iu',
);

const TOO_MUCH = new RegExp(word('too much|zu ?viel|te veel|för mycket|for mye|trop|demasiad[oa]'), 'iu');

/** "Norma, 77" and "77" tell a number by itself. */
const isByItself = ({ before, after }: BareNumber): boolean =>
  /(?:^|[,;(\n])\s*$/.test(before) && /^\s*(?:$|[,;.!)\n])/.test(after);

/** "H4350 43", "charge weight 43" and "Harrier 9: .308 43": other numbers may stand between. */
function isBesidePowder({ before, after }: BareNumber, ofPowder: readonly string[]): boolean {
  const isPowder = (word = '') => ofPowder.includes(word) || numberNamed(word) === 'charge';
  const words = /[\p{L}\d)][\s:=]*$/u.test(before) ? partsOf(before) : [];
  const named = words.filter((word) => /\p{L}/u.test(word)).slice(-2);
  return (
    isPowder(named.at(-1) ?? words.at(-1)) ||
    isChargeName(named.join(' ')) ||
    (/^\s*\p{L}/u.test(after) && isPowder(partsOf(after).find((part) => !OF.test(part))))
  );
}

/**
 * Notes are full of numbers: lots, lanes, days and cases. A whole one is a charge only where the words around it speak of powder, of loading
 * so much, or of too much. Nobody counts or numbers anything by tenths: there, only a measure says that it is none.
 */
export const isCharge = (number: BareNumber, ofPowder: readonly string[] = []): boolean =>
  !isOfOther(number) &&
  (isDecimal(number.shown) ||
    isByItself(number) ||
    isOfSoMany(number) ||
    ABOUT_SO_MUCH.test(number.after) ||
    POWDER_BEHIND.test(number.after) ||
    SHARES_UNIT.test(number.after) ||
    BEFORE_CHARGE.test(number.before) ||
    BEHIND_CHARGE.test(number.after) ||
    OF_SOME_BEFORE.test(number.before) ||
    OF_SOME_BEHIND.test(number.after) ||
    isBesidePowder(number, ofPowder) ||
    TOO_MUCH.test(number.after) ||
    tellsOfPressure(number.after));

const WORD = /\p{L}+|\d+/gu;
export const partsOf = (text: string): string[] => inFigures(text).toLowerCase().match(WORD) ?? [];

/**
 * Whether a number may be another charge than these grains, written in grains or in grams: from a third to twice as much, or `within` less.
 * Three digits are a powder's or a bullet's.
 */
export function isNearCharge({ shown }: BareNumber, grains: number, within = 3): boolean {
  const meant = [decimal(shown), ...(isDecimal(shown) ? [decimal(shown) * GRAINS_PER_GRAM] : [])];
  return (
    grains <= 0 ||
    (within === 3 && /^\d{3}$/.test(shown)) ||
    meant.some((each) => each !== grains && each * within > grains && each < grains * Math.min(within, 2))
  );
}

/** Cases for rifles hold so much, where nobody knows more of theirs. */
const USUAL = /^(?:1[5-9]|[2-9]\d)(?:[.,]\d\d?)?$/;

/**
 * Numbers that nothing beside them explains, as far as rounds with these grains might hold so much: "elk 45". Most are of something else, so
 * nobody is asked about them.
 */
export const openNumbersIn = (words: string, grains = 0): BareNumber[] =>
  bareNumbersIn(inFigures(words)).filter(
    (number) =>
      !isOfOther(number) && (grains > 0 ? isNearCharge(number, grains, 1.25) : USUAL.test(number.shown)),
  );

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

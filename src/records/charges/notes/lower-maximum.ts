import { latePattern, rarePattern } from '../../../shared/rare-pattern';
import { remembered, rememberedText } from '../../../shared/remembered';
import { GRAINS_PER_GRAM } from '../../../shared/units';
import { LETTER } from '../../../shared/words';
import { mayBothWeigh } from '../../parts/bullet-names';
import { PLAUSIBLE } from '../../plausible/plausible';
import { isAboveMaximum } from '../known-charge';
import { HOT, isSameCharge } from '../numbers/charge-words';
import { isDecimal, isNumberOfOther } from '../numbers/number-neighbours';
import { inFigures } from '../numbers/spelled-numbers';
import { DIGITS, decimal, inDecimals, UNIT, weightsIn } from '../numbers/weights-in-words';
import { BOOK, LIMIT, MAXIMUM, NEXT_LETTERS, word } from './bench-words';
import { FROM, SIGN, tellsOfPressure, withoutDenied } from './pressure-signs';
import { FORBIDDEN } from './said-of-rounds';

/** Books give a start and a maximum: "33.0 - 36.0 gr", "33 to 36", "39.8 / 46.1". Behind "43.5/2650" stands a velocity. */
export const TO = /\s*(?:[-–/]|(?<!\p{L})(?:up to|to|bis|tot|till?|à|a)(?!\p{L}))\s*/u.source;
/** "P. 190 - 43.5 gr max" tells a page, and no range. */
const UP_TO = `(?:(?!\\d{3}(?:\\s*gr)?${TO}\\d\\d(?!\\d))${DIGITS}(?:\\s*gr)?${TO}(?=\\d{1,3}(?!\\d)))?`;
export const AMOUNT = `${UP_TO}${DIGITS}(?:[\\s-]*${UNIT})?(?![.,]?\\d)`;
const [IS_TO, IS_AMOUNT] = [TO, AMOUNT].map((pattern) => new RegExp(pattern, 'iu')) as [RegExp, RegExp];

const MAXIMUM_WORD = new RegExp(`${MAXIMUM}(?:\\s+${MAXIMUM})*`, 'giu');
const BEFORE = new RegExp(`(?<![\\d.,]|${LETTER}-?)${AMOUNT}(?:\\s+${LETTER}+){0,2}[\\s(]+$`, 'iu');
const BEHIND = new RegExp(`(?<![\\d.,]|${LETTER}-?)${AMOUNT}`, 'giu');
const NEXT_SENTENCE = new RegExp(`${/[;\n]|[.!?]\s+(?=\p{Lu})/u.source}|${MAXIMUM}`, 'u');

const CHARGE = word('load|charge|powder|ladung|lading|laai|laddning|ladning|carga');

/** "The most accurate" and "the highest ES" are none: nothing but whose or which charge it is may stand behind. */
const THE_MOST = `${word('(?:is|was|as|ist|war|als|er|är|est|es)(?:\\s+(?:the|das|die|der|de|het|le|la|el))?\\s+(?:tops?|most|highest|heaviest|höchste|hoogste|høyeste|högsta|plus haute?)')}(?=\\s*(?:$|(?!${LETTER})\\S)|\\s+(?:${CHARGE}|${word('it|i|we|they|this|that|here|there|for|in|hier|für|voor|vir')}))`;

/** "Stop 36", "stopped at 41.5", "tops out at 43.2" and "41.5 is the top here". */
const STOP = new RegExp(
  `${word('stop(?:p?ed)?|stopp(?:en)?|top(?:s|ped)?(?: out| load)?|schluss|ende|arrêter|au plus|the most')}(?:\\s+(?:is|at|bei|by|bij|ved|vid|à))?\\s+${AMOUNT}|(?<![\\d.,]|${LETTER}-?)${AMOUNT}\\s+${THE_MOST}`,
  'giu',
);

/** "Pressure signs at 43.5", "flat primers from 43 up" and "43.5: heavy bolt lift". */
const BY_PRESSURE = latePattern(
  `(?:${SIGN})(?:(?:\\s+${LETTER}+)?\\s+(?:${FROM}))?[\\s:]+${AMOUNT}|(?<![\\d.,]|${LETTER}-?)${AMOUNT}[+\\s:=,–-]+(?:${LETTER}+\\s+){0,2}(?:${SIGN})`,
  'giu',
);

const BY_BOOK = `(?:${BOOK}|${word('published|publiziert')})`;
const TELLS_BOOK = new RegExp(BY_BOOK, 'iu');
const MOST_IN_NAME = word(
  'm[aá]x(?:i|imum|imal|imaal|imo)?|maks(?:imum|imal)?|h(?:ö|oe|oo)[cg]h?st(?:ens|ladung)?',
  LIMIT,
);

/** People, rifles and bullets are called Max, and recipes by their book: a name tells the most only right beside that word. */
const IN_NAME = new RegExp(
  `(?:${BY_BOOK}\\s+)?${MOST_IN_NAME}[\\s.:=]+(?:${CHARGE}[\\s:=]+)?${AMOUNT}|(?<![\\d.,]|${LETTER}-?)${AMOUNT}[\\s(]+(?:${BY_BOOK}\\s+)?${MOST_IN_NAME}`,
  'giu',
);

/** What each has to hold is seen much sooner: an account of years has thousands of notes. */
const TOLD_BY: readonly [sign: RegExp, told: RegExp][] = [
  [
    /m[aá](?:x|ks|ss|nu[ae]l)|bo+k|bók|buch|boek|handl|li[bv]r|[cg]h?st|limi|ceil|redl|plaf|perk|gren/i,
    new RegExp(MAXIMUM, 'iu'),
  ],
  [
    /never|no |no[nt]|n['’]?t |nie |niemals|nicht|niet|nooit|moenie|aldri|ikke|inte |jamais|pas |nunca|unsafe|dang|gef|gev|under|below|unter|onder|sous/i,
    FORBIDDEN,
  ],
  [/stop|top|schluss|ende|arr|plus|most|h(?:igh|eavi|öch|oog|øy|ög)/i, STOP],
];

const tellsOfTooMuch = (words: string): boolean =>
  /\d\d/.test(words) && tellsOfPressure(words) && withoutDenied(words).search(BY_PRESSURE()) >= 0;

/** Whether words may tell a maximum. */
export function tellsOfMaximum(text: string): boolean {
  const words = inFigures(text);
  return TOLD_BY.some(([sign, told]) => sign.test(words) && words.search(told) >= 0) || tellsOfTooMuch(words);
}

/** A number that somebody has told as the most. */
export interface ToldMaximum {
  /** With the words that say so. */
  shown: string;
  amount: string;
  grains: number;
  /** It stands beside another one that the words may call so as well. */
  isPerhaps?: boolean;
}

export const weightsOf = (amount: string): number[] => amount.split(IS_TO).map(grainsOfNumber);

/** Two numbers that are nearer are no start and maximum, but two maxima: "42.9 / 44.2". */
const START_BELOW = 0.94;

/** What a number weighs that stands for a charge: without a unit, "2.40" is in grams. Of "33.0 - 36.0" it is the most, and of two maxima the lower. */
export function grainsOfAmount(amount: string): number {
  const [first = 0, second = first] = weightsOf(amount);
  if (first < second * START_BELOW) return second;
  return second * HOT < first ? first : Math.min(first, second);
}

function grainsOfNumber(amount: string): number {
  const [weight] = weightsIn(amount).slice(-1);
  if (weight) return weight.grains;
  const [number = ''] = amount.match(DIGITS) ?? [];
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

const numberIn = (amount: string): number => decimal(amount.match(DIGITS)?.[0] ?? '0');

/** A number as somebody's charge: "43.5 - 10 rounds", "43.5/41 °C" and "43.5 / 168" tell one, and something else behind it. */
export function amountAt(plain: string, amount: string, at: number): string | undefined {
  const [first = '', second = ''] = amount.split(IS_TO);
  const isOfOther = numberIn(second) > 2 * numberIn(first);
  // Whatever follows it, a weight is one: "43.5 gr S. 212" are no seconds.
  const isOther = (each: string) =>
    !HAS_UNIT.test(each) && isNumberOfOther(each, plain.slice(0, at), plain.slice(at + each.length));
  return (isOfOther ? [first] : [amount, first]).find((each) => !isOther(each));
}

const HAS_UNIT = new RegExp(`${UNIT}$`, 'iu');

/** Of "COL 2.80 - 43.5 gr" and "60 / 43.5 gr" only the last number is told as the most: no book has such a range. */
function nearestIn(amount: string): string {
  const [first = 0, second = first] = weightsOf(amount);
  const isRange = first * 2 > second && first < second * HOT;
  return isRange ? amount : (amount.split(IS_TO).at(-1) ?? amount);
}

/** What stands behind the word counts first: "150 gr max 46", "min 42 max 46". In between, bullets and cartridges may be named. */
function besideWord(plain: string, from: number, word: string): ToldMaximum[] {
  const to = from + word.length;
  const behind: ToldMaximum[] = [];
  const [sentence = ''] = plain.slice(to).split(NEXT_SENTENCE);
  for (const { 0: found, index } of sentence.matchAll(BEHIND)) {
    const amount = amountAt(plain, found, to + index);
    if (!amount) break;
    behind.push(toldAs(plain.slice(from, to + index + amount.length), amount));
  }
  const [before] = plain.slice(0, from).match(BEFORE) ?? [];
  const [found] = before?.match(IS_AMOUNT) ?? [];
  if (!before || !found) return behind;
  const amount = nearestIn(found);
  const stated = before.slice(found.length - amount.length);
  const [earlier, later] = [plain.slice(0, from - stated.length), stated.slice(amount.length)];
  if (isNumberOfOther(amount, earlier, later)) return behind;
  const isParted = BREAK.test(sentence.split(/\d/)[0] ?? '');
  const told = toldAs(`${stated}${word}`, amount);
  return isParted ? [told, ...behind] : [...behind, told];
}

/** Tables print a charge so that fills the case: "52.0C". */
const COMPRESSED = /(\d[.,]\d)C(?![\p{L}\d])/gu;

/** What a book begins with. Of "start 33.0 - 36.0", the last number is the most, and in "168 gr start 42 max 46" the words stand first. */
const STARTS = word('start(?:s|ing)?|begin(?:nen)?|min(?:imum|imal|i)?|anfang|départ|début|inicio');
const LEAST = `${DIGITS}(?:[\\s-]*${UNIT})?`;
const START = rarePattern(
  /start|begin|min|anfang|départ|début|inicio/iu,
  `${STARTS}[\\s:=]+${LEAST}(?![.,]?\\d|${TO}\\d)|(?<![\\d.,])${LEAST}[\\s(]+${STARTS}(?=\\s+${LEAST}\\s+${MAXIMUM}(?![\\s:=]+${LEAST})|(?![\\s:=]+\\d))`,
);

/** "Manual 39.5 gr, max 43.5 gr" names the book before both. */
const BOOK_OF_BOTH = rarePattern(
  /bo+k|bók|buch|boek|manu|handl|li[bv]r/iu,
  `${BOOK}(?=[^\\d;\\n]*\\d[^;\\n]{0,${NEXT_LETTERS}}?\\s${word('max(?:i|imum|imal|imaal)?|maks')})`,
);

const blank = (told: string): string => ' '.repeat(told.length);

export const plainWords = rememberedText((words) =>
  START.replacedIn(
    BOOK_OF_BOTH.replacedIn(inDecimals(inFigures(words)).replace(COMPRESSED, '$1'), blank),
    blank,
  ),
);

/**
 * Far less or more than a charge is no maximum for it, and neither are the numbers of its bullet and powder. Where no charge is known, any
 * may be it that a case can hold.
 */
export const isNearMaximum = (
  told: ToldMaximum,
  grains: number | undefined,
  others: readonly number[],
  within = HOT,
): boolean => {
  const [from, to] =
    grains === undefined ? [FEWEST_GRAINS, PLAUSIBLE.powderChargeGrains.to] : [grains / within, grains * 2];
  return told.grains > from && told.grains < to && !others.includes(told.grains);
};

/** In a load's own name, its own charge only labels the rounds: “Max 40.8”. A book's maximum is one, also where the load has as much. */
const inName = (plain: string, ownCharges: readonly number[]): ToldMaximum[] =>
  [IN_NAME, STOP]
    .flatMap((pattern) => limitsIn(plain, pattern))
    .filter(
      ({ shown, grains }) => TELLS_BOOK.test(shown) || !ownCharges.some((own) => isSameCharge(own, grains)),
    );

/** For each word that tells one, what may be meant. */
const besideWords = rememberedText((plain): readonly ToldMaximum[][] =>
  [...plain.matchAll(MAXIMUM_WORD)].map(({ 0: word, index }) => besideWord(plain, index, word)),
);

const NO_POINT = /^\d{3,4}[\s-]*gr(?:ains?|ns?|s)?$/i;

/** No bullet weighs twice as much as another one for the same rifle: "max 465 gr" lacks its point. */
function withPoint(told: ToldMaximum, bulletGrains = 0): ToldMaximum {
  const number = numberIn(told.amount);
  const isSlip = NO_POINT.test(told.amount) && number > 2 * (bulletGrains || 150);
  return isSlip ? { ...told, grains: number / (number < 1000 ? 10 : 100) } : told;
}

/** Manuals begin a tenth below their maximum, and few load much less. */
const FAR_MORE = 1.4;

/** A maximum that can't be one for such a charge, such as "465 gr" or "4.65 gr" for 46.5 gr: it would hold nothing to it. */
export function slippedMaximumIn(words: string, grains: number, bulletGrains = 0): ToldMaximum | undefined {
  const plain = plainWords(words);
  return besideWords(plain)
    .flatMap((told) => told.slice(0, 1))
    .find(
      (told) =>
        HAS_UNIT.test(told.amount) &&
        (withPoint(told, bulletGrains) !== told ||
          (grains > 0 && told.grains > FAR_MORE * grains && !mayBothWeigh(told.grains, bulletGrains || 150))),
    );
}

const inNotes = (
  plain: string,
  isCharge: (told: ToldMaximum) => boolean,
  bulletGrains?: number,
): ToldMaximum[] => [
  ...besideWords(plain).flatMap((all) =>
    all
      .map((told) => withPoint(told, bulletGrains))
      .filter(isCharge)
      .slice(0, 1),
  ),
  ...limitsIn(plain, STOP),
];

interface Told {
  /** Of a name, the charges that its record has or had. */
  ownCharges?: readonly number[];
  /** How many times the maximum a charge may be that is compared with it. */
  within?: number;
}

/**
 * The maxima that somebody has noted, as far as they may be such a charge: other numbers beside the word tell a bullet, a cartridge or a
 * powder.
 */
export function maximaIn(
  words: string,
  grains: number | undefined,
  others: readonly number[] = [],
  { ownCharges, within }: Told = {},
): ToldMaximum[] {
  const plain = plainWords(words);
  const isCharge = (told: ToldMaximum) => isNearMaximum(told, grains, others, within);
  const told = ownCharges ? inName(plain, ownCharges) : inNotes(plain, isCharge, others[0]);
  return [...told, ...limitsIn(plain, FORBIDDEN), ...tooMuchIn(plain)].filter(isCharge);
}

/** Years of notes are read for each charge that may be fired, and say the same for all of them. */
const limitsBy = remembered((pattern: RegExp) =>
  rememberedText((plain): readonly ToldMaximum[] =>
    [...plain.matchAll(pattern)].flatMap(({ 0: shown, index }) => {
      const [found = ''] = shown.match(IS_AMOUNT) ?? [];
      const amount = amountAt(plain, found, index + shown.indexOf(found));
      return amount ? toldAs(shown, amount) : [];
    }),
  ),
);

const limitsIn = (plain: string, pattern: RegExp): readonly ToldMaximum[] => limitsBy(pattern)(plain);

/** As near as charges are told apart. */
const TENTH = 0.1;

/** What was too much is no charge to load, either. */
const tooMuchIn = rememberedText((plain): readonly ToldMaximum[] =>
  tellsOfPressure(plain)
    ? limitsIn(withoutDenied(plain), BY_PRESSURE()).map((each) => ({ ...each, grains: each.grains - TENTH }))
    : [],
);

/** Whoever did something has loaded so much: "Used max 40.0", "max 40.0 today". */
const DONE = new RegExp(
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

/** "No pressure signs at 41.5" says nothing against more, and "41.5: no bolt lift" neither. */
const FINE = new RegExp(
  `_+(?:\\s+${LETTER}+)?\\s+(?:${FROM})\\s+${AMOUNT}|(?<![\\d.,]|${LETTER}-?)${AMOUNT}[+\\s:=,–-]+(?:${LETTER}+[\\s,]+)?_+`,
  'giu',
);

const withoutFine = (plain: string, grains: number): string =>
  withoutDenied(plain) === plain
    ? plain
    : withoutDenied(plain).replace(FINE, (told) => (grainsOfAmount(told) <= grains ? ' ' : told));

const VELOCITY_BEHIND = /^\s*[/@=]\s*[1-4]\d{3}(?!\d)/;

/** Notes without the maxima that such a charge keeps to, and what a book begins with: they tell of no rounds. */
export function withoutBook(words: string, grains: number): string {
  const written = inDecimals(inFigures(words));
  const plain = withoutFine(written, grains).replace(BY_SOURCE, (told, least, _, most) =>
    decimal(least) <= grains && !isAboveMaximum(grains, decimal(most)) ? ' ' : told,
  );
  const kept = maximaIn(words, grains).filter((told) => !isAboveMaximum(grains, told.grains));
  const rest = kept.reduce((left, { shown }) => {
    const at = left.indexOf(shown);
    const [clause = ''] = left.slice(0, Math.max(0, at)).match(/[^,;.!?(\n]*$/) ?? [];
    const isDone = DONE.test(clause) || DONE_BEHIND.test(left.slice(at + shown.length));
    return at < 0 || isDone
      ? left
      : `${left.slice(0, at)} ${left.slice(at + shown.length).replace(VELOCITY_BEHIND, '')}`;
  }, plain);
  return rest === written
    ? words
    : START.replacedIn(rest, (told) => (grainsOfAmount(told) <= grains ? ' ' : told));
}

/** Whose book it is: "Harding max 40.0", "max. 40 gr laut Harding". */
export const sourcesIn = (words: string): string[] =>
  words.match(
    /\p{Lu}\p{L}+(?=[\s:]+(?:book|manual|max|min|start|\d))|(?<=(?:laut|by|per|from|nach)\s+)\p{Lu}\p{L}+/gu,
  ) ?? [];

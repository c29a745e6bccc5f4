import { roundTo } from '../../../shared/numbers';
import { rarePattern } from '../../../shared/rare-pattern';
import { GRAINS_PER_GRAM } from '../../../shared/units';
import { LETTER } from '../../../shared/words';
import { PLAUSIBLE } from '../../plausible/plausible';
import { isAboveMaximum } from '../known-charge';
import { LOADED, MORE, MORE_WORDS, STEP } from '../notes/bench-words';
import { bareNumbersIn, isCharge, isInGrams, mayBeGrams, partsOf, wordsBeside } from './bare-numbers';
import { isChargeName, numberNamed } from './charge-names';
import { isNumberOfOther } from './number-neighbours';
import { pastMaximum, withOne } from './past-maximum';
import { asWritten, inFigures } from './spelled-numbers';
import { withoutTolerances } from './tolerances';
import { DIGITS, decimal, inDecimals, UNIT, type WrittenCharge, weightsIn } from './weights-in-words';

// What somebody's own words may say of a powder charge. No text is ever taken for one: its owner is asked.

/** No case holds twice a charge: that is the name of a powder, or a bullet's weight. Beside no powder, any number may be one. */
export const isAbove = (grains: number, most: number, upTo = 2): boolean =>
  isAboveMaximum(grains, most) && (most === 0 || grains < upTo * most);

/** Much more stands beside charges of plans that compare bullets: 55 gr beside a maximum of 28 gr. */
export const HOT = 1.25;

/**
 * Beside a reduced charge twice as much may fit into the case. A weight that no bullet for this rifle has is powder, however much it
 * is.
 */
const isTooLightForBullet = ({ grains, isOther }: WrittenCharge, bulletGrains: number): boolean =>
  !isOther && grains < (bulletGrains / 2 || PLAUSIBLE.bulletWeightGrains.from);

/** No bullet weighs twice as much as another one for the same rifle: "435 gr" lacks its point. */
const withPoint =
  (bulletGrains: number) =>
  (weight: WrittenCharge): WrittenCharge =>
    /^\d{3}(?![\d.,])/.test(weight.shown) && weight.grains < 1000 && weight.grains > 2 * (bulletGrains || 150)
      ? { ...weight, grains: weight.grains / 10 }
      : weight;

const numbersIn = (words: string): string[] => [...new Set(bareNumbersIn(words).map(({ shown }) => shown))];

const EXTRA_WORDS = 'add|another|up|extra|hotter|heav(?:y|ier)|drauf|zus[aä]tzlich';
const EXTRA = `(?:${MORE}|(?:${EXTRA_WORDS})(?!${LETTER}))`;
const ADDED = `(${DIGITS}[\\s.-]*(?:${UNIT}|%))`;
const TO_WHAT = `(?:(?:\\s+${LETTER}+)?\\s+(${DIGITS})(?![.,]?\\d|\\s*(?!${UNIT})${LETTER}))?`;

const SOME_MORE = rarePattern(
  new RegExp(`[+>]|${MORE_WORDS}|${EXTRA_WORDS}`, 'iu'),
  `${EXTRA}\\s*(?:${LETTER}+\\s+)?${ADDED}(?![\\s-]*${STEP}(?!${LETTER}))|${ADDED}\\s*${EXTRA}${TO_WHAT}`,
);

/** What so much more is in grains. "10 % more" may be of anything: the other words have to name the powder. */
function addedTo(base: number, added: string, others: string): number {
  if (!added.endsWith('%')) return Math.min(...weightsIn(added).map(({ grains }) => grains));
  const isOfPowder = numberNamed(others) === 'charge' || !/\p{L}/u.test(others);
  return isOfPowder ? (base * decimal(added.match(DIGITS)![0])) / 100 : Number.NaN;
}

const ENDS = '(?=\\s*(?:$|[.,;:!?)\\n](?!\\d)))';
const THAN = '(?=\\s+(?:than|als|dan|än|enn|que|on|in|for|compared)\\s)';
const COMPARED = `\\s*(?:more|hotter|heav(?:y|ier)|mehr|meer|m[aá]s|mer)(?!${LETTER})`;

const CAPITAL = /\p{Lu}/u.source;

/** "+2.5", "2.5 more", "2 more than Base" and "2 over Base": no word next to such a number says what else it is of. */
const MORE_BY_NUMBER = [
  new RegExp(`(?<![\\d.,]\\s*|gr\\s*)(?:\\+|(?<!${LETTER})plus)\\s*(${DIGITS})(?:${ENDS}|${THAN})`, 'giu'),
  new RegExp(
    `(?<![\\d.,]|h[eo]ld\\s+)(\\d*[.,]\\d+)(?:${COMPARED}|\\s+(?:over|arriba|de m[aá]s|drüber))${ENDS}`,
    'giu',
  ),
  new RegExp(`(?<![\\d.,])(${DIGITS})${COMPARED}${THAN}`, 'giu'),
  new RegExp(
    `(?<![\\d.,])(${DIGITS})\\s+(?:over|above|past|über|boven|bo|sobre|över)\\s+${CAPITAL}${LETTER}*${ENDS}`,
    'gu',
  ),
];

/** "41,5 +0,4" adds to the charge that stands there. */
const SUM = new RegExp(`(?<![\\d.,])(${DIGITS})\\s*(?:\\+|plus)\\s*(${DIGITS})${ENDS}`, 'giu');

const moreByNumber = (plain: string, most: number, loaded: number): string | undefined =>
  [SUM, ...MORE_BY_NUMBER]
    .flatMap((way) => [...plain.matchAll(way)])
    .find(({ 0: shown, 1: first = '', 2: added, index }) => {
      const [base, more] = added ? [decimal(first), decimal(added)] : [loaded, decimal(first)];
      return (
        isNear(base, loaded) &&
        isAbove(base + more, most, HOT) &&
        !isNumberOfOther(shown, plain.slice(0, index), plain.slice(index + shown.length))
      );
    })?.[0];

/** "+1.5 gr", "1.5 gr more" and "10 % more", where that makes too much of what the rounds have, and "half a grain over 42". */
export function tooMuchMore(
  words: string,
  most: number,
  { loaded = 0, onlyWithUnit }: Beside,
): string | undefined {
  const plain = withoutTolerances(withOne(inDecimals(words)));
  const byWeight = SOME_MORE.allIn(plain)
    .find(([shown, before, , after, , toWhat = '']) => {
      const base = decimal(toWhat) || loaded;
      const added = addedTo(base, before ?? after ?? '', plain.replace(shown, ' '));
      return base > 0 && isAbove(base + added, most, HOT);
    })?.[0]
    .trim();
  return byWeight ?? (loaded > 0 && !onlyWithUnit ? moreByNumber(plain, most, loaded) : undefined);
}

/** The numbers that may mean more powder than this. */
export const numbersAbove = (words: string, most: number, upTo?: number): string[] =>
  numbersIn(inFigures(words)).filter((number) => isAbove(decimal(number), most, upTo));

interface Beside {
  bulletGrains?: number;
  powder?: string;
  /** Nothing says that the words are about a charge: a bare number may be anything. */
  onlyWithUnit?: boolean;
  /** What the rounds hold that the words are about, in grains. */
  loaded?: number;
  /** What hardly fits into the case: a number without a unit that is more is no charge. */
  roomGrains?: number;
  /** "Load 44" may be the name of a load: its owner can be asked, and not refused. */
  onlySure?: boolean;
}

/** Hardly more than a maximum fits into the case. Swapped digits do, such as 46.1 for 41.6. */
export const roomFor = (mostGrains: number): number => mostGrains * 1.15;

/** Behind a heavy bullet, so little powder leaves room for twice as much. */
const isReduced = (most: number, bulletGrains: number): boolean => most * 10 < (bulletGrains || 150);

/** Whether words that may be about anything tell of a charge: they name its powder, what was loaded, or about so much with its unit. */
const isAboutCharge = (words: string, charge: number, ofPowder: readonly string[]): boolean =>
  partsOf(words).some(
    (part, i, all) => ofPowder.includes(part) && (part.length > 2 || ofPowder.includes(all[i + 1] ?? '')),
  ) ||
  LOADED.test(words) ||
  weightsIn(words).some(({ grains }) => isNear(grains, charge));

/** What reads like a charge where this one might stand, with its unit or without. A light bullet may weigh little more than its powder. */
export function chargesNear(text: string, charge: number, beside: Beside): WrittenCharge[] {
  const { bulletGrains, roomGrains = Number.POSITIVE_INFINITY } = beside;
  const words = inFigures(text);
  return [
    ...weightsBeside(words, beside),
    ...bareChargesIn(words, charge, beside).filter(({ grains }) => grains <= roomGrains),
  ]
    .filter(({ grains }) => isNear(grains, charge) && grains !== bulletGrains)
    .map((found) => ({ ...found, shown: asWritten(found.shown, text) }));
}

function weightsBeside(
  words: string,
  { bulletGrains = 0, onlyWithUnit = false }: Beside,
): readonly WrittenCharge[] {
  const weights = weightsIn(words);
  return onlyWithUnit ? weights : weights.map(withPoint(bulletGrains));
}

/**
 * Where words are about a charge, any number may be one, unless what stands beside it says what else it is of: people write of a charge in
 * more ways than anybody can list.
 */
function bareChargesIn(
  words: string,
  charge: number,
  { powder = '', onlyWithUnit = false, onlySure = false, loaded = 0 }: Beside,
): WrittenCharge[] {
  const ofPowder = partsOf(powder);
  const isAbout = !onlyWithUnit || isAboutCharge(words, charge, ofPowder);
  const isAlone = partsOf(words).every((part) => /^\d/.test(part) || ofPowder.includes(part));
  const numbers = bareNumbersIn(words);
  const told = {
    ofPowder,
    isInGrains: numbers.some(({ shown }) => isNear(decimal(shown), charge)),
    isAlone: isAlone && numbers.every(({ shown }) => shown === numbers[0]!.shown),
    isLoadedInGrams: loaded > 0 && numbers.some(({ shown }) => isInGrams(shown, loaded)),
  };
  return numbers
    .filter((number) => isAbout || isChargeName(wordsBeside(number)[0]))
    .filter((number) => !ofPowder.includes(number.shown) && isCharge(number, ofPowder))
    .filter(({ shown }) => !onlySure || isAlone || /[.,]/.test(shown))
    .flatMap((number) => {
      const { shown } = number;
      const grains = decimal(shown);
      const asGrams = mayBeGrams(number, told) ? [{ shown, grains: grains * GRAINS_PER_GRAM }] : [];
      return [{ shown, grains }, ...asGrams];
    });
}

/** Fifty rounds are no charge; a number just above the maximum may well be one. */
export const JUST_ABOVE = 1.1;

/** Whoever has stood by 44 gr must hear of 46 gr that is written behind it later. */
const heaviest = (charges: readonly WrittenCharge[]): WrittenCharge | undefined =>
  charges.reduce<WrittenCharge | undefined>(
    (most, each) => (most && most.grains >= each.grains ? most : each),
    undefined,
  );

/** What reads like more than this, or than any maximum. A number without a unit counts as far as so much fits into the case. */
export function chargeAbove(text: string, most: number, beside: Beside = {}): string | undefined {
  const words = inFigures(text);
  const { bulletGrains = 0, roomGrains = roomFor(most), powder = '' } = beside;
  const isTooMuch = (weight: WrittenCharge) =>
    weight.grains > most && isTooLightForBullet(weight, bulletGrains);
  const isMeant = (weight: WrittenCharge) =>
    isAbove(weight.grains, most, HOT) && weight.grains !== bulletGrains;
  const isRoomy =
    isReduced(most, bulletGrains) &&
    (numberNamed(words) === 'charge' || isAboutCharge(words, most, partsOf(powder)));
  const charge =
    heaviest(
      weightsBeside(words, beside).filter(
        (weight) => !isWeighedAs(weight, most) && (isMeant(weight) || isTooMuch(weight)),
      ),
    ) ??
    heaviest(
      bareChargesIn(words, most, beside).filter(
        (bare) =>
          !isWeighedAs(bare, most) &&
          (isRoomy ? isTooMuch(bare) : isMeant(bare) && bare.grains <= roomGrains),
      ),
    );
  const found = charge?.shown ?? pastMaximum(words, beside.onlyWithUnit) ?? tooMuchMore(words, most, beside);
  return found && asWritten(found, text);
}

/** Scales show hundredths of a gram or tenths of a grain: 2.85 g are 43.98 gr, and 43.9 or 44 on the other one. Ladders go further. */
export const isSameCharge = (one: number, other: number): boolean => roundTo(Math.abs(one - other), 2) < 0.1;

const isNear = (grains: number, charge: number) => grains * HOT > charge && grains < charge * HOT;

/** Grams end in hundredths: "2,69 g" are the 41.5 gr that somebody means. */
const isWeighedAs = ({ shown, grains }: WrittenCharge, charge: number): boolean =>
  [grains, charge].every((each) => isInGrams(shown.match(DIGITS)?.[0] ?? '', each));

/** The same, more or less. */
export const chargeNear = (words: string, charge: number, beside: Beside = {}): WrittenCharge | undefined =>
  chargesNear(words, charge, beside)[0];

/** What reads like another charge than this one: "40,9" beside 39.2 gr. */
export const chargeBeside = (words: string, charge: number, beside: Beside = {}): string | undefined =>
  chargesNear(words, charge, beside).find(
    (written) => !isSameCharge(written.grains, charge) && !isWeighedAs(written, charge),
  )?.shown;

import { LETTER } from '../shared/words';
import { numberNamed } from './charge-names';
import {
  DIGITS,
  decimal,
  inDecimals,
  spellingsOf,
  UNIT,
  type WrittenCharge,
  weightsIn,
} from './weights-in-words';

// What somebody's own words may say of a powder charge. No text is ever taken for one: its owner is asked.

/** No case holds twice a charge: that is the name of a powder, or a bullet's weight. Beside no powder, any number may be one. */
export const isAbove = (grains: number, most: number, upTo = 2): boolean =>
  grains > most && (most === 0 || grains < upTo * most);

/** Much more stands beside charges of plans that compare bullets: 55 gr beside a maximum of 28 gr. */
export const HOT = 1.25;

/** The lightest bullet there is. */
const LEAST_BULLET_GRAINS = 17;

/**
 * Beside a reduced charge twice as much may fit into the case. A weight that no bullet for this rifle has is powder, however much it
 * is.
 */
const isTooLightForBullet = ({ grains, isOther }: WrittenCharge, bulletGrains: number): boolean =>
  !isOther && grains < (bulletGrains / 2 || LEAST_BULLET_GRAINS);

/** No bullet weighs twice as much as another one for the same rifle: "435 gr" lacks its point. */
const withPoint =
  (bulletGrains: number) =>
  (weight: WrittenCharge): WrittenCharge =>
    /^\d{3}(?![\d.,])/.test(weight.shown) && weight.grains < 1000 && weight.grains > 2 * (bulletGrains || 150)
      ? { ...weight, grains: weight.grains / 10 }
      : weight;

/** "60 thou" is no charge, and neither are 800 m/s, 44,000 psi or the 25.12.2031. */
const WHOLE_NUMBER = `${DIGITS}${/(?![.,]?\d|\s*(?:°|(?:thou|mm|cm|fps|m\/s|psi|bar)(?!\p{L})))/u.source}`;
const NUMBER = new RegExp(`(?<![\\d.,])${WHOLE_NUMBER}`, 'giu');

/** "2031-12-25", by which many call a lot. */
const DATE = /\b(?:\d{4}([-/])\d\d?\1\d\d?|\d\d?([-/])\d\d?\2\d{4})\b/g;

const numbersIn = (words: string): string[] => [
  ...new Set(spellingsOf(words.replace(DATE, ' ')).flatMap((text) => text.match(NUMBER) ?? [])),
];

const MAXIMUM = /(?<![\p{L}\d-])(?:m[aá](?:x|ks)|book|\p{L}*buch|manual)\p{L}*/u.source;
const MORE =
  /(?:[+>]|(?<!\p{L})(?:plus|over|above|past|beyond|more|[uü]e?ber|mehr|boven|meer|au-dessus|sobre|m[aá]s|över|mer)(?!\p{L}))/u
    .source;

const GAP = /[^\p{L}\d]{0,3}/u.source;

const pastMaximumBy = (amount: string) => {
  const before = `${amount}\\s*${MORE}(?:\\s+${LETTER}+){0,3}?\\s+${MAXIMUM}`;
  const after = `${MAXIMUM}${GAP}(?:${LETTER}+${GAP})?${MORE}\\s*(?:${LETTER}+\\s+){0,3}?${amount}`;
  return new RegExp(`${before}|${after}`, 'iu');
};
const SOME_GRAINS = `(?:(?:\\d\\/)?${DIGITS}[\\s.-]*)?${UNIT}`;
const BY_WEIGHT = pastMaximumBy(SOME_GRAINS);
const BY_ANY = pastMaximumBy(`(?:${SOME_GRAINS}|${WHOLE_NUMBER}(?:\\s*%)?)`);

/** "max + 1 gr", "1 over the published max" and "2 gr über dem Buch" are more than any maximum. */
const pastMaximum = (words: string, { onlyWithUnit }: Beside): string | undefined =>
  inDecimals(words).match(onlyWithUnit ? BY_WEIGHT : BY_ANY)?.[0];

const EXTRA = `(?:${MORE}|(?:add|another|up|extra|hotter|drauf|zus[aä]tzlich)(?!${LETTER}))`;
const ADDED = `(${DIGITS}[\\s.-]*(?:${UNIT}|%))`;
const TO_WHAT = `(?:(?:\\s+${LETTER}+)?\\s+(${DIGITS})(?![.,]?\\d|\\s*(?!${UNIT})${LETTER}))?`;
const SOME_MORE = new RegExp(`${EXTRA}\\s*(?:${LETTER}+\\s+)?${ADDED}|${ADDED}\\s*${EXTRA}${TO_WHAT}`, 'giu');

/** "One grain more" is written in words, and so is "a grain over 42". */
const ONE = /(?<!\p{L})(?:an?|one|ein|een|une?|uno|en)(?=\s+gr)/giu;

/** What so much more is in grains. "10 % more" may be of anything: the other words have to name the powder. */
function addedTo(base: number, added: string, others: string): number {
  if (!added.endsWith('%')) return Math.min(...weightsIn(added).map(({ grains }) => grains));
  const isOfPowder = numberNamed(others) === 'charge' || !/\p{L}/u.test(others);
  return isOfPowder ? (base * decimal(added.match(DIGITS)![0])) / 100 : Number.NaN;
}

/** "+1.5 gr", "1.5 gr more" and "10 % more", where that makes too much of what the rounds have, and "half a grain over 42". */
function tooMuchMore(words: string, most: number, { loaded = 0 }: Beside): string | undefined {
  const plain = inDecimals(words).replace(ONE, '1');
  return [...plain.matchAll(SOME_MORE)]
    .find(([shown, before, , after, , toWhat = '']) => {
      const base = decimal(toWhat) || loaded;
      const added = addedTo(base, before ?? after ?? '', plain.replace(shown, ' '));
      return base > 0 && isAbove(base + added, most, HOT);
    })?.[0]
    .trim();
}

/** The numbers that may mean more powder than this. */
export const numbersAbove = (words: string, most: number, upTo?: number): string[] =>
  numbersIn(words).filter((number) => isAbove(decimal(number), most, upTo));

interface Beside {
  bulletGrains?: number;
  powder?: string;
  /** Nothing says that the words are about a charge: a bare number may be anything. */
  onlyWithUnit?: boolean;
  /** What the rounds hold that the words are about, in grains. */
  loaded?: number;
  /** What is spelled out may be less, and "Load 44" the name of a load: its owner can be asked, and not refused. */
  onlyInDigits?: boolean;
}

const WORD = /\p{L}+|\d+/gu;
const partsOf = (text: string): string[] => text.toLowerCase().match(WORD) ?? [];

/**
 * What reads like such a charge, with its unit or as nothing else would be written: "43.5 gr", "Lot 7 43,5", "N 150 44". A
 * light bullet may weigh little more than its powder.
 */
function chargeIn(
  words: string,
  isSuch: (grains: number) => boolean,
  { bulletGrains = 0, powder = '', onlyWithUnit = false, onlyInDigits = false }: Beside,
  isWeighed = (_weight: WrittenCharge) => false,
): WrittenCharge | undefined {
  const isMeant = ({ shown, grains }: WrittenCharge) =>
    isSuch(grains) && grains !== bulletGrains && (!onlyInDigits || /\d/.test(shown));
  const weights = onlyWithUnit ? weightsIn(words) : weightsIn(words).map(withPoint(bulletGrains));
  const weight = weights.find((each) => isMeant(each) || isWeighed(each));
  if (weight || onlyWithUnit) return weight;
  const ofPowder = partsOf(powder);
  const parts = partsOf(words);
  const isBare = parts.every((part) => /^\d/.test(part) || ofPowder.includes(part));
  /** "N110 18.4" and "charge 18.4" say what the number is. */
  const isNamed = (number: string) => {
    const at = parts.indexOf(number.split(/[.,]/)[0]!);
    const before = parts.slice(0, Math.max(0, at)).findLast((part) => !WEIGHS.test(part)) ?? '';
    return ofPowder.includes(before) || (!onlyInDigits && numberNamed(before) === 'charge');
  };
  return numbersIn(words)
    .filter((each) => !ofPowder.includes(each) && (isBare || /[.,]/.test(each) || isNamed(each)))
    .map((shown) => ({ shown, grains: decimal(shown) }))
    .find((each) => isMeant(each) || (isNamed(each.shown) && isWeighed(each)));
}

const WEIGHS = /^(?:weight|gewicht)$/;

/** Fifty rounds are no charge; a number just above the maximum may well be one. */
export const JUST_ABOVE = 1.1;

/** "43 gr is too weak, use 45": beside a charge with its unit, a bare number is soon another one. */
function bareAbove(words: string, most: number, { bulletGrains, powder = '' }: Beside): string | undefined {
  if (!weightsIn(words).some(({ grains }) => isNear(grains, most))) return undefined;
  const others = [String(bulletGrains), ...partsOf(powder)];
  return numbersAbove(words, most, JUST_ABOVE).find((number) => !others.includes(number));
}

/** What reads like more than this, or than any maximum. */
export const chargeAbove = (words: string, most: number, beside: Beside = {}): string | undefined =>
  chargeIn(
    words,
    (grains) => isAbove(grains, most, HOT),
    beside,
    (weight) => weight.grains > most && isTooLightForBullet(weight, beside.bulletGrains ?? 0),
  )?.shown ??
  pastMaximum(words, beside) ??
  tooMuchMore(words, most, beside) ??
  bareAbove(words, most, beside);

/** Grams that were typed as grains have more digits than anybody can weigh. */
export const isSameCharge = (one: number, other: number): boolean => Math.abs(one - other) <= 0.05;

const isNear = (grains: number, charge: number) => grains * HOT > charge && grains < charge * HOT;

/** What reads like a charge where this one might stand, be it the same, more or less. */
export const chargeNear = (words: string, charge: number, beside: Beside = {}): WrittenCharge | undefined =>
  chargeIn(words, (grains) => isNear(grains, charge), beside);

/** What reads like another charge than this one: "40,9" beside 39.2 gr. */
export const chargeBeside = (words: string, charge: number, beside: Beside = {}): string | undefined =>
  chargeIn(words, (grains) => isNear(grains, charge) && !isSameCharge(grains, charge), beside)?.shown;

import { roundTo } from '../../../shared/numbers';
import { rarePattern } from '../../../shared/rare-pattern';
import { rememberedText } from '../../../shared/remembered';
import { HALF } from '../../../shared/spelled-half';
import { GRAINS_PER_GRAM, GRAINS_PER_POUND } from '../../../shared/units';
import { LETTER } from '../../../shared/words';
import { PLAUSIBLE } from '../../plausible/plausible';
import { asWritten, inFigures, TENTH, withSmallNumbers } from './spelled-numbers';

// How people write a weight, in words, fractions and the units of any scale. What it may mean for a charge is judged elsewhere.

export interface WrittenCharge {
  shown: string;
  grains: number;
  /** Its own words call it something else than powder. */
  isOther?: boolean;
}

/** Also a "Gran", "Korn", "grein", "korrel" or "гр" of elsewhere. */
const GRAINS = /korrels?|k[oö]rn(?:er)?|gr(?:[aeã][iío]?[no]\p{L}*|ns?|s)?|гр\p{L}*|gn/u;

/** How a weight's unit is written, and how many grains it has. Scales for kitchens and gems know others than powder scales. */
const UNITS: readonly [written: RegExp, grains: number][] = [
  [/mg|mil+igram\p{L}*/u, GRAINS_PER_GRAM / 1000],
  [/cg|[cz]entigram\p{L}*/u, GRAINS_PER_GRAM / 100],
  [/dg|de[cz]igram\p{L}*/u, GRAINS_PER_GRAM / 10],
  [/kg|kilogram\p{L}*/u, GRAINS_PER_GRAM * 1000],
  [/cts?|[ck]ara+ts?/u, GRAINS_PER_GRAM / 5],
  [/dwt|pennyweights?/u, 24],
  [/dr(?:ams?)?|drachms?/u, GRAINS_PER_POUND / 256],
  [/gr?ms?|gram\p{L}*|г|g/u, GRAINS_PER_GRAM],
  [/ozt/u, 480],
  [/oz|ounces?/u, GRAINS_PER_POUND / 16],
  [/lbs?/u, GRAINS_PER_POUND],
  [GRAINS, 1],
];
const GRAINS_OF_UNIT = UNITS.map(
  ([written, grains]) => [new RegExp(`^(?:${written.source})$`, 'iu'), grains] as const,
);
export const UNIT = `(${UNITS.map(([written]) => written.source).join('|')})(?!${LETTER}|\\d)`;
export const DIGITS = /\d+(?:[.,]\d+)?/.source;

/** "60 thou" is no charge, and neither are 800 m/s, 44,000 psi or the 25.12.2031. */
export const WHOLE_NUMBER = `${DIGITS}${/(?![.,]?\d|\s*(?:°|(?:thou|mm|cm|fps|m\/s|psi|bar)(?!\p{L})))/u.source}`;

/** "44ish gr" and "44 or so grains" are about 44. */
const ROUGHLY = `(?:[\\s-]*${LETTER}+(?:\\s+${LETTER}+)?\\s+(?=gr))?`;
const ONE_WEIGHT = `(${DIGITS})${ROUGHLY}[\\s.-]*${UNIT}`;
const WEIGHT = new RegExp(ONE_WEIGHT, 'giu');

/** "43 5 gr", "43-5 gr" and "43..5 gr" may be 43.5 grains. */
const SLIPPED_POINT = new RegExp(`(?<!\\d)(\\d\\d)[\\s.,;-]{1,2}(?=\\d\\s*${UNIT})`, 'giu');

/** "Load in grains: 46" and "Charge (gr): 46". */
const UNIT_FIRST = new RegExp(
  `(?<!${LETTER}|\\d[\\s.-]*)(${GRAINS.source}|grams?|mg|ozt?)[\\s):=]+(${DIGITS})(?![.,]?\\d)`,
  'giu',
);

/** "42 + 1.5 gr" and "42 gr + 1.5" are what goes into the case. */
const SUMS = [
  `(${DIGITS})\\s*(?:gr\\s*)?(?:\\+|plus)\\s*(${DIGITS})[\\s.-]*${UNIT}`,
  `${ONE_WEIGHT}\\s*(?:\\+|plus)\\s*(${DIGITS})(?![.,]?\\d|\\s*(?:${LETTER}|/\\s*[-–−]))`,
].map((sum) => rarePattern(/\+|plus/iu, sum));

/** "2 x 8.4 gr", "8.4 gr twice" and "two throws of 8.4 gr" are a double charge. Three and more are rounds. */
const TWO = /(?<![\p{L}\d.,])(?:2|two|zwei)/u.source;
const TIMES = '[x×*]|times|mal|charges|throws|scoops|ladungen';
const TWICE = [
  `(?:${TWO}\\s*(?:${TIMES})(?:\\s+of)?|twice|double|doppelte?)\\s*${ONE_WEIGHT}`,
  `${ONE_WEIGHT}\\s*(?:[x×*]\\s*2(?![\\d.,])|twice|doubled?|doppelt)`,
].map((way) => rarePattern(new RegExp(`${TIMES}|twice|double|doppelt`, 'iu'), way));

const sumsIn = (plain: string): WrittenCharge[] => {
  const sums = SUMS.flatMap((sum) => sum.allIn(plain)).map(([shown, ...parts]) => {
    const unit = parts.find((part) => part && !/\d/.test(part)) ?? '';
    const weights = parts.filter((part) => /\d/.test(part ?? '')).map(decimal);
    return { shown, unit, weight: weights.reduce((a, b) => a + b, 0) };
  });
  const twice = TWICE.flatMap((way) => way.allIn(plain)).map(([shown, number = '', unit = '']) => ({
    ...{ shown, unit },
    weight: 2 * decimal(number),
  }));
  return [...sums, ...twice].flatMap(({ shown, unit, weight }) =>
    weighedIn(unit, weight).map((grains) => ({ shown, grains })),
  );
};

/** "43.5 gr", also out of "4 3.5 gr", and "forty-three grains". */
export const weightsIn = rememberedText((text): readonly WrittenCharge[] => {
  const plain = inDecimals(withoutOtherWeights(inFigures(text)));
  const spellings = [
    plain,
    plain.replace(SLIPPED_POINT, '$1.'),
    plain.replace(UNIT_FIRST, '$2 $1 '),
    withoutGaps(plain),
  ];
  const inDigits = spellings.flatMap((spelling) =>
    [...spelling.matchAll(WEIGHT)].flatMap(({ 0: shown, 1: number = '', 2: unit = '', index }) => {
      const isOther = OF_OTHER.test(spelling.slice(index + shown.length));
      return weighedIn(unit, decimal(number)).map((grains) => ({ shown, grains, isOther }));
    }),
  );
  return [...sumsIn(plain), ...inDigits]
    .filter(({ grains }) => grains < MOST_GRAINS)
    .map((weight) => ({ ...weight, shown: asWritten(weight.shown, text) }));
});

const WATER = 'h2o|water|wasser|vatten|vand?n|eau|agua';
const HELD = 'capacity|vol[uy]m|kapa[cs]it|inhou|inhalt';
const CAPACITY = `(?<!(?:full|to|%)\\s+)(?:case|hülsen|huls|hyls[eo]?)[\\s-]*(?:${HELD})${LETTER}*`;

/** Cases are measured by it: "agua 66,5 gr", "56.5 gr H2O", "case capacity 52.5 gr". */
const OF_WATER = rarePattern(
  new RegExp(`${WATER}|${HELD}`, 'iu'),
  `(?<!${LETTER})(?:${WATER}|${CAPACITY})[\\s:=]+${DIGITS}(?:\\s*${UNIT})?|${DIGITS}\\s*${UNIT}\\s+(?:(?:of|de|van|av)\\s+)?(?:${WATER})(?!${LETTER})`,
);

/** Scales are checked with 50 g. */
const CHECKED = /check|calib|kalib|prüf|kontroll|ijk/iu;
const CHECK_WEIGHT = new RegExp(`(?<![\\d.,])[125]0+\\s*g(?!${LETTER})`, 'giu');

/** What a scale is checked with. */
export const CHECK_WEIGHTS = [
  '(?:check|test|calibration|prüf|kalibrier|ijk|kontroll)[\\s-]*(?:weight|gewicht|vikt)s?',
  `(?:pes[oa]s?|poids)\\s+(?:d[eo]\\s+)?(?:calibra|control|contrôl|afer|pad(?:rão|r[oó]n)|étalon)${LETTER}*`,
].join('|');
const NAMED_CHECK_WEIGHT = new RegExp(
  `(?<!${LETTER})(?:${CHECK_WEIGHTS})[\\s:=]+\\d+\\s*g(?!${LETTER})|(?<![\\d.,])\\d+\\s*g\\s+(?:${CHECK_WEIGHTS})(?!${LETTER})`,
  'giu',
);

export const withoutOtherWeights = (text: string): string =>
  OF_WATER.replacedIn(
    (CHECKED.test(text) ? text.replace(CHECK_WEIGHT, ' ') : text).replace(NAMED_CHECK_WEIGHT, ' '),
    () => ' ',
  );

export const BULLETS = `bullets?|(?:gescho(?:ss|ß)|kugel|kogel|koe[eë]l|kul[aeo]|projecti?l)${LETTER}*|balles?|balas?`;

/** What else is weighed at a bench. */
export const OTHER_WEIGHED = `${WATER}|${BULLETS}`;

/** "52.5 gr of water" and "55 gr bullets" say themselves that they are no powder. */
const OF_OTHER = new RegExp(`^\\s*(?:(?:of|de|van|av)\\s+)?(?:${OTHER_WEIGHED})(?!${LETTER})`, 'iu');

/** Nobody loads a rifle with fewer grains. */
const FEWEST_GRAINS = 5;

/** Neither a charge nor a bullet is heavier: "8 lb" and "500 g" of powder are a tin. */
const MOST_GRAINS = 1000;

/** Neither powder nor a bullet for usual rifles weighs so much: "42.4 g" means grains. */
const TOO_MANY_GRAMS = 20;
const MOST_IN_CASE = PLAUSIBLE.powderChargeGrains.to;

/** "2.8 gr" may be meant as grams: in some languages that is their short form. "Two grains" are not. */
function weighedIn(unit: string, weight: number): number[] {
  const [, grains] = GRAINS_OF_UNIT.find(([written]) => written.test(unit))!;
  if (grains === GRAINS_PER_GRAM && weight > TOO_MANY_GRAMS && weight < MOST_IN_CASE)
    return [weight * grains, weight];
  if (/^grs?$/i.test(unit) && weight < FEWEST_GRAINS) return [weight, weight * GRAINS_PER_GRAM];
  // "2.950 mg" has its thousands parted: nobody writes decimals of a milligram.
  return [weight * grains * (/^m/i.test(unit) && weight < 10 ? 1000 : 1)];
}

export const decimal = (number: string): number => Number(number.replace(',', '.'));

/** Arabic and Indian phones have digits of their own, ten in a row from the zero. */
function inLatinDigits(text: string): string {
  const isDigit = (code: number) => /\p{Nd}/u.test(String.fromCodePoint(code));
  return text.replace(/٫/g, '.').replace(/(?!\d)\p{Nd}/gu, (digit) => {
    const code = digit.codePointAt(0)!;
    let zero = code;
    while (isDigit(zero - 1)) zero -= 1;
    return String(code - zero);
  });
}

const AND_A_HALF = new RegExp(`(\\d)(\\s*gr${LETTER}*(?=\\s+(?:and|en|und|och|og|et|y)\\s))?${HALF}`, 'giu');

/** "4 tenths", "dos décimas", "42 and three quarters". */
const PARTS = new RegExp(
  `(?:(\\d+)\\s+and\\s+)?(?<![\\d.,]|${LETTER})(\\d|an?|one|eine?|een|en|une?|una)[\\s-]+(?:(${TENTH})|quarters?)(?!${LETTER})`,
  'giu',
);

/** "42½" and "42 1/2" are 42.5, and so are "42 and 1/2", "42'5", "42:5", "42·5" and "42 comma 5"; an Asian keyboard writes "４２". */
export const inDecimals = rememberedText((text): string =>
  withSmallNumbers(inLatinDigits(text))
    .replace(AND_A_HALF, '$1.5$2')
    .replace(/(?<!\p{L})(?:hal[fbv]\p{L}*|demi|medio)[\s-]+(?:(?:an?|een|ein)\s+)?(?=gr)/giu, '0.5 ')
    .replace(/(\d)[\s-]*(?:[ck]omma|point|punk?t)[\s-]*(?=\d)/gi, '$1.')
    .replace(PARTS, (_, whole = 0, count, tenth) => String(+whole + (+count || 1) / (tenth ? 10 : 4)))
    .replace(/(\d)['’´`·:_](?=\d)/g, '$1.')
    .replace(/[¼-¾⅐-⅞]/g, (fraction) => ` ${fraction.normalize('NFKC').replace('⁄', '/')}`)
    .normalize('NFKC')
    .replace(
      /(?<![.,]\d*)(\d+)\s+(?:(?:and|en|und|et|y)\s+)?(\d+)\/([1-9]\d?)(?!\d)/gi,
      (_, whole, part, parts) => String(roundTo(+whole + part / parts, 3)),
    ),
);

const withoutGaps = (plain: string): string => plain.replace(/([\d.,])\s+(?=[\d.,])/g, '$1');

/** A number may have been typed with a gap. */
export function spellingsOf(text: string): string[] {
  const plain = inDecimals(text);
  return [plain, withoutGaps(plain)];
}

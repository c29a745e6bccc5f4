import { roundTo } from '../shared/numbers';
import { GRAINS_PER_GRAM, GRAINS_PER_POUND } from '../shared/units';
import { LETTER } from '../shared/words';

// What somebody's own words may say of a powder charge. No text is ever taken for one: its owner is asked.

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
  // Also a "Gran", "grein" or "гр" of elsewhere.
  [/gr(?:[aeã][iío]?[no]\p{L}*|ns?|s)?|гр\p{L}*|gn/u, 1],
];
const GRAINS_OF_UNIT = UNITS.map(
  ([written, grains]) => [new RegExp(`^(?:${written.source})$`, 'iu'), grains] as const,
);
const UNIT = `(${UNITS.map(([written]) => written.source).join('|')})(?!${LETTER}|\\d)`;
const DIGITS = /\d+(?:[.,]\d+)?/.source;
const WEIGHT = new RegExp(`(${DIGITS})[\\s.-]*${UNIT}`, 'giu');

/** "43 5 gr", "43-5 gr" and "43..5 gr" may be 43.5 grains. */
const SLIPPED_POINT = new RegExp(`(?<!\\d)(\\d\\d)[\\s.,;-]{1,2}(?=\\d\\s*${UNIT})`, 'giu');

/** "Load in grains: 46" and "Charge (gr): 46". */
const UNIT_FIRST = new RegExp(
  `(?<!${LETTER}|\\d[\\s.-]*)(gr(?:ains?|ams?|ns?|s)?|gn|mg|ozt?)[\\s):=]+(${DIGITS})(?![.,]?\\d)`,
  'giu',
);

/** "42 + 1.5 gr" and "42 gr + 1.5" are what goes into the case. */
const SUMS = [
  new RegExp(`(${DIGITS})\\s*(?:gr\\s*)?(?:\\+|plus)\\s*(${DIGITS})[\\s.-]*${UNIT}`, 'giu'),
  new RegExp(`(${DIGITS})[\\s.-]*${UNIT}\\s*(?:\\+|plus)\\s*(${DIGITS})(?![.,]?\\d|\\s*${LETTER})`, 'giu'),
];

/** "2 x 8.4 gr", "8.4 gr twice" and "two throws of 8.4 gr" are a double charge. Three and more are rounds. */
const ONCE = `(${DIGITS})[\\s.-]*${UNIT}`;
const TWO = /(?<![\p{L}\d.,])(?:2|two|zwei)/u.source;
const TWICE = [
  new RegExp(
    `(?:${TWO}\\s*(?:[x×*]|times|mal|charges|throws|scoops|ladungen)(?:\\s+of)?|twice|double|doppelte?)\\s*${ONCE}`,
    'giu',
  ),
  new RegExp(`${ONCE}\\s*(?:[x×*]\\s*2(?![\\d.,])|twice|doubled?|doppelt)`, 'giu'),
];

const sumsIn = (text: string): WrittenCharge[] => {
  const plain = inDecimals(text);
  const sums = SUMS.flatMap((sum) => [...plain.matchAll(sum)]).map(([shown, ...parts]) => {
    const unit = parts.find((part) => part && !/\d/.test(part)) ?? '';
    const weights = parts.filter((part) => /\d/.test(part ?? '')).map(decimal);
    return { shown, unit, weight: weights.reduce((a, b) => a + b, 0) };
  });
  const twice = TWICE.flatMap((way) => [...plain.matchAll(way)]).map(([shown, number = '', unit = '']) => ({
    ...{ shown, unit },
    weight: 2 * decimal(number),
  }));
  return [...sums, ...twice].flatMap(({ shown, unit, weight }) =>
    weighedIn(unit, weight).map((grains) => ({ shown, grains })),
  );
};

/** "43.5 gr", also out of "4 3.5 gr", and "forty-three grains". */
export const weightsIn = (text: string): WrittenCharge[] => [
  ...sumsIn(text),
  ...[
    ...spellingsOf(text),
    inDecimals(text).replace(SLIPPED_POINT, '$1.'),
    inDecimals(text).replace(UNIT_FIRST, '$2 $1 '),
  ].flatMap((spelling) =>
    [...spelling.matchAll(WEIGHT)].flatMap(({ 0: shown, 1: number = '', 2: unit = '', index }) => {
      const isOther = OTHER_WEIGHED.test(spelling.slice(index + shown.length));
      return weighedIn(unit, decimal(number)).map((grains) => ({ shown, grains, isOther }));
    }),
  ),
  ...spelledOutIn(text),
];

/** "52.5 gr of water" and "55 gr bullets" say themselves that they are no powder. */
const OTHER_WEIGHED =
  /^\s*(?:(?:of|de|van|av)\s+)?(?:h2o|water|wasser|vatten|vand?n|eau|agua|bullets?|gescho(?:ss|ß)|kugel|kul[ae]|kogel|projecti?l|balle|bala)/iu;

/** "Three grams" are as much as a rifle takes. */
const GRAMS = [
  [/(?<!\p{L})(?:two|zwei|twee|deux|dos|två)\s+gram/iu, 2],
  [/(?<!\p{L})(?:three|drei|drie|trois|tres|tre)\s+gram/iu, 3],
] as const;

/** How people begin to write these in words, in the languages of those who have tried. */
const TENS = (
  [
    ['twent|zwanzig|twintig|vingt|veint|tjugo', 20],
    ['thirt|drei(?:ß|ss)ig|dertig|trent|treint|trettio', 30],
    ['fou?rt[iy]|vierzig|veertig|quarant|cuarent|fyrtio', 40],
    ['fift|f(?:ü|ue)nfzig|v[iy]j?ftig|cinquant|cincuent|femtio', 50],
    ['sixt|sechzig|[sz]estig|soixant|sesent|sextio', 60],
  ] as const
).map(([beginning, tens]) => ({
  tens,
  words: new RegExp(
    `${LETTER}*(?:${beginning})${LETTER}*(?:[\\s-]+${LETTER}+){0,5}?[\\s-]+gr(?:(?:ai|ei|ä|a[nm])${LETTER}*)?(?!${LETTER})`,
    'iu',
  ),
}));

/** Nobody can tell how much "forty-something grains" is: it counts as all that it may mean. */
const spelledOutIn = (text: string): WrittenCharge[] =>
  [
    ...TENS.flatMap(({ tens, words }) => [9.9, 5, 0.1].map((more) => [words, tens + more] as const)),
    ...GRAMS.map(([words, grams]) => [words, grams * GRAINS_PER_GRAM] as const),
  ].flatMap(([words, grains]) => {
    const [shown] = text.match(words) ?? [];
    return shown ? [{ shown, grains }] : [];
  });

/** Nobody loads a rifle with fewer grains. */
const FEWEST_GRAINS = 5;

/** "2.8 gr" may be meant as grams: in some languages that is their short form. */
function weighedIn(unit: string, weight: number): number[] {
  const [, grains] = GRAINS_OF_UNIT.find(([written]) => written.test(unit))!;
  if (grains === 1 && weight < FEWEST_GRAINS) return [weight, weight * GRAINS_PER_GRAM];
  // "2.950 mg" has its thousands parted: nobody writes decimals of a milligram.
  return [weight * grains * (/^m/i.test(unit) && weight < 10 ? 1000 : 1)];
}

const decimal = (number: string): number => Number(number.replace(',', '.'));

/** "Twelve grains" and "zwölf gr" are as dangerous as 12. */
const TEN_TO_NINETEEN = [
  'ten|zehn',
  'eleven|elf',
  'twelve|zwölf',
  'thirteen|dreizehn',
  'fourteen|vierzehn',
  'fifteen|fünfzehn',
  'sixteen|sechzehn',
  'seventeen|siebzehn',
  'eighteen|achtzehn',
  'nineteen|neunzehn',
].map((words) => new RegExp(`(?<!${LETTER})(?:${words})(?=\\s(?:${LETTER}+\\s){0,3}gr)`, 'giu'));

const withTeens = (text: string): string =>
  /gr/i.test(text) ? TEN_TO_NINETEEN.reduce((told, word, i) => told.replace(word, `${10 + i}`), text) : text;

/** "42½" and "42 1/2" are 42.5, and so are "42 and 1/2", "42'5", "42:5", "42·5" and "42 comma 5"; an Asian keyboard writes "４２". */
const inDecimals = (text: string): string =>
  withTeens(text)
    .replace(/(\d)\s+(?:(?:and|en|und|et|y)\s+)?(?:(?:a|an|een|ein)\s+)?hal(?:f|b|ve)(?!\p{L})/giu, '$1.5')
    .replace(/(\d)[\s-]*(?:[ck]omma|point|punk?t)[\s-]*(?=\d)/gi, '$1.')
    .replace(/(\d)['’·:_](?=\d)/g, '$1.')
    .replace(/[¼-¾⅐-⅞]/g, (fraction) => ` ${fraction.normalize('NFKC').replace('⁄', '/')}`)
    .normalize('NFKC')
    .replace(/(\d+)\s+(?:(?:and|en|und|et|y)\s+)?(\d+)\/([1-9]\d*)/gi, (_, whole, part, parts) =>
      String(roundTo(+whole + part / parts, 3)),
    );

/** A number may have been typed with a gap. */
function spellingsOf(text: string): string[] {
  const plain = inDecimals(text);
  return [plain, plain.replace(/([\d.,])\s+(?=[\d.,])/g, '$1')];
}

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

/** "60 thou" is no charge, and neither are 800 m/s or the 25.12.2031. */
const WHOLE_NUMBER = `${DIGITS}${/(?![.,]?\d|\s*(?:°|(?:thou|mm|cm|fps|m\/s)(?!\p{L})))/u.source}`;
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
const SOME_MORE = new RegExp(
  `${EXTRA}\\s*(?:${LETTER}+\\s+)?(${DIGITS}[\\s.-]*${UNIT})|(${DIGITS}[\\s.-]*${UNIT})\\s*${EXTRA}`,
  'giu',
);

/** "One grain more" is written in words, and so is "zwei gr mehr". */
const FEW = [
  /(?<!\p{L})(?:one|ein|een|une?|uno|en)(?=\s+gr)/giu,
  /(?<!\p{L})(?:two|zwei|twee|deux|dos|två)(?=\s+gr)/giu,
  /(?<!\p{L})(?:three|drei|drie|trois|tres|tre)(?=\s+gr)/giu,
];
const withDigits = (words: string): string =>
  FEW.reduce((text, few, i) => text.replace(few, String(i + 1)), words);

/** "+1.5 gr" and "1.5 gr more", where that makes too much of what the rounds have. */
const tooMuchMore = (words: string, most: number, { loaded = 0 }: Beside): string | undefined =>
  loaded > 0
    ? [...inDecimals(withDigits(words)).matchAll(SOME_MORE)]
        .map(([shown]) => shown.trim())
        .find((shown) =>
          isAbove(loaded + Math.min(...weightsIn(shown).map(({ grains }) => grains)), most, HOT),
        )
    : undefined;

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

export interface WrittenCharge {
  shown: string;
  grains: number;
  /** Its own words call it something else than powder. */
  isOther?: boolean;
}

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
  const weight = weightsIn(words).find((each) => isMeant(each) || isWeighed(each));
  if (weight || onlyWithUnit) return weight;
  const ofPowder = partsOf(powder);
  const parts = partsOf(words);
  const isBare = parts.every((part) => /^\d/.test(part) || ofPowder.includes(part));
  /** "N110 18.4" and "charge 18.4" say what the number is. */
  const isNamed = (number: string) => {
    const before = parts[parts.indexOf(number.split(/[.,]/)[0]!) - 1] ?? '';
    return ofPowder.includes(before) || (!onlyInDigits && CHARGE.test(before));
  };
  return numbersIn(words)
    .filter((each) => !ofPowder.includes(each) && (isBare || /[.,]/.test(each) || isNamed(each)))
    .map((shown) => ({ shown, grains: decimal(shown) }))
    .find((each) => isMeant(each) || (isNamed(each.shown) && isWeighed(each)));
}

const CHARGE = /^(?:charges?|loads?|throws?|drops?|ladung|lading|laddning)$/;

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

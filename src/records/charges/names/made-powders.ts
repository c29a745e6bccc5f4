import { rememberedText } from '../../../shared/remembered';
import { isSlip } from './letter-slips';

// The powders that the world's makers sell, and how reloaders write them. All names stand here in small letters without gaps, and numbers
// without the zeros in front.

/**
 * A paragraph each. It begins with how a series' makers are known, whatever stands behind that, and what else people write before a powder's number or
 * word: what is short for its maker, the letters of the series. Of its powders, "4831|4831sc" are two names for one, or for two that hardly anybody
 * tells apart.
 */
const SERIES = `
vihtavuori: nammo lapua vihtavuori vithavuori vihta; vht vit vv v n
  105 110 120 130 133 135 140 150 160 165 170 310 320 330 340 350 530 540 550 555 560 565 568 570 32c|tinstar
  3n37 3n38 20n29 24n41
hodgdon: hodgdon hodgon; hodg hod h
  110 322 335 380 414 450 870 1000 4198 4227 4350 4831|4831sc 4895 50bmg varget retumbo benchmark blc2|ballc2
  cfe223 cfeblk cfepistol leverevolution|lvr superformance hybrid100v us869 trailboss titegroup longshot lilgun
  hp38 hs6 hs7
imr: hodgdon dupont imr;
  3031 4007ssc|4007 4064 4166 4198 4227 4320 4350 4451 4831 4895 4955 7828|7828ssc 7977 8133 8208xbr|8208 sr4759
reloder: alliant hercules reloder reloader; reload rel re rl r
  7 10x 11 12 15 155|ts155 16 17 19 22 23 25 26 33 50 arcomp 2400 powerpro2000mr|powerpro2000|2000mr
  powerpro4000mr|powerpro4000|4000mr powerprovarmint unique bullseye bluedot reddot greendot herco
reloadSwiss: reloadswiss; swiss rs
  12 14 20 24 30 34 36 40 50 52 60 62 70 76 80
norma: norma;
  200 201 202 203b|203 204 217 urp mrp mrp2
lovexS: lovex explosia; s
  11 15 20 30 40 53 60 62 65 70 71
lovexD: lovex explosia; d
  13 32|323 36|363 371|3701 372|3702 60 63 734|7304 735|7305 736|7306 100
somchem: somchem; s
  121 221 265 321 335 341 355 361 365 385 mp200 mp300 ms200
adi: adi mulwex; ar
  2205 2206 2206h 2207 2208 2209 2213|2213sc 2217 2218 2219 2225 bm2 bm8208
accurate: accurate; aa a
  1680 2015 2200 2230 2460 2495 2520 2700 3100 4064 4350 5744 8700 lt30 lt32 magpro
ramshot: ramshot;
  tac xterminator biggame wildboar lrt ramshothunter ramshotmagnum ramshotgrand
winchester: winchester; win ww w
  231 296 540 571 680 748 760 780|supreme780 785 staball|staball65 staballmatch staballhd
shootersWorld: shootersworld; sw
  4350 4831 longrifle matchrifle precisionrifle
rottweil: rottweil; r
  901 902 903 904 905 907
vectan: vectan nobelsport; sp
  2 3 7 8 9 10 11 12 13
vectanTubal: vectan nobelsport tubal; tu
  2000 3000 5000 7000 8000
`;

const listed = [...SERIES.matchAll(/^(\w+): (.*); ?(.*)\n((?: {2}.*\n)+)/gm)].map(
  ([, series = '', makers = '', before = '', powders = '']) => ({ series, makers, before, powders }),
);

/** What several makers fill into cans of their own: whoever knows that takes the names for one powder, and others don't. */
const IN_SEVERAL_CANS: readonly string[][] = [
  ['hodgdon 4831', 'adi 2213'],
  ['hodgdon 4895', 'adi 2206', 'adi 2206h'],
  ['hodgdon 4350', 'adi 2209'],
  ['hodgdon 4198', 'adi 2207'],
  ['hodgdon 4227', 'imr 4227', 'adi 2205'],
  ['hodgdon 322', 'adi 2219'],
  ['hodgdon 1000', 'adi 2217'],
  ['hodgdon 50bmg', 'adi 2218'],
  ['hodgdon varget', 'adi 2208'],
  ['hodgdon retumbo', 'adi 2225'],
  ['hodgdon benchmark', 'adi bm2'],
  ['imr 8208xbr', 'adi bm8208'],
  ['hodgdon 414', 'winchester 760'],
  ['hodgdon 110', 'winchester 296'],
  ['hodgdon hp38', 'winchester 231'],
  ['hodgdon hs6', 'winchester 540'],
  ['hodgdon hs7', 'winchester 571'],
  ['reloder 15', 'norma 203b'],
  ['reloder 19', 'norma 204'],
  ['reloder 22', 'norma mrp'],
  ['reloder 17', 'reloadSwiss 60'],
];

const patterns = listed.map(({ series, makers, before, powders }) => {
  const called = powders
    .trim()
    .split(/\s+/)
    .map((names) => names.split('|'));
  const start = `(?:${`${makers} ${before}`.trim().replaceAll(' ', '|')})`;
  return {
    series,
    whole: new RegExp(`^(${start}*)(${called.flat().join('|')})$`),
    powderOf: new Map(called.flatMap((names) => names.map((name) => [name, `${series} ${names[0]}`]))),
  };
});

const ENDS_AS_POWDER = new RegExp(
  `(?:${patterns.flatMap(({ powderOf }) => [...powderOf.keys()]).join('|')})$`,
);

/** Nobody calls a powder by so short a number alone. */
const SHORT_NUMBER = /^\d{1,2}$/;

/** Notes are full of other words, and no powder has so long a name. */
const LONGEST_NAME = 30;

const bareLetters = (name: string): string => name.toLowerCase().replace(/[^\p{L}\d]+/gu, '');

/** Each powder that is sold under this name: several makers give one number to different ones. */
const soldAs = rememberedText((name): readonly string[] => {
  const bare = name.length > LONGEST_NAME ? '' : bareLetters(name);
  if (!ENDS_AS_POWDER.test(bare)) return [];
  return patterns.flatMap(({ whole, powderOf }) => {
    const [, before, told = ''] = whole.exec(bare) ?? [];
    return (before || !SHORT_NUMBER.test(told) ? powderOf.get(told) : undefined) ?? [];
  });
});

/** By which makers tell products of one name apart. */
const OTHER_PRODUCT = /^(?:mag(?:num)?|pistol|short|long|cut|s{1,2}c|x[lr]|hd|super|heavy|light|fast|slow)$/i;

/** Whether a word beside a powder's name makes another powder of it. */
export const makesAnother = (word: string): boolean => OTHER_PRODUCT.test(word);

/**
 * “N133 nova kutija”: in whichever language, words behind a powder’s name tell of its tin. Another number may tell of another powder, and so does
 * “Magnum”.
 */
function nameBefore(name: string): string {
  const words = name.split(/[\s,;]+/);
  const ends = words.flatMap((_, at) => (soldAs(words.slice(0, at + 1).join(' ')).length > 0 ? at + 1 : []));
  const end = ends.at(-1) ?? 0;
  const isOfTin =
    !/^\d/.test(words[end] ?? '') &&
    words.slice(end).every((word) => soldAs(word).length === 0 && !makesAnother(bareLetters(word)));
  return isOfTin ? words.slice(0, end).join(' ') : '';
}

/** “MRP II” is an MRP 2, and no MRP, and “S060” an S 60. */
export const withPlainNumbers = (name: string): string =>
  name
    .replace(/(?<=[\s-])i{2,3}(?!\p{L})/giu, (number) => String(number.length))
    .replace(/(?<![\d.,])0+(?=\d)/g, '');

/** What is written of a tin, beside the powder's name. Any other word there may make another product of it: "Magnum", "Short Cut", "XL". */
export const OF_TIN = new RegExp(
  `^(?:${[
    'old|new|next|last|first|second|fresh|opened|from|of|the|my|can|tin|box|tub|jar|jug|pot|glass|bucket|keg|bottle|powder|number|kg|g|lbs?|oz',
    'alte?r?s?|neue?r?s?|nummer|dose|glas|eimer|flasche|pulver|von|vom|aus|oude?|nuwe|nieuwe?|blik|bus|kruit|gammal|ny|burk|krut',
    'vieille|vieux|nouvelle|nouveau|boîte|poudre|de|vieja|nueva|bote|pólvora|vecchia|nuova|barattolo|polvere',
  ].join('|')})$`,
);

/** “my old H4350”; but a "can 140" is no N 140. */
function nameBehind(name: string): string {
  const words = name.split(/\s+/);
  const begin = words.findIndex((word) => !OF_TIN.test(word.toLowerCase()));
  return /^\p{L}/u.test(words[begin] ?? '') ? words.slice(begin).join(' ') : name;
}

const MAKERS = [...new Set(listed.flatMap(({ makers }) => makers.split(' ')))];

/** Shorter ones are everyday words: "normal". */
const FEWEST_TO_MISSPELL = 6;

/** “Viht N135” and “Vitavuori N135”: a maker's name is cut short or misspelt in ever new ways. */
function withMaker(name: string): string {
  const [, called = '', rest = ''] = /^(\p{L}{4,})[\s.-]+(.*\d.*)$/u.exec(name.toLowerCase()) ?? [];
  const maker =
    called &&
    MAKERS.find(
      (each) => each.startsWith(called) || (called.length >= FEWEST_TO_MISSPELL && isSlip(called, each)),
    );
  return maker ? `${maker} ${rest}` : '';
}

/** The same of a name without its lot, whatever else its owner has written beside it. */
const madePowders = rememberedText((told): readonly string[] => {
  const name = nameBehind(withPlainNumbers(told));
  if (name.length > LONGEST_NAME) return soldAs(name);
  const written = [name, nameBefore(name), withMaker(name)];
  return written.map(soldAs).find((sold) => sold.length > 0) ?? [];
});

/** Whether makers' tins have this name. */
export const isSold = (name: string): boolean => madePowders(name).length > 0;

const haveCommon = (some: readonly string[], others: readonly string[]): boolean =>
  some.some((each) => others.includes(each));

/** Whether two names surely mean one of the powders that are sold, perhaps, or not; undefined where one of them is none of their names. */
export function madeKinship(one: string, other: string): 'same' | 'alike' | 'other' | undefined {
  const powders = madePowders(one);
  const others = powders.length > 0 ? madePowders(other) : [];
  if (others.length === 0) return undefined;
  if (haveCommon(powders, others)) return powders.length + others.length === 2 ? 'same' : 'alike';
  return areAmong(IN_SEVERAL_CANS, powders, others) ? 'alike' : 'other';
}

/** Whether each name is one that makers print on their tins, and not both on one. */
export const areSoldAsTwo = (one: string, other: string): boolean =>
  ['alike', 'other'].includes(madeKinship(one, other) ?? '');

const areAmong = (groups: readonly string[][], some: readonly string[], others: readonly string[]): boolean =>
  groups.some((group) => haveCommon(group, some) && haveCommon(group, others));

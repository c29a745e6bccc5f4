import { COUNTING_LANGUAGES, countingWords } from '../../../shared/number-words';
import { rememberedText } from '../../../shared/remembered';
import { LETTER } from '../../../shared/words';
import { BEFORE_UNIT, PERCENT, UNIT } from './weight-units';

// "Forty-two and a half", "un grain et demi", "sechs Zehntel": whoever writes a number in words means the same as with digits. So notes are read as
// if all of them were digits, and no other rule knows number words.

const VALUES = new Map(COUNTING_LANGUAGES.flatMap((language) => [...countingWords(language)]));

/** Longer words first: "fourteen" begins with another number. */
const anyOf = (words: readonly string[]): string =>
  `(?:${[...words].sort((one, other) => other.length - one.length).join('|')})`;
const within = (from: number, to: number): string[] =>
  [...VALUES].flatMap(([word, value]) => (value >= from && value <= to ? word : []));

const ONE = anyOf(within(1, 9));
const TEEN = anyOf(within(10, 19));
const TEN = anyOf(within(20, 90));

/** Other words in one of the languages: they are numbers only as parts of longer ones, and where something is weighed by them. */
const ALSO_OTHER_WORDS =
  'ein een en ett un une una um uma uno to fire due sei ses sex ti ni once elf otto nove sept neuf doze seize'.split(
    ' ',
  );
const isSure = (word: string) => !ALSO_OTHER_WORDS.includes(word);
const SURE = anyOf(within(1, 19).filter(isSure));
const SURE_ONE = anyOf(within(1, 9).filter(isSure));

const ARTICLE = "an?|ein(?:e[mnrs]?)?|een|ene?|ett?|une?|uma?|un[oa]|['’]n";
const THREE_QUARTERS =
  'three[\\s-]quarters?|drei[\\s-]?viertel|drie[\\s-]?kwart|tre[\\s-]?kvarts?|trois[\\s-]quarts|tres cuartos|três quartos|tre quarti';
/** What is written of a whole one, and how much that is. */
const PARTS: readonly [written: string, part: number][] = [
  [THREE_QUARTERS, 0.75],
  ['quarter|viertel|kwart|kvart|quart|cuarto|quarto', 0.25],
  ['half|halb(?:e[mnrs]?)?|hal[vw]e?|halvt|demie?|medi[oa]|mei[oa]|mezz[oa]', 0.5],
];
const PART = `(?:${PARTS.map(([written]) => written).join('|')})`;
const READ_PARTS = PARTS.map(([written, part]) => [new RegExp(`^(?:${written})$`, 'iu'), part] as const);
const partOf = (written: string): number => READ_PARTS.find(([words]) => words.test(written))![1];

const TENTHS =
  '(?:tenths?|zehnteln?|tiendes?|tion?del(?:ar|s)?|ti(?:ende)?del(?:er|s)?|dixièmes?|décim[oa]s?|decim[oi])';
const OF = `(?:(?:(?:of|de|di|von|van|av)\\s+|d[’'])(?:(?:1|${ARTICLE})\\s+)?)`;
const AND = '(?:and|und|en|och|og|et|y|e)';

const BEGIN = `(?<!${LETTER}|\\d[.,]?|(?:hundred|hundert|honderd|hundra|hundre|cent|ciento|cento)(?:[\\s-]+${AND})?[\\s-]+)`;
const END = `(?!${LETTER})`;
const AND_A_PART = `[\\s-]+${AND}[\\s-]+(?:(?:${ARTICLE})[\\s-]+)?`;
const WEIGHED = `(?=[\\s-]+${BEFORE_UNIT}(?:${UNIT}|${PERCENT}|${TENTHS}${END})|${AND_A_PART}${PART}${END})`;

/** "Forty-two", "fyrtiotvå", "cuarenta y dos", "soixante-douze"; and "zweiundvierzig", "twee en veertig". */
const TENS = [
  `(${TEN})(?:(?:[\\s-]+(?:et|y|e)[\\s-]+(${ONE})|(${ONE})|\\s(${SURE_ONE})|-(${ONE}|${TEEN}))(?=einhalb|${END})(?!-${LETTER}))?`,
  `(${ONE})(?:und|[eë]n|og|[\\s-]+en[\\s-]+)(${TEN})`,
].join('|');
/** Of "forty-two five" the last one is a tenth, and of "fifty-one five-shot groups" it isn't. */
const TENTH = `(?:[\\s-]+(${SURE_ONE})${END}(?=[\\s-]+(?:${UNIT}|(?:in|for|each|at)${END})|(?![\\s-]+${LETTER})))?`;

const countOf = (word = ''): number => VALUES.get(word.toLowerCase()) ?? 0;

/** How each way of writing a number reads with digits, one after the other. */
const READ: readonly [written: string, asDigits: (all: string, ...parts: string[]) => string][] = [
  [`${BEGIN}(?:anderthalb|eineinhalb|anderhalve?|halvanne[nt]|halvanden)${END}`, () => '1.5'],
  // "Half a grain", "drei viertel Grain"; but not that of "one and a half grains".
  [
    `(?<!(?<!${LETTER})${AND}\\s+(?:(?:${ARTICLE})\\s+)?)${BEGIN}(?:(?:${ARTICLE})\\s+)?(${PART})[\\s-]+${OF}?(?:(?:${ARTICLE})\\s+)?(?=${BEFORE_UNIT}(?:${UNIT}|${PERCENT}))`,
    (_, part) => `${partOf(part!)} `,
  ],
  [
    `${BEGIN}(?:${TENS}|(${SURE}))(?:(?=einhalb)|${END}${TENTH})`,
    (_, ...found) => {
      const [tenth, ...counted] = found.slice(0, -2).reverse();
      const sum = counted.reduce((all, word) => all + countOf(word), 0);
      return tenth ? `${sum}.${countOf(tenth)}` : `${sum}`;
    },
  ],
  [`${BEGIN}(${ONE}|${TEEN})${WEIGHED}`, (_, word) => `${countOf(word)}`],
  [`${BEGIN}(?:${ARTICLE})${WEIGHED}`, () => '1'],
  // What is added goes on to say so.
  [`${BEGIN}(?:another|otro|autre)${WEIGHED}`, (another) => `${another} 1`],
  [`${BEGIN}couple(?: of)?${WEIGHED}`, () => '2'],
  [`${BEGIN}few${WEIGHED}`, () => '3'],
  [
    `(?<![\\d.,])(\\d+)(?:einhalb|([\\s-]+${UNIT})?${AND_A_PART}(${PART}))${END}(?!\\s+(?:of|the|des|davon))`,
    (_, whole, unit = '', part = 'half') => `${Number(whole) + partOf(part)}${unit}`,
  ],
  // "Medio más", "subí medio"
  [`${BEGIN}medio(?=\\s+más${END})|(?<=${BEGIN}subí\\s+)medio${END}`, () => '0.5'],
  // "Grano y medio"
  [`${BEGIN}(${UNIT})\\s+[ey]\\s+(?:medi|mei|mezz)o${END}`, (_, unit) => `1.5 ${unit}`],
  // "41 y 3 cuartos", "41 and eight tenths"
  [
    `(?<![\\d.,/])(\\d{1,3})[\\s-]+${AND}[\\s-]+3[\\s-]+(?:quarters?|viertel|kwart|kvarts?|quarts|cuartos|quartos|quarti)${END}`,
    (_, whole) => `${whole}.75`,
  ],
  [
    `(?<![\\d.,/])(\\d{2})[\\s-]+(?:${AND}|con|com)[\\s-]+(\\d)[\\s-]+${TENTHS}${END}`,
    (_, whole, tenths) => `${whole}.${tenths}`,
  ],
  // "41 con 8" and "41 8" are said of a charge; "20 con 42" are so many rounds with that.
  [
    `(?<![\\d.,/:x×-])(\\d{2})\\s+con\\s+(\\d|25|50|75)(?![\\d.,/:x×-]*\\d)(?=\\s*${UNIT}|\\s+(?:en|para|a|las?|los)${END}|\\s*(?:[,;.)\\n]|$))`,
    (_, whole, part) => `${whole}.${part}`,
  ],
  [
    `(?<=(?:^|[,;(\\n]|(?:a|at|with|con|mit|met|med|avec|à)(?=\\s))\\s*)(\\d{2})\\s(\\d)(?=\\s*(?:${UNIT}|[,;)\\n]|$))`,
    (_, whole, tenth) => `${whole}.${tenth}`,
  ],
  ['(?<=\\d)\\s+(?:point|pt|punkt|punto?|komma|virgule|coma|v[ií]rgula|virgola)\\s+(?=\\d)', () => '.'],
  [
    `(?<![\\d.,/])(\\d{1,2})(?:(?<!\\d\\d)/10(?![\\d/])|[\\s-]+${TENTHS}${END})(\\s+${OF}(?=${UNIT}|m(?:il|m|oa)|inch))?`,
    (_, tenths, of) => `${Number(tenths) / 10}${of ? ' ' : ''}`,
  ],
];
const READERS = READ.map(([written, asDigits]) => [new RegExp(written, 'giu'), asDigits] as const);

export const withDigits = rememberedText((text) =>
  READERS.reduce((read, [written, asDigits]) => read.replace(written, asDigits), text),
);

/** More words than any number has, with what it is of. */
const MOST_WORDS = 9;

/** What was read with digits, as it stands in the text: its owner looks for their own words. */
export function asWritten(shown: string, text: string): string {
  if (text.includes(shown)) return shown;
  const words = [...text.matchAll(/[^\s,;()]+/g)];
  const phrases = words.flatMap(({ index }, from) =>
    words.slice(from, from + MOST_WORDS).map((last) => text.slice(index, last.index + last[0].length)),
  );
  return phrases.find((phrase) => withDigits(phrase).trim() === shown) ?? shown;
}

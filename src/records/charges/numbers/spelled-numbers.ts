import { rarePattern } from '../../../shared/rare-pattern';
import { remembered, rememberedText } from '../../../shared/remembered';
import { HALF } from '../../../shared/spelled-half';
import { LETTER } from '../../../shared/words';

// Numbers that people write in words, in English, German, Dutch, Afrikaans, Swedish, Norwegian, French, Spanish and Portuguese.

const FROM_TWO_TO_NINETEEN = [
  'two|zwei|twee|deux|d[oó]s|dois|två',
  'three|drei|drie|trois|tr[eéê]s|tre',
  'four|vier|quatre|[cq]uatro|fyra',
  'five|f(?:ü|ue)nf|vijf|vyf|cinq|cinco|fem',
  'six|sechs|zes|ses|s[eé]is|sex|seks',
  'seven|sieben|zeven|sewe|sept|si?ete|sju|syv',
  'eight|acht|agt|huit|ocho|oito|åtta|åtte',
  'nine|neun|negen|nege|neuf|nueve|nove|nio|ni',
  'ten|zehn|tien|dix|diez|dez|tio',
  'eleven|elf|onze|once(?= gran)|elva',
  'twelve|zwölf|twaalf|douze|do[cz]e|tolv',
  'thirteen|dreizehn|dertien|treize|tre[cz]e|tretton',
  'fourteen|vierzehn|veertien|quatorze|catorce|fjorton',
  'fifteen|fünfzehn|vijftien|vyftien|quinze|quince|femton',
  'sixteen|sechzehn|zestien|sestien|seize|dieciséis|dez[ae]sseis|sexton',
  'seventeen|siebzehn|zeventien|sewentien|dix-sept|diecisiete|dez[ae]ssete|sjutton',
  'eighteen|achtzehn|achttien|agtien|dix-huit|dieciocho|dezoito|arton',
  'nineteen|neunzehn|negentien|dix-neuf|diecinueve|dez[ae]nove|nitton',
];

/** "Two", "drie": as many scoops or throws as somebody may put into one case. */
const FEW = FROM_TWO_TO_NINETEEN.slice(0, 3).map(
  (words) => new RegExp(`(?<!${LETTER})(?:${words})(?!${LETTER})`, 'giu'),
);
export const withFewInFigures = (text: string): string =>
  FEW.reduce((told, words, i) => told.replace(words, String(i + 2)), text);

/** A scale shows them, and people tell them in words. */
export const TENTH = 'tenths?|zehntel|tiendes?|tiondel(?:ar|s)?|tidel(?:er|s)?|dixi[eè]mes?|d[eé]cim[ao]s?';

const SMALL = FROM_TWO_TO_NINETEEN.map(
  (words) =>
    new RegExp(`(?<!${LETTER})(?:${words})(?=\\s(?:(?:${LETTER}+\\s){0,3}gr|${TENTH}|quarters?))`, 'giu'),
);

/** "One and a half grains", "a grain and a half", "one and a quarter gr". Alone, "one" is mostly none. */
const ONE_AND_MORE = new RegExp(
  `(?<!${LETTER})(?:an?|one|eine?|een|ett?|une?|uno|um)(?=[\\s-]+(?:gr${LETTER}*\\s+)?(?:and|und|en|och|og|et|y|e)[\\s-]+(?:(?:an?|one|three|eine?|een|en|une?)[\\s-]+)?(?:hal[bfv]|demi|medi|meia|quarter))`,
  'giu',
);
/** "Anderthalb", "eineinhalb", "anderhalf" and "halvannen" are one and a half, "zweieinhalb" two. */
const withHalvesApart = (text: string): string =>
  text
    .replace(
      /(?<!\p{L})(?:anderthalb|ein(?:und)?einhalb|anderhal(?:f|ve)|halvann?[ed]en?)(?!\p{L})/giu,
      '1.5',
    )
    .replace(/(?<=\p{L})(?:und)?einhalb(?!\p{L})/giu, ' und ein halb');

const MEASURED_SO = new RegExp(`gr|${TENTH}|quarter`, 'i');
const ANY_HALF = /hal[bfv]|demi|medi|meia|quarter/i;
const ANY_SMALL = new RegExp(FROM_TWO_TO_NINETEEN.join('|'), 'iu');

/** "Twelve grains", "zwölf gr" and "drie gram" are as dangerous as their numbers. Without a unit, so few are no charge. */
export const withSmallNumbers = (text: string): string =>
  MEASURED_SO.test(text) && (ANY_SMALL.test(text) || ANY_HALF.test(text))
    ? SMALL.reduce(
        (told, words, i) => told.replace(words, String(i + 2)),
        withHalvesApart(text).replace(ONE_AND_MORE, '1'),
      )
    : text;

const TENS = [
  'twenty|zwanzig|twintig|vingt|veint[ei]|vinte|tjugo|tjue',
  'thirty|drei(?:ß|ss)ig|dertig|trente|tre?inta|trettio?',
  'fou?rty|vierzig|veertig|quarante|[cq]uarenta|fyrtio|førti',
  'fifty|f(?:ü|ue)nfzig|v[iy]j?ftig|cinquante|cin[cq]uenta|femtio?',
  'sixty|sechzig|[sz]estig|soixante(?![\\s-]dix)|sess?enta|sextio|seksti',
  'seventy|siebzig|zeventig|sewentig|soixante[\\s-]dix|septante|setenta|sjuttio|sytti',
  'eighty|achtzig|tachtig|tagtig|quatre[\\s-]vingts?(?![\\s-]dix)|huitante|ochenta|oitenta|åttio|åtti',
  'ninety|neunzig|negentig|quatre[\\s-]vingt[\\s-]dix|nonante|noventa|nittio|nitti',
];

/** Nobody can tell how much "forty-something grains" is: it counts as the most that it may mean. */
const ONES_APART = [
  'one|uno|um',
  ...FROM_TWO_TO_NINETEEN.slice(0, 7),
  `${FROM_TWO_TO_NINETEEN[7]}|something|odd`,
];

/** Some mean a number only in one word with the tens: "førtito" is none of "forty to fifty". */
const JOINED = ['|ein|een|ett|en|un', '|to', '', '|fire'];
const ONES = ONES_APART.map((words, i) => words + (JOINED[i] ?? ''));

const anyOf = (rows: readonly string[]) => `(${rows.join('|')})`;
const wholeWords = remembered((rows: readonly string[]) =>
  rows.map((words) => new RegExp(`^(?:${words})$`, 'iu')),
);
const placeIn = (rows: readonly string[], word = '') =>
  wholeWords(rows).findIndex((words) => words.test(word)) + 1;

const HUNDRED = `(?:hund(?:red|ert|ra|re)|honderd|cent|ciento)(?:\\s+(?:and|en|og))?[\\s-]+`;
const ONES_FIRST = `${anyOf(ONES)}[\\s-]*(?:und|[eë]n|og)[\\s-]*${anyOf(TENS)}`;
const ONES_BEHIND = `${anyOf(ONES)}|(?:[\\s-]+|\\s+[ye]\\s+)${anyOf(ONES_APART)}|[\\s-](?:et|y)[\\s-](un)`;
const TENS_FIRST = `${anyOf(TENS)}(?:(?:${ONES_BEHIND})(?!${LETTER}))?`;
const POINT = `[\\s-]+(?:point|punk?t|[ck]omm?a)[\\s-]+${anyOf([...ONES, '\\d+'])}`;

const SPELLED = rarePattern(
  new RegExp(TENS.join('|'), 'iu'),
  `(?<!${LETTER}|${HUNDRED})(?:${ONES_FIRST}|${TENS_FIRST})(?:${POINT}(?!${LETTER})|(${HALF}))?(?=ish|(?!${LETTER}))`,
);

function figuresOf([, before, tensBehind, tens, joined, apart, un, point, half]: readonly (
  | string
  | undefined
)[]): string {
  const ones = placeIn(ONES, before ?? joined ?? apart ?? un);
  const whole = 10 * (placeIn(TENS, tensBehind ?? tens) + 1) + ones;
  if (half) return `${whole}.5`;
  return point ? `${whole}.${placeIn(ONES, point) || point}` : String(whole);
}

/** "Forty two" as "42", from twenty to ninety-nine: what holds for a number holds for it in words. */
export const inFigures = rememberedText((text): string =>
  SPELLED.replacedIn(text, (...found) => figuresOf(found)),
);

const spelledIn = rememberedText((text) => SPELLED.allIn(text));

/** What was found in figures, as its owner wrote it in this text. */
export const asWritten = (found: string, text: string): string =>
  spelledIn(text).reduce(
    (told, spelled) =>
      told.replace(new RegExp(`(?<![\\d.,])${figuresOf(spelled)}(?![.,]?\\d)`), () => spelled[0]),
    found,
  );

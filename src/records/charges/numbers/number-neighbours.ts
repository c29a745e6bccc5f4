import { LETTER } from '../../../shared/words';
import { CASES, NEXT_LETTERS } from '../notes/bench-words';
import { MEASURED_THERE, ROUND_LENGTHS, SET_THERE } from './charge-names';
import { UNIT } from './weights-in-words';

// What stands beside a number may say that it is of something else than powder. People count, number and address in whole numbers: beside
// a decimal, only a measure says so. A word that isn't listed here says nothing, and the number is asked about.

/** "43.5", and not the "43,000" of a long list. */
export const isDecimal = (number: string): boolean => /[.,]\d\d?$/.test(number);

/** Without "May": "43 may be too much". */
export const MONTHS = [
  'jan(?:uar(?:y|ie?)?)?|feb(?:ruar(?:y|ie?)?)?|mar(?:ch|zo|s)|märz|maart|apr(?:il)?|abril|june?|juni[oe]?|jul[iy][oe]?',
  'aug(?:ust(?:us)?)?|agosto|sept?(?:t?i?emb(?:er|re))?|o[kc]t(?:ober|ubre)?|nov(?:i?emb(?:er|re))?|de[zc](?:i?emb(?:er|re))?|desember',
].join('|');

/** Of which several may share a charge. */
export const ROUNDS = [
  'rounds?|rnds?|rds?|shots?|pieces?|pcs|cartridges?|cases?|bullets?|schuss|schüsse|patronen|hülsen|stück|stk|geschosse?',
  'skote?|patrone|doppies?|hul[sz]en|stuks?|skott|skudd|patroner|hylsor|hylser',
  'coups?|cartouches?|douilles?|balles?|tirs?|tiros?|cartuchos?|vainas?|balas?|disparos?',
].join('|');

/**
 * Of what people have so many: "43 rounds", "43 of 50". No word that may as well go on with what a charge does: "43 groups best", "43 hits
 * hard". Nobody has 43.5 of them: "43.5 rounds" were loaded with so much, and "42.4 min 2750" tells a velocity.
 */
const COUNTED = [
  ROUNDS,
  'firings?|times|clicks?|days?|weeks?|months?|years?|tage?|jahre?|dae|dagen|keer|gånger|ganger|jours?|fois|días?|veces',
  'pts|punkte?|poäng|poeng|punte|puntos|people|shooters|entries|animals|tiere|leute|teilnehmer|ringe',
  'hours?|h|min(?:ute)?s?|minuten',
  '(?:left|übrig|kvar|igjen)(?=\\s*(?:$|[.,;)\\n]))',
  `(?:(?:${LETTER}+\\s+)?out\\s+of|of|von|van|sur|de)\\s+\\d\\d?(?!\\d)|${MONTHS}`,
].join('|');

/** What else is measured: "45 m", "26 degrees", "43.5 %", "45 in-lb", "47 Kr". */
const UNITS = [
  'lbs?|kg|[ck]m|mm|thou|inch(?:es)?|ms|sec(?:ond)?s?|degrees?|deg|yards?|yds?|met(?:er|re)s?|kph|mph|[hk]pa|mbar|k?psi|moa',
  'mrad|mils?|grad|sekund(?:en|er)|gra[ad]e?n?|grader|degrés?|grados?|percent|prozent',
  'n[\\s·-]?c?m|(?:in|ft)[\\s·-]?lbf?s?|eur(?:os?)?|rand|dollars?|kr|sek|nok|dkk|isk|chf|usd|gbp|zar',
].join('|');

const COUNT = new RegExp(`^[\\s-]*(?:${COUNTED})(?!${LETTER})`, 'iu');
const MEASURE = new RegExp(`^[\\s-]*(?:[%"″°]|[€$£](?!\\s*\\d)|(?:${UNITS})(?!${LETTER}|\\d))`, 'iu');
/** "2.8 in" ends there; "43.5 in winter" and "put 44 in" are charges. */
const INCHES = /^[\s-]*in(?=\s*(?:$|[.,;)\n](?!\d)))/iu;
const SHORT_MEASURE = /^[\s-]*[cfms](?!\p{L}|\d)/iu;
/** "42.4 M" and "42.4 s 341" are no metres and seconds. */
const SHORT_MEASURE_OF_DECIMAL = /^[\s-]*[CFms](?!\p{L}|[\s.-]*\d{3})/u;

/** "57.42 CBTO" and "57.42 to the ogive". In "43.5 CBTO 57.42", the name belongs to the next number. */
const LENGTH_BEHIND = new RegExp(
  `^\\s+(?:(?:to|at|with|the|a|zur?|bis|mit|à|au|avec)\\s+){0,2}(?:${ROUND_LENGTHS})(?!${LETTER}|[\\s:=]*\\d)`,
  'iu',
);

const isMeasured = (number: string, after: string): boolean =>
  MEASURE.test(after) ||
  LENGTH_BEHIND.test(after) ||
  (isDecimal(number)
    ? SHORT_MEASURE_OF_DECIMAL.test(after) || INCHES.test(after)
    : SHORT_MEASURE.test(after));

/** "42-46 C" has one unit for two numbers; "43-20 C" is a charge on a day of 20 °C. */
function afterRange(number: string, after: string): string {
  const [range = '', upTo] = after.match(/^(?:[-–]|\s+(?:to|bis|till?|tot|a|à)\s+)(\d\d)(?!\d)/i) ?? [];
  return Number(upTo) > Number(number) ? after.slice(range.length) : after;
}

/**
 * What people number: "lot 43", "box of 43", "CCI 43", "Dec 26", "relay 43", "Startnr 47". In Spanish, "los 43" are those with so much.
 * "Lot 43.5" has no such number.
 */
const NUMBERED = [
  `lot(?:e|to)?s?|batch|partij?|serial|nos?|${LETTER}*(?:nr|numm?er|number)|pages?|p|seite|bladsy|session|relay|lane|bahn|squad|score`,
  `cci|fed(?:eral)?|rem(?:ington)?|wind|(?<!\\d\\s*)(?:${SET_THERE})|week|kw|${LETTER}*woche|uke|vecka|${MONTHS}`,
].join('|');

const PAGE = 'pp?|pgs?|p[aá]g(?:e|ina)?s?|ss?|seiten?|sid(?:an?|or|en?|er)?|bl(?:z|s|adsye?)?';
const PAGES = new RegExp(
  `(?<!${LETTER})(?:${PAGE})[.:]?\\s*\\d{1,4}(?:\\s*[-–]\\s*\\d{1,4})?(?![.,]?\\d|[\\s.-]*${UNIT})`,
  'giu',
);

/** A source tells its page: "Handbook 2024, s. 44". In notes, "side 44" may be a charge. */
export const withoutPages = (source: string): string => source.replace(PAGES, ' ');

/** What is done to cases until they are so long. */
const TRIMMED = `${LETTER}*(?:trim|kürz|recort)${LETTER}*`;
const UP_TO = 'to|auf|op|tot|på|a|à|til|till';
/** "Auf 44,4 gekürzt", and not the "43.5 trimmed cases" that were loaded with so much. */
const TO_LENGTH = new RegExp(`(?<!${LETTER})(?:${UP_TO})\\s+$`, 'iu');
const TRIMMED_BEHIND = new RegExp(`^\\s+${TRIMMED}(?!${LETTER}|\\s+${CASES})`, 'iu');

/** What else is measured or paid: "trimmed to 43.2", "trim cases to 63.5", "R 43.50". */
const MEASURED = `(?:${TRIMMED}|${LETTER}*tension${LETTER}*)(?:\\s+(?:the\\s+)?${CASES})?|jump|bump|scope\\s+(?:set\\s+)?(?:to|at)|torque|drehmoment|r|usd|${MEASURED_THERE}`;

const behind = (words: string) => `(?<!${LETTER})(?:${words})`;
const NUMBER_OF = new RegExp(`(?:#|${behind(NUMBERED)}(?:\\s+(?:of|de|von|van))?)[\\s.:=]*$`, 'iu');
const MEASURE_OF = new RegExp(
  `(?:[€$£]|${behind(MEASURED)}(?:\\s+(?:${UP_TO}|at|is|was|of|bei|war|na|de|von|van))?)[\\s.:=]*$`,
  'iu',
);

/** "Gruppe 48,5 på 200" is a group's size. "Best group 43,5" may be the charge. */
const GROUP = /(?<!\p{L})(?:group|grupp[eo]?n?|groep|grupo|groupe)[\s:=]*$/iu;
const AT_DISTANCE = /^\s*(?:mm\s*)?(?:@|at|auf|op|på|a|à)\s*\d{3}/iu;

const isCounted = (before: string, after: string): boolean => COUNT.test(after) || NUMBER_OF.test(before);

/** "43 H 4350" has no hours: a capital with so long a number is a powder's name. */
export const POWDER_BEHIND = /^[\s-]*\p{Lu}[\s.-]?\d{3,4}(?!\d)/u;

/** Whether what stands beside a number says that it is of something else than powder. */
export function isNumberOfOther(number: string, before: string, after: string): boolean {
  const next = before.slice(-NEXT_LETTERS);
  if (POWDER_BEHIND.test(after)) return false;
  return (
    isMeasured(number, afterRange(number, after)) ||
    MEASURE_OF.test(next) ||
    (TO_LENGTH.test(next) && TRIMMED_BEHIND.test(after)) ||
    (!isDecimal(number) && isCounted(next, after)) ||
    /(?<!\p{L}\s)(?:ES|SD|AVG)[\s:=]*$/u.test(next) ||
    (GROUP.test(next) && AT_DISTANCE.test(after))
  );
}

import { LETTER } from '../../shared/words';
import { NEXT_LETTERS, POWDER_NAMES, word } from './bench-words';
import { OTHER_WEIGHED } from './weights-in-words';

// What stands beside a number says whether it is a powder charge: the name of a tool's setting, the head of a column, the word before it.

const named = (...words: string[]) => new RegExp(word(...words), 'iu');

const CHARGE = `charges?|cargas?|${LETTER}*(?:ladung|lading|laddning)${LETTER}*`;

/** What else is measured or set at a bench. */
const OTHER_NUMBER = [
  `${LETTER}*trickler|dial|speed|position|turns?|clicks?|coal|cbto|length`,
  `(?:seat|setz|temp|densit|hum[eí]d|humid|vo[cg]ht|fukt)${LETTER}*`,
  `${LETTER}*(?:depth|tiefe|diepte|djup|profond|profund|dichte|feucht)${LETTER}*`,
].join('|');

/**
 * What a number is of. Of several, the first says it: the speed of a powder trickler is no charge. Lots, calibres and velocities stand
 * beside charges as well, and say nothing.
 */
const NAMES = [
  [
    'otherWeight',
    named(
      'scale checks?',
      '(?:check|test|calibration|prüf|kalibrier|ijk|kontroll)[\\s-]*(?:weight|gewicht|vikt)s?',
    ),
  ],
  ['otherNumber', named(OTHER_NUMBER)],
  ['charge', named(CHARGE, POWDER_NAMES, 'loads?|throws?|drops?|wurf')],
  ['otherWeight', named(OTHER_WEIGHED)],
] as const;

export const numberNamed = (name: string): (typeof NAMES)[number][0] | undefined =>
  NAMES.find(([, words]) => words.test(name))?.[0];

/** "Charge weight", "Powder charge" and "Ladung" name nothing else. */
export const isChargeName = (name: string): boolean => CHARGE_ALONE.test(name);

const CHARGE_ALONE = new RegExp(`^(?:(?:${POWDER_NAMES}) )?(?:${CHARGE})(?: weight)?$`, 'iu');

/** Without "May": "43 may be too much". */
const MONTHS = [
  'jan(?:uar(?:y|ie?)?)?|feb(?:ruar(?:y|ie?)?)?|mar(?:ch|zo|s)|märz|maart|apr(?:il)?|abril|june?|juni[oe]?|jul[iy][oe]?',
  'aug(?:ust(?:us)?)?|agosto|sept?(?:t?i?emb(?:er|re))?|o[kc]t(?:ober|ubre)?|nov(?:i?emb(?:er|re))?|de[zc](?:i?emb(?:er|re))?|desember',
].join('|');

/**
 * Of what people have so many: "43 rounds", "43 of 50". No word that may as well go on with what a charge does: "43 groups best", "43 hits
 * hard". Nobody has 43.5 of them: "43.5 rounds" were loaded with so much.
 */
const COUNTED = [
  'rounds?|rnds?|rds?|shots?|pieces?|pcs|cartridges?|cases?|bullets?|firings?|times|clicks?|days?|weeks?|years?',
  'schuss|schüsse|patronen|hülsen|stück|stk|tage?|jahre?|geschosse?',
  'skote?|patrone|doppies?|hul[sz]en|stuks?|dae|dagen|keer|skott|skudd|patroner|hylsor|hylser|gånger|ganger',
  'coups?|cartouches?|douilles?|balles?|jours?|fois|tirs?|tiros?|cartuchos?|vainas?|balas?|disparos?|días?|veces',
  `(?:of|von|van|sur|de)\\s+\\d\\d?(?!\\d)|${MONTHS}`,
].join('|');

/** What else is measured: "45 m", "26 degrees", "43.5 %". */
const UNITS = [
  'lbs?|kg|inch(?:es)?|hours?|h|min(?:ute)?s?|sec(?:ond)?s?|s|degrees?|deg|[cf]|yards?|yds?|k?m|met(?:er|re)s?|kph|mph|[hk]pa|mbar|moa',
  'mrad|mils?|grad|minuten|sekunden|gra[ad]e?n?|minute|grader|degrés?|grados?|eur(?:os?)?|rand|dollars?|percent|prozent',
].join('|');

const COUNT = new RegExp(`^[\\s-]*(?:${COUNTED})(?!${LETTER})`, 'iu');
const MEASURE = new RegExp(`^[\\s-]*(?:[%€$£"″°]|(?:${UNITS})(?!${LETTER}|\\d))`, 'iu');

/** What people number: "lot 43", "box of 43", "CCI 43", "Dec 26". In Spanish, "los 43" are those with so much. "Lot 43.5" has no such number. */
const NUMBERED = [
  'lot(?:e|to)?s?|batch|partij?|serial|nos?|nr|number|pages?|p|seite|bladsy|session|box|caja|kiste|doos|caisse|eske|boks|ask|dag|bag|tin|jar|tray',
  `cci|fed(?:eral)?|rem(?:ington)?|${MONTHS}`,
].join('|');

const CASES = '(?:the\\s+)?(?:cases|brass|hülsen|hul[sz]en|doppies|hyls[eo]r|douilles|vainas)';

/** What else is measured, set or paid: "trimmed to 43.2", "trim cases to 63.5", "R 43.50". */
const MEASURED = `(?:trim|${LETTER}*(?:trimm|kürz|recort|tension)${LETTER}*)(?:\\s+${CASES})?|jump|bump|wind|r|usd|${OTHER_NUMBER}`;

const behind = (words: string) => `(?<!${LETTER})(?:${words})`;
const NUMBER_OF = new RegExp(`(?:#|${behind(NUMBERED)}(?:\\s+(?:of|de|von|van))?)[\\s.:=]*$`, 'iu');
const MEASURE_OF = new RegExp(
  `(?:[€$£]|${behind(MEASURED)}(?:\\s+(?:to|at|is|was|of|auf|bei|war|op|na|a|à|de|von|van|til|till))?)[\\s.:=]*$`,
  'iu',
);

/** "Gruppe 48,5 på 200" is a group's size. "Best group 43,5" may be the charge. */
const GROUP = /(?<!\p{L})(?:group|grupp[eo]?n?|groep|grupo|groupe)[\s:=]*$/iu;
const AT_DISTANCE = /^\s*(?:mm\s*)?(?:@|at|auf|op|på|a|à)\s*\d{3}/iu;

/** "43.5", and not the "43,000" of a long list. */
export const isDecimal = (number: string): boolean => /[.,]\d\d?$/.test(number);

/** Whether what stands beside a number says that it is of something else than powder. */
export function isNumberOfOther(number: string, before: string, after: string): boolean {
  const next = before.slice(-NEXT_LETTERS);
  return (
    MEASURE.test(after) ||
    MEASURE_OF.test(next) ||
    (!isDecimal(number) && (COUNT.test(after) || NUMBER_OF.test(next))) ||
    /(?<!\p{L}\s)(?:ES|SD|AVG)[\s:=]*$/u.test(next) ||
    (GROUP.test(next) && AT_DISTANCE.test(after))
  );
}

import { LETTER } from '../../shared/words';
import { OTHER_WEIGHED } from './weights-in-words';

// What stands beside a number says whether it is a powder charge: the name of a tool's setting, the head of a column, the word before it.

const named = (...words: string[]) => new RegExp(`(?<!${LETTER})(?:${words.join('|')})(?!${LETTER})`, 'iu');

/** In English, German, Dutch, Afrikaans, Swedish, Norwegian, French and Spanish. */
const CHARGE = `charges?|cargas?|${LETTER}*(?:ladung|lading|laddning)${LETTER}*`;
const POWDER = `powder|poudre|p[oó]lvora|(?:pulver|kruit|krut)${LETTER}*`;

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
  ['charge', named(CHARGE, POWDER, 'loads?|throws?|drops?|wurf')],
  ['otherWeight', named(OTHER_WEIGHED)],
] as const;

export const numberNamed = (name: string): (typeof NAMES)[number][0] | undefined =>
  NAMES.find(([, words]) => words.test(name))?.[0];

/** "Charge weight", "Powder charge" and "Ladung" name nothing else. */
export const isChargeName = (name: string): boolean => CHARGE_ALONE.test(name);

const CHARGE_ALONE = new RegExp(`^(?:(?:${POWDER}) )?(?:${CHARGE})(?: weight)?$`, 'iu');

/** Without "May": "43 may be too much". */
const MONTHS = [
  'jan(?:uar(?:y|ie?)?)?|feb(?:ruar(?:y|ie?)?)?|mar(?:ch|zo|s)|märz|maart|apr(?:il)?|abril|june?|juni[oe]?|jul[iy][oe]?',
  'aug(?:ust(?:us)?)?|agosto|sept?(?:t?i?emb(?:er|re))?|o[kc]t(?:ober|ubre)?|nov(?:i?emb(?:er|re))?|de[zc](?:i?emb(?:er|re))?|desember',
].join('|');

/**
 * Of what people have so many, or go so far: "43 rounds", "45 m", "26 degrees", "43 of 50". No word that may as well go on with what a
 * charge does: "43 groups best", "43 hits hard".
 */
const COUNTED = [
  'rounds?|rnds?|rds?|shots?|pieces?|pcs|cartridges?|cases?|bullets?|firings?|times|clicks?|lbs?|kg|inch(?:es)?|days?|weeks?|years?',
  'hours?|h|min(?:ute)?s?|sec(?:ond)?s?|s|degrees?|deg|[cf]|yards?|yds?|k?m|met(?:er|re)s?|kph|mph|[hk]pa|mbar|moa|mrad|mils?',
  'schuss|schüsse|patronen|hülsen|stück|stk|grad|tage?|minuten|sekunden|jahre?|geschosse?',
  'skote?|patrone|doppies?|hul[sz]en|stuks?|gra[ad]e?n?|dae|dagen|minute|keer|skott|skudd|patroner|hylsor|hylser|gånger|ganger|grader',
  'coups?|cartouches?|douilles?|balles?|jours?|fois|degrés?|tirs?|tiros?|cartuchos?|vainas?|balas?|disparos?|días?|veces|grados?',
  `eur(?:os?)?|rand|dollars?|percent|prozent|(?:of|von|van|sur|de)\\s+\\d\\d?(?!\\d)|${MONTHS}`,
].join('|');

const COUNT = new RegExp(`^[\\s-]*(?:[%€$£"″°]|(?:${COUNTED})(?!${LETTER}))`, 'iu');

/** What people number: "lot 43", "box of 43", "CCI 43", "Dec 26". In Spanish, "los 43" are those with so much. */
const NUMBERED = [
  'lot(?:e|to)?s?|batch|partij?|serial|nos?|nr|number|pages?|p|seite|bladsy|session|box|caja|kiste|doos|caisse|eske|boks|ask|dag|bag|tin|jar|tray',
  `cci|fed(?:eral)?|rem(?:ington)?|r|usd|${MONTHS}`,
].join('|');

const CASES = '(?:the\\s+)?(?:cases|brass|hülsen|hul[sz]en|doppies|hyls[eo]r|douilles|vainas)';

/** What else is measured, or set: "trimmed to 43.2", "trim cases to 63.5". */
const MEASURED = `(?:trim|${LETTER}*(?:trimm|kürz|recort|tension)${LETTER}*)(?:\\s+${CASES})?|jump|bump|wind|${OTHER_NUMBER}`;

const NUMBER_OF = new RegExp(
  `(?:[#€$£]|(?<!${LETTER})(?:(?:${NUMBERED})(?:\\s+(?:of|de|von|van))?|(?:${MEASURED})(?:\\s+(?:to|at|is|was|of|auf|bei|war|op|na|a|à|de|von|van|til|till))?))[\\s.:=]*$`,
  'iu',
);

/** "Gruppe 48,5 på 200" is a group's size. "Best group 43,5" may be the charge. */
const GROUP = /(?<!\p{L})(?:group|grupp[eo]?n?|groep|grupo|groupe)[\s:=]*$/iu;
const AT_DISTANCE = /^\s*(?:mm\s*)?(?:@|at|auf|op|på|a|à)\s*\d{3}/iu;

/** Long notes hold many numbers, and only the words next to each tell of it. */
const NEXT_LETTERS = 40;

/** Whether what stands beside a number says that it is of something else than powder. */
export function isNumberOfOther(before: string, after: string): boolean {
  const next = before.slice(-NEXT_LETTERS);
  return (
    COUNT.test(after) ||
    NUMBER_OF.test(next) ||
    /(?<!\p{L}\s)(?:ES|SD|AVG)[\s:=]*$/u.test(next) ||
    (GROUP.test(next) && AT_DISTANCE.test(after))
  );
}

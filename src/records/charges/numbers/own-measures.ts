import { LETTER } from '../../../shared/words';
import { DIGITS, UNIT } from './weights-in-words';

// Most numbers in the notes on a rifle or tool are its own: lengths, torques, serial numbers. Beside a load, the same words say less.

/** What is measured in fractions, too: "lands 57.62", "height over bore 58.5", "torqued to 60". */
const MEASURED = [
  `lands?|jam(?:med)?|touch(?:es|ing)?|head[\\s-]?space|free[\\s-]?bore|${LETTER}*(?:felder|züge)n?`,
  `${LETTER}*(?:height|h(?:ö|oe)he|hoogte|höjd|høyde|hauteur|altura)`,
  `torqued|tightened|angezogen|cheek|comb|lop|pull|angle|cant|parallax|elevation`,
  `${LETTER}*mi[ck]rom[eè]t${LETTER}*|stem`,
].join('|');

/** What holds the charge in a powder measure has lines or a number of its own, and may be called after the charge: "drum 58", "insert 58.5". */
const CHAMBER = 'drum|trommel|insert|einsatz|bushing';

/** In whole numbers: "Round count: 58", "S/N 58", "cleaned at 58". "Rounds 58.5" tells a charge. */
const COUNTED = [
  CHAMBER,
  'rounds?|shots?|count|schuss(?:zahl)?|skote?|skott|skudd|coups|tiros|disparos',
  's/?n|serial|scope|objective|tube|zielfernrohr|kikkert|kikarsikte',
  'clean(?:ed|ing)?|every|gereinigt|alle|paid|brake|rings?|base',
].join('|');

const BETWEEN =
  '(?:\\s+(?:to|at|is|was|of|over|bore|count|number|no|piece|rest|setting|after|auf|bei|von|op|på|ved|à|a|de))*[\\s.:=]*';
/** What has a weight's unit is no length, whatever stands before it. */
const NO_WEIGHT = `(?![.,]?\\d|[\\s-]*${UNIT})`;
const WHOLE = `\\d+${NO_WEIGHT}`;

const OWN = new RegExp(
  [
    `(?<!${LETTER})(?:${MEASURED})${BETWEEN}${DIGITS}${NO_WEIGHT}`,
    `(?<!${LETTER})(?:${COUNTED})${BETWEEN}${WHOLE}`,
    // No barrel is longer, in inches: "barrel: 26", "26.5 in". "New barrel: 58.5" tells a charge.
    `(?<!${LETTER})(?:barrel|lauf|loop|løp|pipa|canon|cañón)${BETWEEN}[12]\\d(?:[.,]\\d+)?${NO_WEIGHT}`,
    `(?<![\\d.,])[123]\\d(?:[.,]\\d+)?\\s*in(?=\\s*(?:$|[.,;)\\n]|barrel|long))`,
    // "May" is a month only where nothing can go on behind it.
    `(?<![\\d.,])[0-3]?\\d\\s+may(?=\\s*(?:$|[.,;)\\n\\d]))`,
    `${WHOLE}\\s+(?:rear|front|(?:up|down)\\s+from)(?!${LETTER})`,
    `\\d+\\s000(?!\\d)`,
  ].join('|'),
  'giu',
);

/** Notes without what they tell of the rifle or tool itself. */
export const withoutOwnMeasures = (notes: string): string => notes.replace(OWN, ' · ');

const [NAMES_MEASURE, NAMES_CHAMBER] = [MEASURED, CHAMBER].map(
  (names) => new RegExp(`(?<!${LETTER})(?:${names})(?!${LETTER})`, 'iu'),
) as [RegExp, RegExp];

/** Whether a setting's title says that its number is one of the tool's own scale. */
export const isOwnMeasure = (title: string, value: string): boolean =>
  NAMES_MEASURE.test(title) || (NAMES_CHAMBER.test(title) && !/\d[.,]\d/.test(value));

import { LETTER } from '../shared/words';
import { OTHER_WEIGHED } from './weights-in-words';

// What stands beside a number says whether it is a powder charge: the name of a tool's setting, the head of a column, the word before it.

const named = (...words: string[]) => new RegExp(`(?<!${LETTER})(?:${words.join('|')})(?!${LETTER})`, 'iu');

/** In English, German, Dutch, Afrikaans, Swedish, French and Spanish. */
const CHARGE = `charges?|cargas?|${LETTER}*(?:ladung|lading|laddning)${LETTER}*`;
const POWDER = `powder|poudre|p[oó]lvora|(?:pulver|kruit|krut)${LETTER}*`;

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
  [
    'otherNumber',
    named(
      `${LETTER}*trickler|dial|speed|position|turns?|clicks?|coal|cbto|length`,
      `(?:seat|setz|temp|densit|hum[eí]d|humid|vo[cg]ht|fukt)${LETTER}*`,
      `${LETTER}*(?:depth|tiefe|diepte|djup|profond|profund|dichte)${LETTER}*`,
    ),
  ],
  ['charge', named(CHARGE, POWDER, 'loads?|throws?|drops?|wurf')],
  ['otherWeight', named(OTHER_WEIGHED)],
] as const;

export const numberNamed = (name: string): (typeof NAMES)[number][0] | undefined =>
  NAMES.find(([, words]) => words.test(name))?.[0];

/** "Charge weight", "Powder charge" and "Ladung" name nothing else. */
export const isChargeName = (name: string): boolean => CHARGE_ALONE.test(name);

const CHARGE_ALONE = new RegExp(`^(?:(?:${POWDER}) )?(?:${CHARGE})(?: weight)?$`, 'iu');

import { LETTER } from '../../../shared/words';
import { POWDER_NAMES, word } from '../notes/bench-words';
import { CHECK_WEIGHTS, OTHER_WEIGHED, UNIT } from './weights-in-words';

// A name says whether its number is a powder charge: that of a tool's setting, the head of a column, the word before it.

const named = (...words: string[]) => new RegExp(word(...words), 'iu');

const CHARGE = `charges?|cargas?|${LETTER}*lad{1,2}n?[iu]ng${LETTER}*|ldg`;

/** How long a round is, and how far its bullet is from the rifling. */
export const ROUND_LENGTHS = `c?oal|lht|c?bto|${LETTER}*(?:ogi[vw]|comparat|komparat)${LETTER}*`;

/** What else is measured at a bench. */
export const MEASURED_THERE = [
  ROUND_LENGTHS,
  `${LETTER}*(?:länge|lengte|lengde|längd)|longueur|longitud|lands|jam(?:med)?|magazine?(?:\\s+max(?:imum)?)?|${LETTER}*felder|rayures`,
  `length|(?:seat|setz|temp|densit|hum[eí]d|humid|vo[cg]ht|fukt)${LETTER}*`,
  `${LETTER}*(?:depth|tiefe|diepte|djup|profond|profund|dichte|feucht)${LETTER}*`,
].join('|');

/** What is set there, in whole numbers. */
export const SET_THERE = 'speed|position|turns?|clicks?';

/**
 * What a number is of. Of several, the first says it: the speed of a powder trickler is no charge. Lots, calibres and velocities stand
 * beside charges as well, and say nothing.
 */
const NAMES = [
  ['otherWeight', named('scale checks?', CHECK_WEIGHTS)],
  ['otherNumber', named(`${LETTER}*trickler|dial`, SET_THERE, MEASURED_THERE)],
  ['charge', named(CHARGE, POWDER_NAMES, 'loads?|throws?|drops?|wurf')],
  ['otherWeight', named(OTHER_WEIGHED)],
] as const;

export const numberNamed = (name: string): (typeof NAMES)[number][0] | undefined =>
  NAMES.find(([, words]) => words.test(name))?.[0];

/** "Charge weight", "Powder charge" and "Ladung" name nothing else. */
export const isChargeName = (name: string): boolean => CHARGE_ALONE.test(name);

const CHARGE_ALONE = new RegExp(`^(?:(?:${POWDER_NAMES}) )?(?:${CHARGE})(?: weight)?$`, 'iu');

const UNIT_LAST = new RegExp(`[\\s,/([]+${UNIT}[\\s.)\\]]*$`, 'iu');
const POWDER_ALONE = new RegExp(`^(?:${POWDER_NAMES})(?: weight)?$`, 'iu');

/** The same of the head of a column, with its unit or without: "Ladung", "Charge (gr)", and "Pulver gr", but no "Ladung (mm)". */
export function isChargeHead(head: string): boolean {
  const name = head.replace(UNIT_LAST, '').trim();
  return isChargeName(name) || (name !== head.trim() && POWDER_ALONE.test(name));
}

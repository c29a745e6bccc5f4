import { rememberedText } from '../../../shared/remembered';
import { isAmong } from '../../parts/part-names';
import { areSoldAsTwo, isSold, OF_TIN } from './made-powders';
import { isOneDigitOff, isOneName, type PowderKinship, powderKinship } from './powder-names';

// Whether a name means a certain powder, whatever else the account knows. Where only its owner can tell, they are asked: see
// `powder-question.ts`.

/**
 * Surely this one, maybe it, or surely another one; "unheard" where the two names have nothing in common, but no maker prints one of them: it may be
 * a nickname for anything; and "apart" where they are alike, and only their owner says that they are two: a new tin is easily called another powder.
 */
export type Meant = PowderKinship | 'unheard' | 'apart';

/** What the owner has said of a name: whether it means a certain powder. */
export interface SaidOfName {
  name: string;
  isSame: boolean;
}

/** A powder by one of its names. */
export interface KnownPowder {
  powder: string;
  names?: readonly string[];
  saidOfNames?: readonly SaidOfName[];
}

const WITHOUT_NAME = new RegExp(
  `^(?:${[
    'a|one|same|other|another|usual|standard|normal|none|some',
    'unknown|unbekannt(?:e[nrs]?)?|onbekende?|okän[dt]|ukjent|ukendt|inconnue?|desconocid[oa]|desconhecid[oa]|sconosciut[oa]',
    // "No label", "ohne Etikett"
    'no|not|without|unlabell?ed|unnamed|labels?|names?|ohne|kein(?:e[nrs]?)?|etikett(?:en)?|aufschrift|namen?',
    'zonder|geen|sonder|etiket|naam|utan|uten|uden|ingen|namn|navn|sans|étiquette|nom|sin|etiqueta|nombre|senza|etichetta|nome',
    // "I don’t know", "keine Ahnung"
    'i|don|t|dont|know|idk|clue|idea|ich|we(?:iß|iss)|nicht|nix|ahnung|ek|ik|weet|niet|nie|jag|jeg|vet|ved|inte|ikke',
    'je|ne|sais|pas|lo|sé|se|não|sei|non|so',
  ].join('|')})$`,
  'iu',
);

/** "?", "the usual", "new tin" and "Dose ohne Etikett" mean another powder every time. */
export const namesNothing = (name: string): boolean =>
  !isSold(name) &&
  (name.match(/[\p{L}\d]+/gu) ?? []).every(
    (each) => WITHOUT_NAME.test(each) || OF_TIN.test(each.toLowerCase()),
  );

/** “Rexo 15” may be printed on a tin that nobody here knows; “the red one” and “tin 4” are only what its owner calls it. */
export const isOwnNickname = (name: string): boolean =>
  !isSold(name) &&
  (!/\p{L}.*\d/u.test(name) ||
    (name.toLowerCase().match(/[\p{L}\d]+/gu) ?? []).some(
      (each) => /\p{L}/u.test(each) && OF_TIN.test(each),
    ));

/** Whether nobody has named it by its tin: a powder may have had its maker’s name first. Of a maximum, the names may be its bullet’s. */
export const hasOnlyNicknames = ({ powder, names = [] }: KnownPowder): boolean =>
  (isAmong(names, powder) ? names : [powder]).every(isOwnNickname);

/** A record of years compares few names, each many times. */
const meantBeside = rememberedText((name) =>
  rememberedText((powder): Meant => {
    if (powder === '' || namesNothing(name)) return 'alike';
    const kinship = powderKinship(name, powder);
    if (kinship !== 'other' || areSoldAsTwo(name, powder)) return kinship;
    // "H4360" beside H4350: only one of them is sold.
    return isSold(name) !== isSold(powder) && isOneDigitOff(name, powder) ? 'alike' : 'unheard';
  }),
);

/** Whether a name means each of these powders. */
export function whichPowder(name: string): (said: KnownPowder) => Meant {
  const meant = meantBeside(name);
  return ({ powder, names = [], saidOfNames = [] }) => {
    const answers = saidOfNames.filter((said) => isOneName(said.name, name));
    // Two phones may have been told otherwise: then nobody knows, and their owner is asked again.
    if (answers.some(({ isSame }) => isSame)) return answers.every(({ isSame }) => isSame) ? 'same' : 'alike';
    const known = isAmong(names, name) ? 'same' : meant(powder);
    if (answers.length === 0) return known;
    return known === 'unheard' || known === 'other' || areSoldAsTwo(name, powder) ? 'other' : 'apart';
  };
}

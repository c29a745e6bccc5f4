import { areSurelyOthers, isOneName, type PowderKinship, powderKinship } from './powder-names';
import { namesNothing } from './unknown-names';

// Whether a name means a certain powder, whatever else the account knows. Where only its owner can tell, they are asked: see
// `powder-question.ts`.

/**
 * Surely this one, maybe it, or surely another one; and "unheard" where the two names have nothing in common, and one of them may be a
 * nickname for anything.
 */
export type Meant = PowderKinship | 'unheard';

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

function meantBeside(name: string, powder: string): Meant {
  if (powder === '' || namesNothing(name)) return 'alike';
  const kinship = powderKinship(name, powder);
  return kinship === 'other' && !areSurelyOthers(name, powder) ? 'unheard' : kinship;
}

/** Whether a name means each of these powders. */
export function whichPowder(name: string): (said: KnownPowder) => Meant {
  const meant = new Map<string, Meant>();
  return ({ powder, saidOfNames = [] }) => {
    const answers = saidOfNames.filter((said) => isOneName(said.name, name));
    // Two phones may have been told otherwise: then the maximum holds.
    if (answers.length > 0) return answers.some(({ isSame }) => isSame) ? 'same' : 'other';
    const known = meant.get(powder) ?? meantBeside(name, powder);
    meant.set(powder, known);
    return known;
  };
}

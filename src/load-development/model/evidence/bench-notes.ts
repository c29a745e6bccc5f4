import { isAboutLoading, mayTellOfCharge } from '../../../records/charges/noted-rounds';
import { tellsOfPressure } from '../../../records/charges/pressure-signs';
import { unknownNameIn } from '../../../records/charges/unknown-names';

// What is written while rounds are loaded can't tell how they behaved. Without a word on their powder, it belongs to its own box: nobody who
// loads others has to read that a case was spoilt.

/** Also by a name that nobody here knows: "Zephyr loaded". */
const mayTellOfPowder = (note: string, powders: readonly string[]): boolean =>
  mayTellOfCharge(note, powders) ||
  unknownNameIn(note, { own: powders, others: [], parts: [], isOfLoading: true }) !== undefined;

/** Of a box. */
export const mayTellOfOthers = (note: string, powders: readonly string[]): boolean =>
  tellsOfPressure(note) || mayTellOfPowder(note, powders);

/** Of a whole run, whose notes tell of the range, too: "loaded on Sunday" says nothing of what was loaded. */
export const tellsWhatWasLoaded = (note: string, powders: readonly string[]): boolean =>
  isAboutLoading(note, powders) && mayTellOfPowder(note, powders);

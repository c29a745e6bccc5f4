import { unknownNameIn } from '../../../records/charges/names/unknown-names';
import { tellsOfPressure } from '../../../records/charges/notes/pressure-signs';
import { isOnlyOfShooting } from '../../../records/charges/notes/range-words';
import {
  isAboutLoading,
  isOfCharge,
  mayNameOther,
  mayTellOfCharge,
} from '../../../records/charges/notes/told-of-charge';
import { rememberedText } from '../../../shared/remembered';

// What is written while rounds are loaded can't tell how they behaved. Without a word on their powder, it belongs to its own box: nobody who
// loads others has to read that a case was spoilt.

const BETWEEN = '\n';

/** Also by a name that nobody here knows: "Zephyr loaded". Years of notes are looked through with each change of a run. */
const saidOfPowders = rememberedText((note) =>
  rememberedText((joined) => {
    const own = joined.split(BETWEEN);
    return (
      mayTellOfCharge(note, own) ||
      unknownNameIn(note, { own, others: [], parts: [], isOfLoading: true }) !== undefined
    );
  }),
);
const mayTellOfPowder = (note: string, powders: readonly string[]): boolean =>
  note.trim() !== '' && saidOfPowders(note)(powders.join(BETWEEN));

/** Of a box. */
export const mayTellOfOthers = (note: string, powders: readonly string[]): boolean =>
  tellsOfPressure(note) || mayTellOfPowder(note, powders);

/**
 * Of rounds that were fired: what tells of pressure, or may tell of another charge or powder, warns whoever loads them again, and so does
 * what no rule understands. "A bit low" and "measured again" don't.
 */
export const warnsOfRounds = (note: string, powder: string, grains = 0): boolean =>
  !isOnlyOfShooting(note) || isOfCharge(note, [powder], grains) || mayNameOther(note, [powder], grains);

/** Of a whole run, whose notes tell of the range, too: "loaded on Sunday" says nothing of what was loaded. */
export const tellsWhatWasLoaded = (note: string, powders: readonly string[]): boolean =>
  isAboutLoading(note, powders) && mayTellOfPowder(note, powders);

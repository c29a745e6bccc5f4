import { LOADED, POWDER, word } from './bench-words';
import { partsOfName } from './powder-names';
import { loneNumbersIn } from './powder-numbers';
import { weightsIn } from './weights-in-words';

// No rule knows all that may be written of a powder: what was noted of rounds is read wherever their charge is.

const OF_LOADING = new RegExp(`${POWDER}|${LOADED.source}`, 'iu');
const USED_NAME = new RegExp(`${word('us(?:ed|ing)|took|all with|alle mit|alles? met|alla med')}\\s+$`, 'iu');
const NAME = /(?<!\p{L})\p{Lu}\p{L}{2,}/gu;

/** Whether words may say what stands in the rounds, and not only how they were shot. */
export function isAboutLoading(words: string, powders: readonly string[]): boolean {
  const parts = new Set(words.toLowerCase().match(/\p{L}+/gu));
  return (
    OF_LOADING.test(words) ||
    weightsIn(words).some(({ isOther }) => !isOther) ||
    powders.some((powder) => partsOfName(powder).some((part) => parts.has(part))) ||
    loneNumbersIn(words, { powders }).length > 0 ||
    [...words.matchAll(NAME)].some(({ index }) => USED_NAME.test(words.slice(0, index)))
  );
}

/** A name with more of it would fill the page. */
const MOST_LETTERS = 120;

function shortened(note: string): string {
  const letters = Array.from(note.replaceAll('\n', ' '));
  const begun = letters.slice(0, MOST_LETTERS - 1).join('');
  return letters.length > MOST_LETTERS ? `${begun.trimEnd()}…` : letters.join('');
}

/** What was written of rounds, for wherever their charge stands: "NOTED: “Kestrel was out, used Harrier”". */
export const notedText = (notes: readonly string[]): string =>
  notes.length > 0 ? `NOTED: ${notes.map((note) => `“${shortened(note)}”`).join(' · ')}` : '';

import { openNumbersIn } from '../numbers/bare-numbers';
import { pressureToldAt } from './pressure-signs';

// No rule knows all that may be written of a powder: what was noted of rounds is read wherever their charge is.

/** What the owner wrote of rounds with this charge. */
export interface NotedCharge {
  grains: number;
  note: string;
  /** It tells of too much pressure, as far as a rule knows its words. */
  isSign?: boolean;
}

/** A name with more of it would fill the page. */
const MOST_LETTERS = 120;

const begun = (words: string, most: number): string => {
  const letters = Array.from(words);
  return letters.length > most
    ? `${letters
        .slice(0, most - 1)
        .join('')
        .trimEnd()}…`
    : words;
};

/** Where a note tells of too much pressure, or else of what may be another charge, behind its first letters; -1 where it doesn't. */
function toldBehind(words: string, first: number): number {
  const pressure = pressureToldAt(words);
  if (pressure > first) return pressure;
  const at = Math.max(-1, ...openNumbersIn(words).map(({ shown }) => words.indexOf(shown, first)));
  return at < 0 ? at : words.lastIndexOf(' ', at - 2) + 1;
}

/** A long note with its beginning, and with what it tells of the charge further on. */
export function shortened(note: string): string {
  const words = note.replaceAll('\n', ' ');
  const half = MOST_LETTERS / 2;
  const at = words.length > MOST_LETTERS ? toldBehind(words, half) : -1;
  return at > half
    ? `${begun(words.slice(0, at), half)} ${begun(words.slice(at), half)}`
    : begun(words, MOST_LETTERS);
}

/** "At 42.3 gr Kestrel N 150 you wrote: “HEAVY BOLT LIFT”": a load keeps it among its own notes. */
export const writtenOf = (rounds: string, notes: readonly string[]): string =>
  `At ${rounds} you wrote: ${notes.map((note) => `“${note}”`).join(' · ')}`;
const IS_QUOTED = /^At .+ you wrote: “/;

/** What a load's notes say without the charges at which the app quotes them. */
export const withoutQuotedCharges = (notes: string): string =>
  notes.replace(/^At .+? you wrote: (?=“)/gm, '');

/** A note in quotes, and beside it what it quotes itself. */
export function quotesIn(note: string, told = (words: string) => words): string[] {
  const lines = note.split('\n');
  const own = lines.filter((line) => !IS_QUOTED.test(line)).join('\n');
  return [
    ...(own.trim() ? [`“${told(own)}”`] : []),
    ...lines.filter((line) => IS_QUOTED.test(line)).map((line) => told(line)),
  ];
}

/** What was written of rounds, for wherever their charge stands: "NOTED: “Kestrel was out, used Harrier”". */
export const notedText = (notes: readonly string[]): string =>
  notes.length > 0 ? `NOTED: ${notes.flatMap((note) => quotesIn(note, shortened)).join(' · ')}` : '';

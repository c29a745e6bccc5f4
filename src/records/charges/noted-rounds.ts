// What somebody writes of rounds is their own word, and no rule knows all that it may tell of a charge: it stands wherever that does.

/** What the owner wrote of rounds with this charge. */
export interface NotedCharge {
  grains: number;
  note: string;
  /** The box or load at which it stands, where that is no plan's. */
  at?: string;
  /** It stands at somebody’s copy: who wrote it, nobody here can tell. */
  isOfCopy?: boolean;
}

/** A name with more of it would fill the page. */
const MOST_LETTERS = 120;

/** As much of a long note as goes beside a charge. */
export function shortened(note: string): string {
  const letters = Array.from(note.replaceAll('\n', ' '));
  return letters.length > MOST_LETTERS
    ? `${letters
        .slice(0, MOST_LETTERS - 1)
        .join('')
        .trimEnd()}…`
    : letters.join('');
}

/** "At 42.3 gr Kestrel N 150 you wrote: “HEAVY BOLT LIFT”": a load keeps it among its own notes. */
export const writtenOf = (rounds: string, notes: readonly string[], isOfCopy = false): string =>
  `At ${rounds} ${isOfCopy ? 'it was noted' : 'you wrote'}: ${notes.map((note) => `“${note}”`).join(' · ')}`;

const IS_QUOTED = /^At .+ (?:you wrote|it was noted): “/;
export const isQuoted = (line: string): boolean => IS_QUOTED.test(line);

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

import { beginsNumber, endsNumber, isNumberWord, mayBeginWithHour, spokenNumberValue } from './number-words';
import { type Subject, subjectOf } from './vocabulary';

/** A word, a number or a mark of a transcript, with its place in the normalised text. */
export interface Token {
  text: string;
  start: number;
  end: number;
  /** What a number says; null when that isn't clear. Undefined: it is no number. */
  number?: number | null;
  /** The number may be two: an hour, and what is said after it. */
  mayBeTwo?: boolean;
  /** What a word says that the numbers around it are about. */
  subject?: Subject;
}

/** The transcript in lower case, its numbers in digits, and what it consists of. */
export interface Transcript {
  text: string;
  tokens: Token[];
}

/** Digits with the separators between them, a word with its apostrophes, or a mark. */
const PIECE = /(?<!\S)[.,]\d+|\d+(?:[.,\u0020\u00a0\u202f]\d+)*|[a-z]+(?:'[a-z]+)*|\S/g;

/** Recognisers differ in accents, apostrophes and dashes: "20-25" is a range, "-5" a number below zero. */
function plainText(transcript: string): string {
  return transcript
    .toLowerCase()
    .replace(/[èéêë]/g, 'e')
    .replace(/[‘’]/g, "'")
    .replace(/[-−–—](?=\s?\d)/g, ' minus ')
    .replace(/[-−]/g, ' ')
    .trim();
}

export function readTranscript(transcript: string): Transcript {
  const plain = plainText(transcript);
  const pieces = [...plain.matchAll(PIECE)];
  const endOf = (piece: RegExpExecArray) => piece.index + piece[0].length;
  const tokens: Token[] = [];
  let text = '';
  let readTo = 0;

  function add(from: number, to: number, isNumber = false): void {
    const start = pieces[from]!.index;
    const end = endOf(pieces[to - 1]!);
    const said = plain.slice(start, end);
    const number = isNumber ? spokenNumberValue(said) : undefined;
    const written = typeof number === 'number' && !/^\d+$/.test(said) ? String(number) : said;
    text += plain.slice(readTo, start);
    const place = { start: text.length, end: text.length + written.length };
    tokens.push({
      text: written,
      ...place,
      ...(isNumber ? { number, mayBeTwo: mayBeginWithHour(said) } : { subject: subjectOf(written) }),
    });
    text += written;
    readTo = end;
  }

  for (let at = 0; at < pieces.length; ) {
    const { start, end, next } = numberFrom(pieces, at);
    while (at < start) add(at, ++at);
    if (start < end) add(start, end, true);
    for (at = end; at < next; ) add(at, ++at);
  }
  return { text, tokens };
}

/** The number within the next stretch of number words, and where that stretch ends. */
function numberFrom(pieces: RegExpExecArray[], at: number) {
  let next = at;
  while (next < pieces.length && isNumberWord(pieces[next]![0])) next += 1;
  let start = at;
  while (start < next && !beginsNumber(pieces[start]![0])) start += 1;
  let end = next;
  while (end > start && !endsNumber(pieces[end - 1]![0])) end -= 1;
  return { start, end, next: Math.max(next, at + 1) };
}

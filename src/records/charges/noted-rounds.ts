import { LETTER } from '../../shared/words';
import { isHarmless, withoutUsualWork } from './answered-notes';
import { bareNumbersIn, isCharge, isNearCharge, openNumbersIn, partsOf } from './bare-numbers';
import { INSTEAD, LOADED, OTHERWISE, POWDER, WEIGHING, word } from './bench-words';
import { isSameCharge } from './charge-words';
import { isNumberOfOther } from './number-neighbours';
import { partsOfName, powdersNamedIn } from './powder-names';
import { isMeasuredAt, loneNumbersIn } from './powder-numbers';
import { pressureToldAt, tellsOfPressure } from './pressure-signs';
import { inFigures } from './spelled-numbers';
import { withoutTolerances } from './tolerances';
import { DIGITS, weightsIn } from './weights-in-words';

// No rule knows all that may be written of a powder: what was noted of rounds is read wherever their charge is.

/** What the owner wrote of rounds with this charge. */
export interface NotedCharge {
  grains: number;
  note: string;
  /** It tells of too much pressure, as far as a rule knows its words. */
  isSign?: boolean;
}

const OF_POWDER = `${POWDER}|${WEIGHING}`;
const OF_LOADING = new RegExp(`${OF_POWDER}|${LOADED.source}`, 'iu');
const USED_NAME = new RegExp(`${word('us(?:ed|ing)|took|all with|alle mit|alles? met|alla med')}\\s+$`, 'iu');
const NAME = /(?<!\p{L})\p{Lu}\p{L}{2,}/gu;

/** Whether words may say what stands in the rounds, and not only how they were shot. */
export const isAboutLoading = (words: string, powders: readonly string[]): boolean =>
  OF_LOADING.test(words) || namesPowder(words, powders);

/** Whether words belong beside a charge: they may say what it is, or that it was too much. */
export const isOfCharge = (words: string, powders: readonly string[], grains?: number): boolean =>
  tellsOfPressure(words) || isAboutLoading(words, powders) || openNumbersIn(words, grains).length > 0;

function namesPowder(words: string, powders: readonly string[], ofRounds = 0): boolean {
  const parts = new Set(words.toLowerCase().match(/\p{L}+/gu));
  return (
    weightsIn(words).some(({ grains, isOther }) => !isOther && !isSameCharge(grains, ofRounds)) ||
    powders.some((powder) => partsOfName(powder).some((part) => parts.has(part))) ||
    loneNumbersIn(words, { powders }).length > 0 ||
    [...words.matchAll(NAME)].some(({ index }) => USED_NAME.test(words.slice(0, index)))
  );
}

/** "N140" and "H4350" are written in one; "CCI200" and "lot45" say what else they are. */
const CODE = /(?<![\p{L}\d])\p{L}{1,4}-?\d{2,4}(?![\d.,]*\d)/gu;
/** "All Zephyr" and "Zephyr used": a name that nobody here knows may be a powder. */
const ALL_OF_NAME = /(?<!\p{L})(?:[Aa]ll|[Oo]nly|[Nn]ow|[Aa]lles?|[Nn]ur)\s+\p{Lu}\p{L}{2,}/u;
const NAME_INSTEAD = new RegExp(`${/(?<!\p{L})\p{Lu}\p{L}{2,}\s+/u.source}(?:${INSTEAD})(?!${LETTER})`, 'u');

const NO_POWDER = /^(?:cci|lot|fed|box|gm)/iu;

/** "A grain up": behind a number, they may weigh a bullet. */
const GRAINS = `(?<!\\d[\\s-]*)${word('grains?|greine?|granos?|gr[aã]os?|korrels?')}`;
/** "Runout < 0.05 mm", "~300 m", "no more than 41 shots", "hot at 35 °C": such a word belongs to what is counted or measured there. */
const OF_NUMBER = new RegExp(
  `(?:${OTHERWISE}\\s+${word('than|as|als|dan|que|at|bei|by|bij|à')}\\s+|(?:[<>~≤≥]|${word('under|below|unter|less than|moins de|limite?|grenze|max(?:imum)?|au plus')})\\s*)(?=(${DIGITS}))`,
  'giu',
);
const withoutMeasured = (words: string): string =>
  words.replace(OF_NUMBER, (told, number: string, at: number) => {
    const from = at + told.length;
    return isNumberOfOther(number, words.slice(0, from), words.slice(from + number.length)) ? ' ' : told;
  });

const HINTS = new RegExp(`${OF_POWDER}|${OTHERWISE}|${GRAINS}|[+?~<>]`, 'iu');

/** A die may be set higher, and so may the humidity be. */
const OTHER_SET = new RegExp(
  `(?<!${LETTER})${/(?:\p{L}*(?:matri[zcsx]\p{L}*|stempel)|dies?|humidity|\p{L}*feuchte?|\p{L}*temperatur\p{L}*)/u.source}(?:\\s+${LETTER}+)?\\s+(?:high(?:er)?|low(?:er)?|up|höher|hoch|hoger|hoër|högre|høyere)(?!${LETTER})|(?<!${LETTER})(?:high|low|hohe[mnrs]?) (?:humidity|${LETTER}*feuchte?|temp${LETTER}*)`,
  'giu',
);

/**
 * "More often" and "10 more of these" are no more powder, "better than the N540 load" tells of other rounds, and "don’t mix with the others"
 * of none.
 */
const NOT_OF_THESE =
  /(?<!\p{L})(?:left over|(?:shots?|shoots?|hits?|impacts?|groups?) (?:high|low)(?:er)?|magazine? max(?:imum)?[\s:]+\d+(?:[.,]\d+)?|touch(?:es|ing)? the (?:lands|rifling)|(?:weather|day|barrel) (?:is|was) hot|hot (?:weather|day)|verschluss (?:geht|öffnet) (?:sich )?leicht|half of (?:these|those|them) (?:are )?for|(?:don['’]?t|do not|never) mix(?: (?:these|them))?(?: with(?: the)? others?)?|nicht (?:mit (?:den )?anderen )?mischen|(?:more|less)\s+(?:often|frequently|careful(?:ly)?|accurate|consistent)|than(?:\s+(?:the|my|any))?\s+\p{L}[\p{L}\d-]*|more of (?:these|those|them))(?!\p{L})/giu;

/** A note without what is surely said of something else than the rounds at which it stands. */
export const ofTheseRounds = (note: string): string =>
  [OTHER_SET, NOT_OF_THESE].reduce(
    (rest, other) => rest.replace(other, ' '),
    withoutMeasured(withoutUsualWork(withoutTolerances(note))),
  );

/**
 * Whether anything in a note on loaded rounds hints at another charge, powder or bullet than theirs. Whoever confirms them has said what
 * they hold, so only such a note is worth a question: one that always comes is answered unread.
 */
export const mayTellOfCharge = (note: string, powders: readonly string[], grains = 0): boolean =>
  !isHarmless(note) && (HINTS.test(ofTheseRounds(note)) || mayNameOther(note, powders, grains));

/** Whether a note holds what may be the name or the number of another powder or charge. */
export function mayNameOther(note: string, powders: readonly string[], grains = 0): boolean {
  const words = ofTheseRounds(note);
  return (
    ALL_OF_NAME.test(words) ||
    NAME_INSTEAD.test(words) ||
    namesPowder(words, powders, grains) ||
    powdersNamedIn(words, powders).length > 0 ||
    // "Trimmed to 51.0": work that is usual tells what its number is of.
    bareNumbersIn(inFigures(withoutTolerances(note))).some(
      (number) =>
        !isMeasuredAt(number) && isNearCharge(number, grains) && isCharge(number, powders.flatMap(partsOf)),
    ) ||
    [...words.matchAll(CODE)].some(([code]) => !NO_POWDER.test(code))
  );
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

import { isPrintedCode } from '../../paper/qr/printed-codes';
import { doubtBesideHeld, heldByWords } from '../../records/charges/held-instead';
import { NOT_KNOWN, type PerhapsHeld } from '../../records/charges/held-rounds';
import { weightsIn } from '../../records/charges/numbers/weights-in-words';
import {
  type KnownBesideWords,
  type Maximum,
  nameDoubt,
  notesDoubt,
  toldAbove,
} from '../../records/charges/words';
import type { DoubtedWords } from '../../records/charges/written-charges';
import { chargeDoubt, valuesOfLoad } from '../../records/plausible/plausible-load';
import { isRecord, listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import type { Doubt } from '../../ui/form/fields';
import { askedOfAll } from '../model/plans/printed-words';
import { mostPublished, type RoundCharge, roundsAt, unloadedText } from '../model/plans/round-charge';
import { grainsOf } from '../model/values/quantity';
import type { knownOfRounds } from './published-for-plans';

// What is written in a record stands beside charges sooner or later: on a page, a sheet, a box or the other phone. So whatever is saved is
// read for it, all of its texts: none has to be named here.

interface Words {
  text: string;
  /** The test point at which they stand; empty where they stand at none. */
  pointId: string;
  /** They may tell of anything, also of other charges. There, a number without its unit may be one. */
  isNote: boolean;
  /** What stood in their place. */
  before: string;
}

const NOTES: ReadonlySet<string> = new Set([
  ...['notes', 'note', 'assessment', 'comments', 'userInterpretation'],
  ...['title', 'customVariable', 'instructions'],
]);

/** A step's name is its owner's own, and printed above the rounds. Other names are those of rifles and parts: "CCI 41". */
const isNoteOf = (value: Stored, member: string): boolean =>
  NOTES.has(member) || (member === 'name' && 'testPoints' in value);

/**
 * An answer repeats the words that it was given to, or names the maximum by its id, whose letters and digits may read like a weight. The
 * recipe's charge is one itself, and the app makes the codes of boxes. A source gives its own maximum, which another one may have replaced: its
 * field compares the two.
 */
const NO_WORDS: ReadonlySet<string> = new Set([
  ...['sameChargeBeside', 'overrules', 'powderCharge', 'batchCode'],
  'publishedDataReference',
]);

/** What the app warns of at a row of a file repeats the notes that it proposes there. */
const isRepeated = (value: Stored, member: string): boolean =>
  member === 'warnings' && textOf(membersOf(value.proposed).notes) !== '';

/** "N135" has no gap, and neither have times, ids, fingerprints and the codes of boxes: those are longer, or have several dashes. */
const isWritten = (text: string): boolean =>
  /\s/.test(text) || (text.length < 20 && !/-.*-/.test(text) && /\p{L}/u.test(text) && !isPrintedCode(text));

/** An accepted load is one test point's, and not its whole ladder's. */
const pointOf = (value: Stored): string =>
  textOf(value.testPointId) ||
  textOf(membersOf(value.provenance).testPointId) ||
  ('shotsPlanned' in value ? textOf(value.id) : '');

/** What a record says that it didn't say before. Parts that stayed are the same objects, so a long history costs nothing. */
function wordsIn(value: unknown, before?: unknown, pointId = '', isNote = false): Words[] {
  if (value === before) return [];
  if (typeof value === 'string') {
    const text = value.trim();
    const isKept = isWritten(text) || (isNote && text !== '');
    return isKept ? [{ text, pointId, isNote, before: textOf(before) }] : [];
  }
  if (Array.isArray(value)) {
    const known = listOf(before);
    return value.flatMap((each, i) => wordsIn(each, known[i], pointId, isNote));
  }
  // A quantity is compared as the number that it is.
  if (!isRecord(value) || 'canonicalDecimal' in value) return [];
  const known = membersOf(before);
  const at = pointOf(value) || pointId;
  return Object.entries(value).flatMap(([member, each]) =>
    NO_WORDS.has(member) || isRepeated(value, member)
      ? []
      : wordsIn(each, known[member], at, isNoteOf(value, member)),
  );
}

/**
 * The app writes on with its owner's words: "Charge ladder - run 1", "Branch: Another primer", "Reusable workflow from Summer", and "45 gr"
 * where a number was typed.
 */
export const repeats =
  (text: string) =>
  (known: string): boolean =>
    text === known ||
    text === `${known} gr` ||
    text.startsWith(`${known} - `) ||
    [': ', ' from '].some((by) => text.endsWith(by + known));

/** Whether the same was said there of the same rounds, or of all. */
const isSaidIn = (record: object | null | undefined, { text, pointId }: Words): boolean =>
  wordsIn(record)
    .filter((known) => ['', pointId].includes(known.pointId))
    .some((known) => repeats(text)(known.text));

export interface KeptRecord {
  record: object;
  stored?: object;
}

type KnownOfRounds = Partial<ReturnType<typeof knownOfRounds>>;

/** What words are read with at one test point, or above all `rounds`. */
export function knownBeside(
  text: string,
  rounds: readonly RoundCharge[],
  pointId: string,
  known: KnownOfRounds,
): KnownBesideWords {
  const at = roundsAt(rounds, pointId);
  const published = mostPublished(at, text);
  const { powder = '' } = published ?? at.find((each) => each.powder) ?? {};
  // Of one box, another charge is asked about also where nothing is published for it.
  const ofLoad = at.length === 1 && at[0]!.mayHold ? grainsOf(at[0]!.mayHold) : 0;
  const of = known.of && {
    ...known.of,
    recipe: { ...known.of.recipe, powder },
    // Words above all rounds may tell of each powder that is planned.
    alsoOwn: at === rounds ? known.plannedPowders : [],
  };
  const charges = new Set(at.map(({ mayHold }) => mayHold && grainsOf(mayHold)));
  return { ofLoad, ...known, ...published, of, haveSeveral: charges.size > 1 };
}

/**
 * Rounds into which nobody puts powder are held to nothing published: whoever writes of some there may have loaded them after all. Of a number
 * without its unit, only one that would be too much of some powder tells that.
 */
function unloadedDoubt(
  text: string,
  rounds: readonly RoundCharge[],
  beside: KnownBesideWords,
  least?: Maximum,
) {
  const [held, ...others] = new Set(rounds.map(unloadedText));
  if (!held || others.length > 0) return undefined;
  const load = valuesOfLoad({ ...beside.of?.recipe });
  // What no case holds is a bullet's weight.
  const isPowder = (grains: number) => grains !== load.weightGrains && !chargeDoubt(grains, load);
  const written = weightsIn(text).find(({ grains }) => isPowder(grains));
  const told = written ? `“${written.shown}” is written here` : least && toldAbove(text, least, beside);
  return told
    ? {
        message: `${told}, and by this plan there is ${held} in these boxes. If somebody has loaded them, enter the powder and its charge in the plan: there, it is held to what is published.`,
        kept: `THERE IS ${held.toUpperCase()}`,
      }
    : undefined;
}

/** What there is to ask of words, and of which rounds. */
export interface AskedOfRounds {
  doubt: Doubt;
  /** What these hold if the words are true. */
  held?: PerhapsHeld;
  /** The test points that they may tell of. */
  pointIds: readonly string[];
}

/** What there is to ask of words at these rounds. */
export function askedBeside(
  { text, pointId, isNote }: Omit<Words, 'before'>,
  rounds: readonly RoundCharge[],
  known: KnownOfRounds,
): AskedOfRounds | undefined {
  const beside = { ...knownBeside(text, rounds, pointId, known), onlyWithUnit: !isNote };
  const at = roundsAt(rounds, pointId);
  const isOfOne = at.length === 1;
  // Nobody is to fire them.
  if (isOfOne && at[0]!.instead?.isUnknown) return undefined;
  const pointIds = at.map(({ point }) => point.id);
  const unloaded = unloadedDoubt(text, at, beside, known.leastForBullet);
  // Nothing is published here for what somebody may have put into them.
  if (unloaded) return { doubt: unloaded, held: { heldGrains: NOT_KNOWN }, pointIds };
  const doubt =
    isOfOne && at[0]!.instead
      ? doubtBesideHeld(text, beside)
      : // What stands at one test point is read as what is in its rounds.
        (notesDoubt(text, beside) ?? (isOfOne ? nameDoubt(text, beside) : undefined));
  return doubt && { doubt: askedOfAll(doubt, at), held: heldByWords(text, beside, doubt), pointIds };
}

export type DoubtedOfRounds = DoubtedWords & Omit<AskedOfRounds, 'doubt'>;

/**
 * All words that give more powder than is published for these rounds. What stood there before, or is copied from what lies open, was read
 * then.
 */
export function doubtfulWords(
  kept: readonly KeptRecord[],
  open: readonly (object | null)[],
  roundsBeside: () => readonly RoundCharge[],
  known: KnownOfRounds,
  isStoodBy: (text: string) => boolean,
): DoubtedOfRounds[] {
  const read = new Set<string>();
  const doubted: DoubtedOfRounds[] = [];
  let rounds: readonly RoundCharge[] | undefined;
  for (const { record, stored } of kept) {
    for (const words of wordsIn(record, stored)) {
      const { text, pointId, isNote, before } = words;
      if (read.has(`${pointId} ${text}`)) continue;
      read.add(`${pointId} ${text}`);
      rounds ??= roundsBeside();
      const asked = askedBeside(words, rounds, known);
      // Notes are written on: what they said before was answered then.
      const isOfBefore = () =>
        isNote &&
        askedBeside({ ...words, text: before }, rounds!, known)?.doubt.message === asked?.doubt.message;
      const isKnown = () =>
        isStoodBy(text) ||
        isOfBefore() ||
        doubted.some((other) => repeats(text)(other.text)) ||
        [stored, ...open].some((each) => isSaidIn(each, words));
      if (!asked || isKnown()) continue;
      const { doubt, held, pointIds } = asked;
      doubted.push({ text, doubt: doubt.message, kept: doubt.kept, held, pointIds });
    }
  }
  return doubted;
}

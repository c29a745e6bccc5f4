import { isPrintedCode } from '../../paper/qr/printed-codes';
import { partedNotes } from '../../records/charges/charge-doubts';
import type { KnownBesideWords } from '../../records/charges/most-for-rounds';
import { chargeBeside } from '../../records/charges/numbers/charge-words';
import { withoutPages } from '../../records/charges/numbers/number-neighbours';
import { aboveAsCharge, unexplainedAbove } from '../../records/charges/numbers/unexplained-numbers';
import {
  asPartName,
  namedDoubt,
  notesDoubt,
  numberDoubt,
  wholeText,
} from '../../records/charges/words-doubts';
import type { DoubtedWords } from '../../records/charges/written-charges';
import { isRecord, listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import type { Doubt } from '../../ui/form/fields';
import { RECIPE_TEXTS } from '../model/plans/recipe-parts';
import {
  leastPublished,
  mostPublished,
  type RoundCharge,
  roundsAt,
  saidByPowder,
} from '../model/plans/round-charge';
import { chargeText, grainsOf } from '../model/values/quantity';
import type { knownOfRounds } from './published-by-plans';

// What is written in a record stands beside charges sooner or later: on a page, a sheet, a box or the other phone. So whatever is saved is
// read for it, all of its texts: none has to be named here.

interface Words {
  text: string;
  /** The test point at which they stand; empty where they stand at none. */
  pointId: string;
  /** They tell where something is published, and so of pages. */
  isSource?: boolean;
  /** A part is called so, or its lot. */
  isName?: boolean;
  /** They may tell of anything, also of another rifle's rounds. */
  isNote?: boolean;
}

const NOTES: ReadonlySet<string> = new Set(['notes', 'note', 'assessment', 'instructions']);
const NAMES: ReadonlySet<string> = new Set(RECIPE_TEXTS.map(([member]) => member));

/**
 * "N135" has no gap, and neither have times, ids, fingerprints and the codes of boxes: those are longer, or have several dashes. In the code
 * of a printed target, chance may write "W3G".
 */
const isWritten = (text: string): boolean =>
  /\s/.test(text) || (text.length < 20 && !/-.*-/.test(text) && /\p{L}/u.test(text) && !isPrintedCode(text));

/** Answers name what they were given to, such as a revision's powder: the digits of an id are no charge. */
const ID = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/g;

/** An accepted load is one test point's, and not its whole ladder's. */
const pointOf = (value: Stored): string =>
  textOf(value.testPointId) ||
  textOf(membersOf(value.provenance).testPointId) ||
  ('shotsPlanned' in value ? textOf(value.id) : '');

/** What a record says that it didn't say before. Parts that stayed are the same objects, so a long history costs nothing. */
function wordsIn(value: unknown, before?: unknown, at = ''): Words[] {
  if (value === before) return [];
  if (typeof value === 'string') {
    const text = value.replace(ID, '').trim();
    return isWritten(text) ? [{ text, pointId: at }] : [];
  }
  if (Array.isArray(value)) {
    const known = listOf(before);
    return value.flatMap((each, i) => wordsIn(each, known[i], at));
  }
  // A quantity is compared as the number that it is.
  if (!isRecord(value) || 'canonicalDecimal' in value) return [];
  const known = membersOf(before);
  const pointId = pointOf(value) || at;
  return Object.entries(value).flatMap(([member, each]) => {
    // The answer repeats the words that it was given to.
    if (member === 'sameChargeBeside') return [];
    const words = wordsIn(each, known[member], pointId);
    if (member === 'publishedDataReference') return words.map((each) => ({ ...each, isSource: true }));
    if (NOTES.has(member)) return words.map((each) => ({ ...each, isNote: true }));
    return NAMES.has(member) ? words.map((each) => ({ ...each, isName: true })) : words;
  });
}

/** What somebody has noted in a record, each with the test point at which it stands. */
export const notesIn = (record: object): Pick<Words, 'text' | 'pointId'>[] =>
  wordsIn(record).filter(({ isNote }) => isNote);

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

/**
 * All words that give more powder than is published for these rounds, or another charge than those that they stand at. What stood
 * there before, or is copied from what lies open, was read then.
 */
export function doubtfulWords(
  kept: readonly KeptRecord[],
  open: readonly (object | null)[],
  roundsBeside: () => readonly RoundCharge[],
  known: KnownOfRounds,
  isStoodBy: (text: string) => boolean,
  /** What words of a step are read with whose owner has said how much of which powder all of its rounds get. */
  knownOfSaid: (text: string) => KnownOfRounds | undefined = () => undefined,
): DoubtedWords[] {
  const read = new Set<string>();
  const doubted: DoubtedWords[] = [];
  let rounds: readonly RoundCharge[] | undefined;
  for (const { record, stored } of kept) {
    for (const words of wordsIn(record, stored)) {
      const { text, pointId, isSource, isName, isNote = false } = words;
      if (read.has(`${pointId} ${text}`)) continue;
      read.add(`${pointId} ${text}`);
      rounds ??= roundsBeside();
      const told = isSource ? withoutPages(text) : text;
      const isBox = 'batchCode' in record;
      const said = knownOfSaid(text);
      const ofRounds = isNote && !isBox ? (said ?? known) : asOfRounds(said ?? known);
      const beside = isName ? asPartName(ofRounds) : ofRounds;
      const ofName = isName ? numberDoubt(text, { ...known, ...leastPublished(rounds) }) : undefined;
      const doubt = said
        ? otherNamed(told, rounds, pointId, beside)
        : ((ofName && { doubt: ofName.message }) ??
          saidByPowder(told, roundsAt(rounds, pointId))
            .map((said) => doubtOf(said, rounds ?? [], pointId, beside, isBox))
            .find(Boolean));
      const isKnown = () =>
        isStoodBy(text) ||
        doubted.some((other) => repeats(text)(other.text)) ||
        [stored, ...open].some((each) => isSaidIn(each, words));
      if (doubt && !isKnown()) doubted.push({ text, ...doubt });
    }
  }
  return doubted;
}

type Told = Omit<DoubtedWords, 'text'>;

const toldBy = (doubt: Doubt): Told => ({
  doubt: wholeText(doubt),
  ...(doubt.kept && { kept: doubt.kept }),
});

/** On a box and in a name, another rifle's cartridge may say what the rounds hold. */
export const asOfRounds = <Known extends Pick<KnownBesideWords, 'ownRifles'>>(known: Known): Known => ({
  ...known,
  ownRifles: undefined,
});

/** What words are read with at one test point, or above all `rounds`. */
export function knownBeside(
  text: string,
  rounds: readonly RoundCharge[],
  pointId: string,
  known: KnownOfRounds,
  isOfLoading: boolean,
): KnownBesideWords {
  const round = rounds.find(({ point }) => point.id === pointId);
  const published = mostPublished(roundsAt(rounds, pointId), text);
  // A maximum may also be noted for a powder of which no plan says what is published.
  const { powder = '' } = published ?? round ?? rounds.find((each) => each.powder) ?? {};
  const of = known.of && {
    ...known.of,
    recipe: { ...known.of.recipe, powder },
    // Words above all rounds may tell of each powder that is planned.
    alsoOwn: round ? [] : known.plannedPowders,
    isOfLoading,
  };
  return { ofLoad: 0, ...published, ...known, of };
}

/** Why so much is too much for another powder or bullet that words name: whoever has said the charge was told of neither's maximum. */
function otherNamed(
  text: string,
  rounds: readonly RoundCharge[],
  pointId: string,
  known: KnownOfRounds,
): Told | undefined {
  const beside = knownBeside(text, rounds, pointId, known, false);
  const doubt = namedDoubt(partedNotes(text, beside).own, beside);
  return doubt && toldBy(doubt);
}

function doubtOf(
  text: string,
  rounds: readonly RoundCharge[],
  pointId: string,
  known: KnownOfRounds,
  isOfLoading: boolean,
): Told | undefined {
  const round = rounds.find(({ point }) => point.id === pointId);
  const beside = knownBeside(text, rounds, pointId, known, isOfLoading);
  const above = notesDoubt(text, { ...beside, onlyWithUnit: true });
  if (above) return toldBy(above);
  const open = unexplainedAbove(partedNotes(text, beside).own, beside);
  if (open) return { doubt: `${aboveAsCharge(open)} Is it something else?` };
  if (!round?.charge) return undefined;
  const { charge, powder } = round;
  const { bulletWeightGrains: bulletGrains } = known;
  const other = chargeBeside(partedNotes(text, beside).own, grainsOf(charge), {
    bulletGrains,
    powder,
    onlyWithUnit: true,
  });
  return other
    ? { doubt: `“${other}” is written here, and these rounds have ${chargeText(charge)}. Is it right?` }
    : undefined;
}

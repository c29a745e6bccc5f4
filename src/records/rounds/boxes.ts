import { personalItemLabel } from '../../document/items/kinds';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { grouped } from '../../shared/grouped';
import { preferStored } from '../../shared/prefer-stored';
import { isReadLater } from '../../shared/read-later';
import { remembered, rememberedBeside } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { membersOf, textOf } from '../../shared/stored-values';
import { localDateOnly } from '../../shared/times';
import { readTypedDate } from '../../ui/form/typed-date';
import { lotIn } from '../charges/names/powder-names';
import { daysShot } from '../names/session-words';
import { asCalledNow } from '../parts/part-names';
import type { LoadProfile } from '../record-types';
import type { ChronographSession } from '../velocity/chronograph-session';
import {
  type Driven,
  drivenOf,
  formerRoundText,
  isOtherRound,
  recipeWhenFired,
  type SavedRounds,
} from './former-recipes';
import { otherParts, otherPartsOrLots } from './rounds-as-loaded';

// Rounds wait in their boxes while their load is changed, and keep what they were loaded with. From which box measured ones came, only
// their owner knows.

/** A batch, as far as it decides how fast its rounds are. */
export interface Box extends Driven {
  id: string;
  name: string;
}

/** What somebody has said of measured rounds: their box, that they had what their load had then, or that nobody knows. */
export type FromBox = Box | 'load' | 'unknown';

/** Whoever sees such rounds offered sees where they came from; empty where nobody has named a box. */
export const nameOfBox = ({ fromBox }: { fromBox?: unknown }): string => textOf(membersOf(fromBox).name);

type Batch = LocalData['reloadBatches'][number];
type Boxes = Pick<LocalData, 'reloadBatches'> & Partial<Pick<LocalData, 'settings'>>;

const loadedOn = (batch: Batch): string =>
  readTypedDate(textOf(membersOf(batch).loadedAt))?.slice(0, 10) ?? '';

const batchesByLoad = remembered((batches: LocalData['reloadBatches']) =>
  grouped(batches.filter(isPersonalItemVisible), (batch) => textOf(membersOf(batch).loadId)),
);

interface Filled {
  box: Box;
  /** As far as it is known. */
  day: string;
  /** Its rounds aren't what the load has now. */
  isOther: boolean;
}

/** The last one first. They are asked for with every key that is typed beside a solution. */
const boxesOf = rememberedBeside<Boxes, LoadProfile, Filled[]>(
  ['reloadBatches', 'settings'],
  (document, load) =>
    (batchesByLoad(document.reloadBatches).get(load.id) ?? [])
      .map((batch) => {
        const box = boxOf(batch, load, document);
        return { box, day: loadedOn(batch), isOther: isOtherRound(load, box) };
      })
      .sort((one, other) => other.day.localeCompare(one.day)),
);

function boxOf(batch: Batch, load: LoadProfile, document: Boxes): Box {
  const { loadSaid, isChargeUnknown, ...says } = membersOf(asCalledNow(batch, load));
  const said = Object.fromEntries(Object.entries(says).filter(([, value]) => value));
  const rounds = { ...load, ...membersOf(loadSaid), ...said } as LoadProfile;
  const others = otherParts(rounds, load);
  const own = otherPartsOrLots(rounds, load)
    // A lot that the load doesn't tell may be the same.
    .filter((part) => others.includes(part) || lotIn(load[part]) !== '')
    .map((part) => [part, rounds[part]]);
  const { bulletWeightGrains } = rounds;
  // What their load had is no charge of rounds of which nobody knows it.
  const powderChargeGrains = isChargeUnknown && !said.powderChargeGrains ? 0 : rounds.powderChargeGrains;
  return {
    ...drivenOf({ ...load, ...Object.fromEntries(own), bulletWeightGrains, powderChargeGrains }),
    id: batch.id,
    name: personalItemLabel('reloadBatch', { ...batch }, document),
  };
}

/** The boxes that were loaded by that day, and have other rounds than their load has now. */
export const otherBoxesBy = (load: LoadProfile, by: string, document: Boxes): Box[] =>
  boxesOf(document, load).flatMap(({ box, day, isOther }) => (isOther && day <= by ? box : []));

/** What follows for a shot from such a box: nobody learns from what it hit why the clicks stay. */
export const boxNote = (box: Box, load: LoadProfile): string =>
  `Its rounds are from “${box.name}”, with ${formerRoundText(box, load)}. The load has others by now, so what they hit is kept, and changes no clicks.`;

/** The same of a shot that was recorded, by what its rounds had. */
export function boxNoteOf(
  rounds: Driven,
  load: LoadProfile | undefined,
  firedOn: string,
  document: Boxes,
): string {
  const box = load && otherBoxesBy(load, firedOn, document).find((other) => !isOtherRound(rounds, other));
  return box ? boxNote(box, load) : '';
}

type Session = ChronographSession;

function withBoxByNow(session: Session, document: LocalData): Session {
  const { fromBox, loadId } = session;
  if (typeof fromBox !== 'object') return session;
  const load = document.loads.find(({ id }) => id === loadId);
  const now = load && boxesOf(document, load).find(({ box }) => box.id === fromBox.id);
  return now && !isSameContent(now.box, fromBox) ? { ...session, fromBox: now.box } : session;
}

const followed = rememberedBeside<LocalData, Session[], Session[]>(
  ['loads', 'reloadBatches'],
  (document, sessions) =>
    preferStored(
      sessions,
      sessions.map((session) => withBoxByNow(session, document)),
    ),
);

/** What is corrected in a box is corrected of all that was fired from it. */
export const withBoxesByNow = (sessions: Session[], document: LocalData): Session[] =>
  isReadLater(sessions) || isReadLater(document.reloadBatches) ? sessions : followed(document, sessions);

/** What there is to choose from where measured rounds may not have had what their load had by then. */
export interface BoxQuestion {
  boxes: readonly Box[];
  choices: { value: string; label: string }[];
}

/** Null where no box that was loaded by then has other rounds. */
export function boxQuestion(load: LoadProfile, fired: SavedRounds, document: Boxes): BoxQuestion | null {
  const { fromBox } = fired;
  const then = recipeWhenFired(load, { ...fired, fromBox: undefined }) ?? load;
  const firedOn = daysShot(fired).at(-1) ?? localDateOnly(new Date(textOf(fired.createdAt)));
  const inUse = boxesOf(document, load).flatMap(({ box, day }) => (day <= firedOn ? box : []));
  const isPutAway = typeof fromBox === 'object' && !inUse.some(({ id }) => id === fromBox.id);
  const boxes = isPutAway ? [...inUse, fromBox] : inUse;
  const other = boxes.find((box) => isOtherRound(then, box));
  if (!other) return null;
  return {
    boxes,
    choices: [
      ...boxes.map((box) => ({ value: box.id, label: `${box.name}: ${formerRoundText(box, then)}` })),
      {
        value: 'load',
        label: `As ${load.name} ${then === load ? 'has now' : 'had then'}: ${formerRoundText(then, other)}`,
      },
      { value: 'unknown', label: 'I don’t know' },
    ],
  };
}

import { isPersonalItemVisible, lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { lotIn } from '../../records/charges/names/words-of-name';
import { daysShot } from '../../records/names/session-words';
import { asCalledNow } from '../../records/parts/part-names';
import type { LoadProfile } from '../../records/record-types';
import { type Box, boxText } from '../../records/rounds/boxes';
import {
  type Driven,
  drivenOf,
  formerRoundText,
  isOtherRound,
  recipeWhenFired,
  type SavedRounds,
} from '../../records/rounds/former-recipes';
import { otherParts, otherPartsOrLots } from '../../records/rounds/rounds-as-loaded';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { grouped } from '../../shared/grouped';
import { preferStored } from '../../shared/prefer-stored';
import { isReadLater } from '../../shared/read-later';
import { remembered, rememberedBeside } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { membersOf, textOf } from '../../shared/stored-values';
import { dayText, localDateOnly } from '../../shared/times';
import { daysOf, readTypedDate } from '../../ui/form/typed-date';
import type { ReloadBatchRow } from '../batch/batch-row';
import { asLoaded } from '../batch/charge';
import { batchRows, findBatchRow } from '../batch/stored-batches';
import { heldIn } from '../editor/held-powder';
import { batchName } from './card-texts';

// What the rounds in a load's boxes really hold, for whoever shoots or measures them.

type Boxes = Pick<LocalData, 'reloadBatches'> & Partial<Pick<LocalData, 'settings'>>;

/** The first day on which it may have been loaded. */
const loadedOn = ({ loadedAt }: ReloadBatchRow): string => daysOf(textOf(loadedAt))?.[0] ?? '';

/** Of a day that is only half known, in its owner’s words. */
const loadedText = ({ day, loadedAt }: Filled): string =>
  readTypedDate(loadedAt) ? `on ${dayText(`${day}T12:00`)}` : `by your words “${loadedAt}”`;

const batchesByLoad = remembered((batches: LocalData['reloadBatches']) =>
  grouped(
    batchRows({ reloadBatches: batches }).filter((row) => lifecycleOf(row).state !== 'trashed'),
    ({ loadId }) => textOf(loadId),
  ),
);

const putAwayOn = (row: ReloadBatchRow): string =>
  isPersonalItemVisible(row) ? '' : localDateOnly(new Date(lifecycleOf(row).changedAt));

interface Filled {
  box: Box;
  /** As far as it is known. */
  day: string;
  /** As it was written. */
  loadedAt: string;
  /** Empty while it is in use. */
  putAwayOn: string;
  enteredAt: string;
  /** Its rounds aren't what the load has now. */
  isOther: boolean;
}

/** The last one first. They are asked for with every key that is typed beside a solution. */
const boxesOf = rememberedBeside<Boxes, LoadProfile, Filled[]>(
  ['reloadBatches', 'settings'],
  (document, load) =>
    (batchesByLoad(document.reloadBatches).get(load.id) ?? [])
      .map((row) => {
        const box = boxOf(row, load, document);
        return {
          ...{ box, day: loadedOn(row), loadedAt: textOf(row.loadedAt) },
          ...{ putAwayOn: putAwayOn(row), enteredAt: textOf(row.createdAt) },
          isOther: isOtherRound(load, box),
        };
      })
      .sort((one, other) => other.day.localeCompare(one.day)),
);

function boxOf(row: ReloadBatchRow, load: LoadProfile, document: Boxes): Box {
  const { loadSaid, ...says } = asCalledNow(asLoaded(row), load);
  const said = Object.fromEntries(Object.entries(says).filter(([, value]) => value));
  const rounds = { ...load, ...membersOf(loadSaid), ...said } as LoadProfile & Driven;
  const others = otherParts(rounds, load);
  const own = otherPartsOrLots(rounds, load)
    // A lot that the load doesn't tell may be the same.
    .filter((part) => others.includes(part) || lotIn(load[part]) !== '')
    .map((part) => [part, rounds[part]]);
  const { bulletWeightGrains, upToGrains } = rounds;
  // A load knows which names its powder has had.
  const { partNames, namesTakenBack } = load;
  const { isOfLoad, grains } = heldIn(partNames ? { ...row, ...{ partNames, namesTakenBack } } : row);
  const isChargeOfLoad = !said.powderChargeGrains && isOfLoad;
  const powderChargeGrains = said.powderChargeGrains ? rounds.powderChargeGrains : isOfLoad ? grains : 0;
  return {
    ...drivenOf({
      ...{ ...load, ...Object.fromEntries(own) },
      ...{ bulletWeightGrains, powderChargeGrains, upToGrains },
    }),
    id: row.id,
    name: batchName(row, document),
    ...(isChargeOfLoad && { isChargeOfLoad }),
  };
}

/** Most boxes that an old notebook tells of are empty and put away by now. */
function wasThere({ day, putAwayOn }: Filled, from: string, until = from): boolean {
  const first = day > from ? day : from;
  return first <= until && (!putAwayOn || (first <= putAwayOn && first < localDateOnly()));
}

/** The boxes that there were on a day, or on any of several. */
export const boxesBy = (load: LoadProfile, from: string, document: Boxes, until = from): Box[] =>
  boxesOf(document, load).flatMap((filled) => (wasThere(filled, from, until) ? filled.box : []));

/**
 * The last of them that may have been loaded on that day, after this time. What was loaded on an earlier one is only written down since,
 * as out of a notebook.
 */
export const boxLoadedSince = (
  load: LoadProfile,
  time: string,
  on: string,
  document: Boxes,
): Box | undefined =>
  boxesOf(document, load).find(
    (filled) => filled.enteredAt > time && wasThere(filled, on) && (daysOf(filled.loadedAt)?.[1] ?? on) >= on,
  )?.box;

/** On which days they were filled. */
export const daysFilled = (load: LoadProfile, document: Boxes): string[] =>
  boxesOf(document, load).map(({ day }) => day);

/** Those of them that have other rounds than their load has now. */
export const otherBoxesBy = (load: LoadProfile, on: string, document: Boxes): Box[] =>
  boxesOf(document, load).flatMap((filled) => (filled.isOther && wasThere(filled, on) ? filled.box : []));

/** Why rounds of a day can’t be from this box of their load; empty where they can. */
export function notThereText(load: LoadProfile, id: string, on: string, document: Boxes): string {
  const filled = boxesOf(document, load).find(({ box }) => box.id === id);
  if (!filled || wasThere(filled, on)) return '';
  const { box, day, putAwayOn } = filled;
  const why =
    day > on ? `loaded later, ${loadedText(filled)}` : `put away before, on ${dayText(`${putAwayOn}T12:00`)}`;
  return `“${box.name}” was ${why}: the rounds of that day were others.`;
}

/** What a box holds by what is known now. */
export interface KnownBox extends Box {
  loadId: string;
  /** The first day on which these rounds may have been loaded. */
  loadedOn: string;
}

type WithLoads = Boxes & Pick<LocalData, 'loads'>;

/** A box as its record tells of it by now, whichever load it is of; undefined where there is no such record any more. */
export function boxByNow(id: string, document: WithLoads): KnownBox | undefined {
  const loadId = findBatchRow(document, id)?.loadId;
  const load = document.loads.find((each) => each.id === loadId);
  const filled = load && boxesOf(document, load).find(({ box }) => box.id === id);
  return filled && { ...filled.box, loadId: load.id, loadedOn: filled.day };
}

/** Whether what is known of a box tells of rounds that were fired by that day: it may have been filled again since. */
export const tellsOf = ({ loadedOn }: KnownBox, firedBy: string): boolean => loadedOn <= firedBy;

type Session = ChronographSession;

/** The last day on which rounds may have been fired. */
const lastDayOf = (fired: SavedRounds): string =>
  daysShot(fired).at(-1) ?? localDateOnly(new Date(textOf(fired.createdAt)));

function withBoxByNow(session: Session, document: LocalData): Session {
  const { fromBox } = session;
  if (typeof fromBox !== 'object') return session;
  const now = boxByNow(fromBox.id, document);
  if (!now || !tellsOf(now, lastDayOf(session))) return session;
  const { loadId, loadedOn, ...box } = now;
  return isSameContent(box, fromBox) ? session : { ...session, fromBox: box };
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

/** The boxes that measured rounds may have come from. */
export interface BoxQuestion {
  /** Some have other rounds than their load had by then: only their owner knows which were measured. */
  mustBeSaid: boolean;
  boxes: readonly Box[];
  choices: { value: string; label: string }[];
}

/** Null where there was no box by then. */
export function boxQuestion(load: LoadProfile, fired: SavedRounds, document: Boxes): BoxQuestion | null {
  const { fromBox } = fired;
  const then = recipeWhenFired(load, { ...fired, fromBox: undefined }) ?? load;
  const firedBy = lastDayOf(fired);
  const inUse = boxesBy(load, daysShot(fired)[0] ?? firedBy, document, firedBy);
  const isPutAway = typeof fromBox === 'object' && !inUse.some(({ id }) => id === fromBox.id);
  const boxes = isPutAway ? [...inUse, fromBox] : inUse;
  const other = boxes.find((box) => isOtherRound(then, box));
  const named = boxes.map((box) => ({
    value: box.id,
    label: boxText(box, then),
  }));
  if (!other) {
    const any = { value: 'load', label: `Any of ${load.name}: ${formerRoundText(then, then)}` };
    return boxes.length > 0 ? { mustBeSaid: false, boxes, choices: [any, ...named] } : null;
  }
  return {
    mustBeSaid: true,
    boxes,
    choices: [
      ...named,
      {
        value: 'load',
        label: `As ${load.name} ${then === load ? 'has now' : 'had then'}: ${formerRoundText(then, other)}`,
      },
      { value: 'unknown', label: 'I don’t know' },
    ],
  };
}

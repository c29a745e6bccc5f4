import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { UsedSolutionSnapshot } from '../calibration/ledger/ledger-types';
import { withRoundsAsKnown } from '../calibration/ledger/rounds-then';
import { lastOfDay } from '../calibration/ledger/standing-shots';
import { mustBeEmpty } from '../calibration/shots/rounds-fired';
import { lifecycleOf } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { activeLoad, roundsInUse } from '../records/active-pair';
import type { FormRequest } from '../records/form-requests';
import { goOnWith } from '../records/forms/go-on-with';
import type { LoadProfile } from '../records/record-types';
import { type Box, boxText } from '../records/rounds/boxes';
import {
  type Driven,
  formerRoundText,
  isOtherRound,
  recipeAt,
  recipeWhenFired,
} from '../records/rounds/former-recipes';
import { enteredAt } from '../records/shot-time';
import type { ChronographSession } from '../records/velocity/chronograph-session';
import { measuredWith } from '../records/velocity/velocity-of-rounds';
import { areRoundsSpent } from '../reloading/batch/spent-rounds';
import { findBatchRow } from '../reloading/batch/stored-batches';
import { boxByNow, boxesBy, boxLoadedSince, otherBoxesBy } from '../reloading/book/boxes';
import {
  cautionsAtHand,
  cautionsBeside,
  cautionsWithoutLoad,
  type RoundsCaution,
  toldBoxes,
} from '../reloading/book/rounds-at-hand';
import { isReadLater } from '../shared/read-later';
import { localDateOnly, nowIso } from '../shared/times';
import { measuredVelocityText } from '../shared/units';
import { capitalized } from '../shared/words';
import type { Choice } from '../ui/ChoiceRow';

// Rounds from an old box are shot with a load that has others by now. What they hit tells nothing of those.

type Fired = Pick<UsedSolutionSnapshot, 'load'>;

/** What the load may have had then. */
const recipesThen = (load: LoadProfile, at: string): Driven[] => [
  load,
  ...(load.formerRecipes ?? []).filter(({ until }) => until > at),
];

/** The boxes that a shot may have come from. A single one is named, too: the next one is compared with it. */
const boxesThen = (document: LocalData, { load }: Fired, at: string): Box[] =>
  // The first screen doesn't wait for years of batches.
  isReadLater(document.reloadBatches) ? [] : boxesBy(load, localDateOnly(new Date(at)), document);

/** A box that was named, or shot from, at a time. */
export interface NamedBox {
  id: string;
  since: string;
}

const lastShotOf = (document: LocalData, load: LoadProfile, at: string) =>
  lastOfDay(withRoundsAsKnown(document, document.calibration), at, (fired) => fired.load.id === load.id);

/** From which box the last shot of that day came. */
export function lastShotFrom(document: LocalData, load: LoadProfile, at: string): NamedBox | undefined {
  const last = lastShotOf(document, load, at);
  const id = last?.snapshot.fromBox?.id;
  return last && id ? { id, since: enteredAt(last) } : undefined;
}

/** Why the next rounds may be from another box: then their shooter says it anew. Empty where nothing speaks for that. */
export function whyNoMore(
  document: LocalData,
  load: LoadProfile,
  { id, since }: NamedBox,
  at: string,
): string {
  const name = isReadLater(document.reloadBatches) ? undefined : boxByNow(id, document)?.name;
  if (!name) return '';
  const newer = boxLoadedSince(load, since, localDateOnly(new Date(at)), document);
  if (newer && newer.id !== id) {
    return `“${newer.name}” was loaded since you chose “${name}”. Choose the rounds that you shoot now.`;
  }
  const last = document.calibration.shotEvents.at(-1);
  // Whoever names it all the same has more of them.
  return last && enteredAt(last) >= since && mustBeEmpty(document, id)
    ? `By your records, no rounds are left from “${name}”. Choose those that you shoot now.`
    : '';
}

/** What the load itself had is said by its place among its recipes. */
const isOfLoad = (said: string): boolean => /^\d+$/.test(said);

/** As the shooter says, or else as with the last shot of that day; undefined where the rounds were the load's. */
export function boxOfShot(document: LocalData, fired: Fired, at: string, said = ''): Box | undefined {
  const boxes = boxesThen(document, fired, at);
  const named = boxes.find(({ id }) => id === said);
  if (named || boxes.length === 0 || isOfLoad(said)) return named;
  const last = lastShotFrom(document, fired.load, at);
  if (last) {
    const isOver = whyNoMore(document, fired.load, last, at) !== '';
    return isOver ? undefined : boxes.find(({ id }) => id === last.id);
  }
  const load = lastShotOf(document, fired.load, at)?.snapshot.load;
  if (!load) return undefined;
  // Its rounds are the load's no more, so they lie in a box that has the same.
  const recipes = recipesThen(fired.load, at);
  return boxes.find(
    (box) => !isOtherRound(load, box) && recipes.every((recipe) => isOtherRound(recipe, box)),
  );
}

type Clicks = Pick<BallisticSolution, 'loadId' | 'calculatedAt'>;

/** Which rounds clicks are for, while others of their load may lie in a box; empty where none do. */
export function roundsOfClicks(document: LocalData, { loadId, calculatedAt }: Clicks): string {
  const load = document.loads.find(({ id }) => id === loadId);
  if (!load || isReadLater(document.reloadBatches)) return '';
  const other = otherBoxesBy(load, localDateOnly(), document).find(({ id }) => !isSpent(document, id));
  return other ? formerRoundText(recipeAt(load, calculatedAt), other) : '';
}

const isSpent = (document: LocalData, batchId: string): boolean => {
  const row = findBatchRow(document, batchId);
  return !!row && areRoundsSpent(row, document);
};

/** What was measured of a box, or else of rounds that are told like its own: with nearly as much powder, nobody has measured these. */
function measuredOfBox(load: LoadProfile, box: Box, { chronographSessions, rifles }: LocalData) {
  const sessions = chronographSessions.filter(
    (session) => session.loadId === load.id && lifecycleOf(session).state !== 'trashed',
  );
  const own = sessions.filter(({ fromBox }) => typeof fromBox === 'object' && fromBox.id === box.id);
  const isToldAlike = (session: ChronographSession) => {
    const rounds = recipeWhenFired(load, session);
    return rounds !== null && formerRoundText(rounds, load) === formerRoundText(box, load);
  };
  const telling = own.length > 0 ? own : sessions.filter(isToldAlike);
  return {
    measured: measuredWith(load, box, { chronographSessions: telling, rifles }),
    isOwn: own.length > 0,
  };
}

/** What the clicks don't know of the box that is being shot, and where its rounds become those of the load. */
export function otherRoundsNotice(
  document: LocalData,
  box: Box,
  { calculatedAt, inputs }: Clicks & Pick<BallisticSolution, 'inputs'>,
): { text: string; request?: FormRequest } | null {
  const load = activeLoad(document);
  if (!load) return null;
  const { settings } = document;
  const ofClicks = recipeAt(load, calculatedAt);
  const text = `These clicks are for ${formerRoundText(ofClicks, box)}, and “${box.name}” has ${formerRoundText(box, ofClicks)}.`;
  if (isReadLater(document.chronographSessions)) return { text };
  const { measured, isOwn } = measuredOfBox(load, box, document);
  if (measured) {
    const [fps, ofThese] = [measured.fps, inputs.muzzleVelocityFps].map((each) =>
      measuredVelocityText(each, settings),
    );
    return {
      text: `${text} ${capitalized(measured.by)} measured ${fps} with that, and these clicks count with ${ofThese}.`,
      request: goOnWith(load, box, measured),
    };
  }
  return { text: isOwn ? text : `${text} Nobody has measured how fast that is.` };
}

export const boxChoices = (document: LocalData, fired: Fired, at: string): Choice[] =>
  toldBoxes(
    boxesThen(document, fired, at).map((box) => ({
      value: box.id,
      label: [boxText(box, fired.load), mustBeEmpty(document, box.id) && 'none left']
        .filter(Boolean)
        .join(' · '),
    })),
    fired.load,
    document,
  );

/** What speaks against the next shot with the rifle and load in use, by what its shooter has said of the rounds. */
export function cautionsOfNextShot(document: LocalData, said: string | undefined): RoundsCaution[] {
  const inUse = roundsInUse(document);
  if (!inUse) return [];
  const load = activeLoad(document);
  if (!load) return cautionsWithoutLoad(inUse, document);
  // The box of an earlier shot is only likely: until somebody has said so, the next one may come from any.
  if (said === undefined) return cautionsAtHand(load, document);
  const box = boxOfShot(document, { load }, nowIso(), said)?.id ?? null;
  return [...cautionsAtHand(load, document, box), ...cautionsBeside(load, document, box)];
}

import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { UsedSolutionSnapshot } from '../calibration/ledger/ledger-types';
import { isMistake } from '../calibration/ledger/standing-shots';
import type { LocalData } from '../document/local-data';
import { activeLoad, roundsInUse } from '../records/active-pair';
import type { FormRequest } from '../records/form-requests';
import { goOnWith } from '../records/forms/go-on-with';
import type { Box } from '../records/rounds/boxes';
import { formerRoundText, isOtherRound, recipeAt } from '../records/rounds/former-recipes';
import { measuredWith } from '../records/velocity/velocity-of-rounds';
import { areRoundsSpent } from '../reloading/batch/spent-rounds';
import { findBatchRow } from '../reloading/batch/stored-batches';
import { isFromBox, otherBoxesBy } from '../reloading/book/boxes';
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

/** The boxes that a shot may have come from, where they have other rounds than the load may have had then. */
function otherBoxes(document: LocalData, { load }: Fired, at: string): Box[] {
  // The first screen doesn't wait for years of batches.
  if (isReadLater(document.reloadBatches)) return [];
  const formers = (load.formerRecipes ?? []).filter(({ until }) => until > at);
  return otherBoxesBy(load, localDateOnly(new Date(at)), document).filter((box) =>
    formers.every((former) => isOtherRound(former, box)),
  );
}

/** As the shooter says, or else as with the last shot of that day; undefined where the rounds were the load's. */
export function boxOfShot(
  document: LocalData,
  fired: Fired,
  at: string,
  said: string | undefined,
): Box | undefined {
  const boxes = otherBoxes(document, fired, at);
  if (boxes.length === 0 || said !== undefined) return boxes.find(({ id }) => id === said);
  const { calibration } = document;
  const day = localDateOnly(new Date(at));
  const last = calibration.shotEvents.findLast(
    ({ id, snapshot, usedAt }) =>
      snapshot.load.id === fired.load.id &&
      localDateOnly(new Date(usedAt)) === day &&
      !isMistake(calibration, id),
  );
  return last && boxes.find((box) => isFromBox(last.snapshot, box));
}

type Clicks = Pick<BallisticSolution, 'loadId' | 'calculatedAt'>;

/** Which rounds clicks are for, while others of their load may lie in a box; empty where none do. */
export function roundsOfClicks(document: LocalData, { loadId, calculatedAt }: Clicks): string {
  const load = document.loads.find(({ id }) => id === loadId);
  const other = load && otherBoxes(document, { load }, nowIso()).find(({ id }) => !isSpent(document, id));
  return other ? formerRoundText(recipeAt(load, calculatedAt), other) : '';
}

const isSpent = (document: LocalData, batchId: string): boolean => {
  const row = findBatchRow(document, batchId);
  return !!row && areRoundsSpent(row, document);
};

/** What the clicks don't know of the box that is being shot, and where its rounds become those of the load. */
export function otherRoundsNotice(
  document: LocalData,
  box: Box,
  { calculatedAt, inputs }: Clicks & Pick<BallisticSolution, 'inputs'>,
): { text: string; request?: FormRequest } | null {
  const load = activeLoad(document);
  if (!load) return null;
  const { chronographSessions: sessions, settings } = document;
  const ofClicks = recipeAt(load, calculatedAt);
  const text = `These clicks are for ${formerRoundText(ofClicks, box)}, and “${box.name}” has ${formerRoundText(box, ofClicks)}.`;
  if (isReadLater(sessions)) return { text };
  const measured = measuredWith(load, box, document);
  if (measured) {
    const [fps, ofThese] = [measured.fps, inputs.muzzleVelocityFps].map((each) =>
      measuredVelocityText(each, settings),
    );
    return {
      text: `${text} ${capitalized(measured.by)} measured ${fps} with that, and these clicks count with ${ofThese}.`,
      request: goOnWith(load, box, measured),
    };
  }
  const isOfBox = ({ fromBox }: (typeof sessions)[number]) =>
    typeof fromBox === 'object' && fromBox.id === box.id;
  return { text: sessions.some(isOfBox) ? text : `${text} Nobody has measured how fast that is.` };
}

export const boxChoices = (document: LocalData, fired: Fired, at: string): Choice[] =>
  toldBoxes(
    otherBoxes(document, fired, at).map((box) => ({
      value: box.id,
      label: `${box.name}: ${formerRoundText(box, fired.load)}`,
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

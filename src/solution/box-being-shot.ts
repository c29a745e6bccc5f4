import { isOfToday } from '../calibration/ledger/ledger-time';
import type { LocalData } from '../document/local-data';
import { type Box, boxQuestion } from '../records/boxes';
import { formerRoundText, isOtherRound } from '../records/former-recipes';
import { isReadLater } from '../shared/read-later';
import { nowIso } from '../shared/times';
import type { Choice } from '../ui/ChoiceRow';

/** The rounds that are fired now, where a load has boxes with others. */
interface RoundsBeingShot {
  choices: readonly Choice[];
  value: string;
  /** Only where its rounds aren't what the load has now: what they hit tells nothing of that. */
  box?: Box;
  /** What the clicks are for then. */
  clicksAreFor: string;
}

/** As the shooter says, or else as in the last shot today; null where there is no choice. */
export function roundsBeingShot(
  document: LocalData,
  loadId: string,
  said: string | undefined,
): RoundsBeingShot | null {
  const load = document.loads.find(({ id }) => id === loadId);
  // The first screen doesn't wait for years of batches.
  if (!load || isReadLater(document.reloadBatches)) return null;
  const question = boxQuestion(load, { createdAt: nowIso() }, document);
  if (!question) return null;
  const last = document.calibration.shotEvents.findLast(
    ({ snapshot, usedAt }) => snapshot.load.id === loadId && isOfToday(usedAt),
  )?.snapshot.load;
  const others = question.boxes.filter((box) => isOtherRound(load, box));
  const box = others.find((each) =>
    said === undefined ? last && !isOtherRound(last, each) : each.id === said,
  );
  return {
    choices: question.choices.filter(({ value }) => value !== 'unknown'),
    value: box?.id ?? said ?? 'load',
    box,
    clicksAreFor: box ? formerRoundText(load, box) : '',
  };
}

import { LEAST_MISS_MOA } from '../../../ballistics/group-centre';
import { howToZero, type MissingClicks } from '../../../ballistics/missing-at-zero';
import { localDateOnly } from '../../../shared/times';
import { findShot } from '../../ledger/ledger-lookup';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { resultByNow } from '../../ledger/standing-shots';
import { sightingByNow } from '../scope/sighting';
import { togetherAtZero, type ZeroResult, zeroResults } from './zero-results';
import { isSaidSince, scalesSet, type Zeroing } from './zeroing';

/** Whether the result that a word on the zero was said by tells of another hit or load by now, or of none. */
export function isSaidByWrong(ledger: CalibrationLedger, { saidBy = '' }: Pick<Zeroing, 'saidBy'>): boolean {
  const said = ledger.dopeObservations.find(({ id }) => id === saidBy);
  const fired = said && findShot(ledger, said.shotEventId);
  if (!fired || !said.observedCorrection) return false;
  const before = said.observedCorrection;
  const byNow = resultByNow(ledger, saidBy);
  const now = byNow?.observation.observedCorrection;
  return (
    !now ||
    byNow.shot.snapshot.load.id !== fired.snapshot.load.id ||
    (['elevation', 'wind'] as const).some(
      (axis) => Math.abs(now[axis].moa - before[axis].moa) > LEAST_MISS_MOA,
    )
  );
}

export const zeroAgain = (zeroDistanceM: number): string =>
  `The result that you zeroed by was corrected: shoot ${zeroDistanceM} m again.`;

/** What the owner has said of the zero since this shot, or of its scope on another rifle. */
export const wordSince = <Known extends Zeroing>(
  zeroings: readonly Known[],
  shot: UsedSolutionShotEvent,
): Known | undefined => {
  const { rifle, load } = shot.snapshot;
  const set = scalesSet(zeroings, rifle);
  return zeroings.findLast(
    (said) =>
      (said === set || (said.rifleId === rifle.id && said.loadId === load.id)) && isSaidSince(said, shot),
  );
};

/** The results at the zero with the load of this shot, while the rifle was as it was then, that nothing was said since; the latest last. */
const zeroResultsSaid = (
  ledger: CalibrationLedger,
  zeroings: readonly Zeroing[],
  recorded: UsedSolutionShotEvent,
): ZeroResult[] => {
  const known = findShot(ledger, recorded.id) ?? recorded;
  const { rifle, load } = known.snapshot;
  return zeroResults(ledger, rifle.id, sightingByNow(known)).filter(
    ({ shot }) => shot.snapshot.load.id === load.id && !wordSince(zeroings, shot),
  );
};

/** By the clock of its phone, one of before may look like the last. */
export const lastZeroResult = (...known: Parameters<typeof zeroResultsSaid>): ZeroResult | undefined =>
  zeroResultsSaid(...known).at(-1);

/** One group may be chance: what it asks for is told beside all others. */
export const UNSAVED = 'Dial nothing by it yet: save the result, and read here what to dial next.';

/** Said of a group at the zero that isn't saved yet, where earlier ones may make something else of it; empty for any other. */
export function besideEarlierAtZero(...known: Parameters<typeof zeroResultsSaid>): string {
  const [, , { id, usedAt }] = known;
  const last = zeroResultsSaid(...known).at(-1);
  return last && last.shot.id !== id && last.shot.usedAt < usedAt ? UNSAVED : '';
}

/**
 * What a saved result says of the zero, with its shooter's answers in it and beside earlier groups there; undefined where it isn't the last
 * word on that.
 */
export function savedAtZero(...known: Parameters<typeof zeroResultsSaid>): MissingClicks | undefined {
  const results = zeroResultsSaid(...known);
  const last = results.at(-1);
  if (!last || last.shot.id !== known[2].id) return undefined;
  const [firedOn, enteredOn] = [last.shot.usedAt, last.observation.observedAt].map((at) =>
    localDateOnly(new Date(at)),
  );
  return {
    ...togetherAtZero(results)!.missingClicks,
    ...(firedOn !== enteredOn && { isOfEarlierDay: true }),
  };
}

/** What a saved result asks for at the zero. Once the scope was turned since that shot, its clicks are none to dial. */
export function whatToDoAtZero(
  ledger: CalibrationLedger,
  zeroings: readonly Zeroing[],
  shot: UsedSolutionShotEvent,
): string {
  const word = wordSince(zeroings, shot);
  if (!word) {
    const missing = savedAtZero(ledger, zeroings, shot);
    return missing ? howToZero(missing) : '';
  }
  const isOfThis = resultByNow(ledger, word.saidBy ?? '')?.shot.id === shot.id;
  const last = lastZeroResult(ledger, zeroings, shot);
  const isShotSince = !!last && last.shot.usedAt > word.at;
  return isOfThis && !isShotSince && isSaidByWrong(ledger, word)
    ? zeroAgain(shot.snapshot.calculation.inputs.zeroDistanceM)
    : '';
}

import { LEAST_MISS_MOA } from '../../ballistics/group-centre';
import { howToZero, isHitAtZero } from '../../ballistics/missing-at-zero';
import { mountedOn } from '../../records/mounted';
import { localDateOnly } from '../../shared/times';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import { effectiveObservationForShot } from '../ledger/shot-results';
import { togetherAtZero, type ZeroResult, zeroResults } from './zero-results';
import { isSaidSince, scalesSet, type Zeroing } from './zeroing';

const saidByOf = ({ dopeObservations }: CalibrationLedger, { saidBy }: Pick<Zeroing, 'saidBy'>) =>
  saidBy ? dopeObservations.find(({ id }) => id === saidBy) : undefined;

/** Whether the result that a word on the zero was said by tells of another hit by now, or of none. */
export function isSaidByWrong(ledger: CalibrationLedger, word: Pick<Zeroing, 'saidBy'>): boolean {
  const said = saidByOf(ledger, word);
  if (!said?.observedCorrection) return false;
  const before = said.observedCorrection;
  const now = effectiveObservationForShot(ledger, said.shotEventId)?.observedCorrection;
  return (
    !now ||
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
  { snapshot: { rifle, load, calculation } }: UsedSolutionShotEvent,
): ZeroResult[] =>
  zeroResults(ledger, rifle.id, { ...calculation.inputs, ...mountedOn(rifle) }).filter(
    ({ shot }) => shot.snapshot.load.id === load.id && !wordSince(zeroings, shot),
  );

/** By the clock of its phone, one of before may look like the last. */
export const lastZeroResult = (...known: Parameters<typeof zeroResultsSaid>): ZeroResult | undefined =>
  zeroResultsSaid(...known).at(-1);

/** One group may be chance: what it asks for is told beside all others. */
export const UNSAVED = 'Dial nothing by it yet: save the result, and read here what to dial next.';

/** What earlier groups at the zero make of what this shot's own asks for there; empty where that stands by itself. */
export function besideEarlierAtZero(...known: Parameters<typeof zeroResultsSaid>): string {
  const [, , { id, usedAt }] = known;
  const results = zeroResultsSaid(...known);
  const last = results.at(-1);
  if (last?.shot.id === id) return togetherAtZero(results) === last ? '' : whatToDoAtZero(...known);
  return last && last.shot.usedAt < usedAt ? UNSAVED : '';
}

const UNLESS_SINCE = 'If the scope was zeroed or changed since that day, leave it as it is.';

/** What a saved result asks for at the zero. Once the scope was turned since that shot, its clicks are none to dial. */
export function whatToDoAtZero(
  ledger: CalibrationLedger,
  zeroings: readonly Zeroing[],
  shot: UsedSolutionShotEvent,
): string {
  const word = wordSince(zeroings, shot);
  const results = zeroResultsSaid(ledger, zeroings, shot);
  const last = results.at(-1);
  if (!word) {
    if (last?.shot.id !== shot.id) return '';
    const { missingClicks } = togetherAtZero(results)!;
    const toDo = howToZero(missingClicks);
    const [firedOn, enteredOn] = [shot.usedAt, last.observation.observedAt].map((at) =>
      localDateOnly(new Date(at)),
    );
    return toDo && !isHitAtZero(missingClicks) && firedOn !== enteredOn ? `${toDo} ${UNLESS_SINCE}` : toDo;
  }
  const isOfThis = saidByOf(ledger, word)?.shotEventId === shot.id;
  const isShotSince = !!last && last.shot.usedAt > word.at;
  return isOfThis && !isShotSince && isSaidByWrong(ledger, word)
    ? zeroAgain(shot.snapshot.calculation.inputs.zeroDistanceM)
    : '';
}

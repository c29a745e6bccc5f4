import { isHitAtZero } from '../../ballistics/missing-at-zero';
import { stillHasBarrel } from '../../records/barrel';
import { mountedOn } from '../../records/mounted';
import type { UsedSolutionShotEvent } from '../ledger/ledger-types';
import { flightLedger } from './flight-ledger';
import { isSaidByWrong } from './said-by-result';
import { isSameRound } from './same-round';
import { knownZeroings, type Zeroed } from './shown-zeroings';
import { isSameSighting } from './sighting';
import { zeroResults } from './zero-results';
import { scalesSet } from './zeroing';

/**
 * The zero that a load was known to hit at when this shot was fired: what it missed by beyond that is its flight's, whatever became
 * of the scope since. Null where nobody knew, and with another barrel, which gives it another flight.
 */
export function formerZero(document: Zeroed, shot: UsedSolutionShotEvent): string | null {
  const { rifle, load, calculation } = shot.snapshot;
  const now = document.rifles.find(({ id }) => id === rifle.id);
  if (!now || !stillHasBarrel(rifle, now)) return null;
  const sighting = { ...calculation.inputs, ...mountedOn(rifle) };
  const result = zeroResults(flightLedger(document), rifle.id, sighting).findLast(
    ({ shot: { usedAt, snapshot } }) =>
      usedAt < shot.usedAt && snapshot.load.id === load.id && isSameRound(snapshot.load, load),
  );
  const words = knownZeroings(document)
    .flatMap((word) => [...(word.replaced ?? []), word])
    .filter(({ at }) => at < shot.usedAt && at > (result?.shot.usedAt ?? ''));
  const set = scalesSet(words, rifle);
  const word = words.findLast(
    (said) =>
      said.rifleId === rifle.id &&
      said.loadId === load.id &&
      said.at >= (set?.at ?? '') &&
      isSameSighting(said, sighting),
  );
  const isKnown = word
    ? !isSaidByWrong(document.calibration, word)
    : !set && !!result && isHitAtZero(result.missingClicks);
  return isKnown ? `${set?.at ?? ''} ${calculation.inputs.zeroDistanceM}` : null;
}

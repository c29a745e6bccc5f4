import { fieldTimeOf } from '../../../document/items/fields';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData } from '../../../document/local-data';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { effectiveObservationForShot } from '../../ledger/shot-results';
import { asKnownNow, flightLedger } from '../flight-ledger';
import { isSameRound } from '../learned/same-round';
import { lastShotWithOther, sightingOf, type ZeroedPair } from '../scope/sighting';
import { knownZeroings, type Zeroed } from './shown-zeroings';
import { isSightedSo } from './zero-results';
import { type KnownZeroing, scalesSet, toldZeroings, type Zeroing } from './zeroing';

/** Since when the rifle surely has its zero: what was shot before may count from another one. */
export const zeroedAt = (document: Zeroed, solution: ZeroedPair): string =>
  lastOf(knownZeroing(document, solution), document, solution);

/**
 * Since when a word that the scope wasn’t zeroed may still be true. Whoever changes the zero distance of a rifle’s record says that it is
 * zeroed there, also where that is the one of before.
 */
export function heldSince(document: Zeroed, solution: ZeroedPair): string {
  const rifle = document.rifles.find(({ id }) => id === solution.rifleId);
  return [zeroedAt(document, solution), rifle ? fieldTimeOf(rifle, 'zero') : ''].sort().at(-1)!;
}

/** The same sideways: what missed only up or down speaks for a scope that was turned up or down. */
export const zeroedSidewaysAt = (document: Zeroed, solution: ZeroedPair): string => {
  const words = knownZeroings(document).filter(({ shownBy }) => shownBy?.missed?.missingClicks.wind !== 0);
  return lastOf(scalesSet(words, rifleOf(document, solution)), document, solution);
};

/** Since when what loads did at the zero counts, as long as nobody says that the scope was turned. */
export const zeroSaidAt = (document: Zeroed, solution: ZeroedPair): string =>
  lastOf(saidZeroing(document, solution), document, solution);

function lastOf(zeroing: Zeroing | undefined, document: Zeroed, solution: ZeroedPair): string {
  const shot = lastShotWithOther(
    asKnownNow(document, document.calibration),
    solution.rifleId,
    sightingOf(document, solution),
  );
  return [zeroing?.at ?? '', shot].sort().at(-1) ?? '';
}

export const rifleOf = ({ rifles }: Pick<LocalData, 'rifles'>, { rifleId }: Pick<ZeroedPair, 'rifleId'>) =>
  rifles.find(({ id }) => id === rifleId) ?? { id: rifleId };

/** By words alone. */
export const saidZeroing = (document: Zeroed, solution: ZeroedPair): KnownZeroing | undefined =>
  scalesSet(toldZeroings(document), rifleOf(document, solution));

/** Also by shots that only a turned scope explains. */
export const knownZeroing = (document: Zeroed, solution: ZeroedPair): KnownZeroing | undefined =>
  scalesSet(knownZeroings(document), rifleOf(document, solution));

/** Whether results with any load of the rifle count from this zero: a scope that was turned ends them all. */
export function hasResultsSinceZeroed(
  document: Zeroed & Pick<LocalData, 'loads'>,
  solution: ZeroedPair,
): boolean {
  const { rifleId } = solution;
  const ledger = flightLedger(document);
  const since = zeroSaidAt(document, solution);
  const sighting = sightingOf(document, solution);
  const isStillLoaded = ({ snapshot }: UsedSolutionShotEvent) =>
    document.loads.some(
      (load) =>
        load.id === snapshot.load.id && isPersonalItemVisible(load) && isSameRound(snapshot.load, load),
    );
  return ledger.shotEvents.some(
    (shot) =>
      shot.usedAt > since &&
      isSightedSo(shot, rifleId, sighting) &&
      isStillLoaded(shot) &&
      !!effectiveObservationForShot(ledger, shot.id)?.observedCorrection,
  );
}

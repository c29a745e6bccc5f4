import type { LocalData } from '../../document/local-data';
import { withPair } from '../../records/active-pair';
import type { Pair } from '../profiles/calibrated-values';
import { isPairInUse } from '../range-day/pair-warning';
import { proposalCards } from './card';

/** The rifles and loads that aren't in use, and whose calibration waits for its decision. */
export function decisionsElsewhere(document: LocalData): Pair[] {
  const { calibration, rifles, loads } = document;
  const proposed = new Set(calibration.calibrationProposals.map(({ baseProfile }) => baseProfile.loadId));
  return loads.flatMap((load) => {
    const rifle = rifles.find(({ id }) => id === load.rifleId);
    const pair = { rifleId: load.rifleId, loadId: load.id };
    const isElsewhere = proposed.has(load.id) && !isPairInUse(document, pair);
    return rifle &&
      isElsewhere &&
      isPairInUse(withPair(document, pair), pair) &&
      proposalCards(calibration, { rifle, load }, document).some(({ isDue }) => isDue)
      ? { rifle, load }
      : [];
  });
}

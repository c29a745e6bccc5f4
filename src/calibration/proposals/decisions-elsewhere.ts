import type { LocalData } from '../../document/local-data';
import { isPairInUse } from '../../records/names/pair-name';
import type { Pair } from '../profiles/calibrated-values';
import { usablePair } from '../range-day/pair-warning';
import { proposalCards } from './card';

/** The rifles and loads that aren't in use, and whose calibration waits for its decision. */
export function decisionsElsewhere(document: LocalData): Pair[] {
  const { calibration, loads } = document;
  const proposed = new Set(calibration.calibrationProposals.map(({ baseProfile }) => baseProfile.loadId));
  return loads.flatMap((load) => {
    const ids = { rifleId: load.rifleId, loadId: load.id };
    const isElsewhere = proposed.has(load.id) && !isPairInUse(document, ids);
    const pair = isElsewhere && usablePair(document, ids);
    return pair && proposalCards(calibration, pair, document).some(({ isDue }) => isDue) ? pair : [];
  });
}

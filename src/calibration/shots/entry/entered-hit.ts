import type { SeenGroup } from '../../../ballistics/group-centre';
import type { DopeObservation, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { readEvidence } from './observed-evidence';
import { type ResultEntries, readResultEntries } from './result-entries';

/** Where a group went, and which dial would have centred it, saved or not. */
export interface SeenHit extends Pick<DopeObservation, 'rawEvidence' | 'observedCorrection'> {
  group?: SeenGroup;
}

/** What a result will say of that; null where the save will say what can't be read. */
export function enteredHit(shot: UsedSolutionShotEvent, entries: ResultEntries): SeenHit | null {
  try {
    const { evidence, group } = readResultEntries(entries, shot);
    const { rawEvidence, observedCorrection } = readEvidence(shot, evidence);
    return { rawEvidence, observedCorrection, group };
  } catch {
    return null;
  }
}

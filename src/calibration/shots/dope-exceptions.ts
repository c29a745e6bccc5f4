import type { LocalData } from '../../document/local-data';
import { rememberedFor } from '../../shared/remembered';
import { NO_ZERO_FROM_TRACKING } from '../../targets/calibration/tracking-sheet';
import { observationsOf } from '../ledger/ledger-lookup';
import {
  contradictedResults,
  disputedResults,
  effectiveObservationForShot,
  isOfOtherRounds,
} from '../ledger/shot-results';
import { dopeRecordId, isRecordOf } from './entry/save-result';
import { openTwice } from './flight-ledger';
import { isTurretTest, turretTests } from './turret-tests';

// A flat record outlives the result that it was made of, and then gives no clicks.

/** Why a flat record gives no clicks, in a word or two and whole. */
interface Exception {
  brief: string;
  text: string;
}

export type Results = Pick<
  LocalData,
  'calibration' | 'dopeRecords' | 'targetPhotoWorkspace' | 'confirmedChanges'
>;

const DISPUTED: Exception = {
  brief: 'doesn’t count: two phones differ',
  text: 'Two phones entered different results of this shot. The other one counts, because it reached the server first. If this one is true, press CORRECT RESULT and enter it.',
};
const SETTLED: Exception = {
  brief: 'another result counts',
  text: 'Another result of this shot counts. IMMUTABLE DOPE HISTORY tells of it.',
};
const CORRECTED: Exception = {
  brief: 'corrected',
  text: 'The result of this shot was corrected since. IMMUTABLE DOPE HISTORY tells of it.',
};
const OTHER_ROUNDS: Exception = {
  brief: 'other rounds',
  text: 'It was shot with other rounds than its load’s. IMMUTABLE DOPE HISTORY tells which.',
};
const PERHAPS_TWICE: Exception = {
  brief: 'perhaps entered twice',
  text: 'Another result may be of the same shots. Until you say on the DOPE page whether it is, both count as one group.',
};
const TURRET_TEST: Exception = { brief: 'scope tracking', text: NO_ZERO_FROM_TRACKING };

/** The records whose results were corrected: somebody had made them their own, or took them out of Trash again. */
function correctedRecords({ calibration, dopeRecords }: Results): string[] {
  const known = new Map(dopeRecords.map((record) => [record.id, record]));
  const corrections = calibration.dopeObservations.filter((result) => result.supersedesObservationId);
  return [...new Set(corrections.map(({ shotEventId }) => shotEventId))].flatMap((shotEventId) => {
    const ids = observationsOf(calibration, shotEventId).map(({ id }) => dopeRecordId(id));
    const ofShot = ids.filter((id) => known.has(id));
    const now = effectiveObservationForShot(calibration, shotEventId);
    // A correction may stand in the record that the wrong result had.
    return now?.rawEvidence.method === 'measured_impact'
      ? ofShot.slice(0, -1)
      : ofShot.filter((id) => !now?.observedCorrection || !isRecordOf(now, known.get(id)!));
  });
}

/** By the record's id: lists of years ask for each of theirs. */
export const exceptionsIn = rememberedFor(
  ['calibration', 'dopeRecords', 'targetPhotoWorkspace', 'confirmedChanges'],
  (document: Results): ReadonlyMap<string, Exception> => {
    const { shotEvents, dopeObservations, legacyEvidence } = document.calibration;
    const sheets = turretTests(document);
    const tried = shotEvents.filter((shot) => isTurretTest(sheets, document.calibration, shot));
    const tests = new Set(tried.map(({ id }) => id));
    const ofOthers = dopeObservations.filter(({ shotEventId }) =>
      isOfOtherRounds(document.calibration, shotEventId),
    );
    const ofTurret = dopeObservations.filter(({ shotEventId }) => tests.has(shotEventId));
    const disputed = new Set(disputedResults(document.calibration).map(({ shot }) => shot.id));
    const twice = openTwice(document).map(({ again }) => again.observation);
    return new Map([
      ...twice.map(({ id }) => [dopeRecordId(id), PERHAPS_TWICE] as const),
      ...ofOthers.map(({ id }) => [dopeRecordId(id), OTHER_ROUNDS] as const),
      ...correctedRecords(document).map((id) => [id, CORRECTED] as const),
      ...ofTurret.map(({ id }) => [dopeRecordId(id), TURRET_TEST] as const),
      ...contradictedResults(legacyEvidence).map(
        ({ id, shotEventId }) => [dopeRecordId(id), disputed.has(shotEventId) ? DISPUTED : SETTLED] as const,
      ),
    ]);
  },
);

/** Why another result counts in place of a flat record's, in whole sentences; undefined where its own does. */
export function whyNotCounting(document: Results, recordId: string): string | undefined {
  const exception = exceptionsIn(document).get(recordId);
  return exception === TURRET_TEST ? undefined : exception?.text;
}

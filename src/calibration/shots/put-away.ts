import type { Notice } from '../../core/asking';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import { observationsOf } from '../ledger/ledger-lookup';
import type {
  CalibrationLedger,
  CalibrationRangeDay,
  EvidenceRole,
  RangeDayRow,
} from '../ledger/ledger-types';
import { effectiveObservationForShot, isOfOtherRounds } from '../ledger/shot-results';
import { shotOfRow } from '../ledger/standing-shots';
import { dopeRecordId, isRecordOf } from './entry/save-result';

type Results = Pick<LocalData, 'calibration' | 'dopeRecords'>;

/** What the shots tell whoever calculates: a result that its owner has put away, or that was shot with other rounds, stays in the history only. */
export const toldLedger = ({
  calibration,
  dopeRecords,
}: Pick<LocalData, 'calibration' | 'dopeRecords'>): CalibrationLedger =>
  withoutPutAway(dopeRecords)(calibration);

const withoutPutAway = remembered((records: LocalData['dopeRecords']) => {
  const ids = records.map(({ id }) => id);
  const writtenAt = new Map(records.map(({ id, createdAt }) => [id, createdAt]));
  const visible = new Set(records.filter(isPersonalItemVisible).map(({ id }) => id));
  return remembered((ledger: CalibrationLedger): CalibrationLedger => {
    // The register still names a record that was deleted for good.
    const known = new Set([...ledger.legacyEvidence.map(({ sourceRecordId }) => sourceRecordId), ...ids]);
    const shotEvents = ledger.shotEvents.filter(({ id }) => {
      const result = effectiveObservationForShot(ledger, id);
      if (isOfOtherRounds(ledger, id)) return false;
      if (!result?.observedCorrection) return true;
      // Earlier releases wrote none of clicks to the centre: that of an impact before them is another result's.
      const isOfResult = (recordId: string) =>
        result.rawEvidence.method === 'measured_impact' ||
        isRecordOf(result, { id: recordId, createdAt: writtenAt.get(recordId) });
      const own = observationsOf(ledger, id)
        .map((observation) => dopeRecordId(observation.id))
        .filter(isOfResult);
      return own.some((recordId) => visible.has(recordId)) || !own.some((recordId) => known.has(recordId));
    });
    return shotEvents.length < ledger.shotEvents.length ? { ...ledger, shotEvents } : ledger;
  });
});

/** Why a Range Day can't go on: what its owner has thrown away would still decide, or quietly decide no more. */
export function putAwayRefusal(
  document: Results,
  day: CalibrationRangeDay | null | undefined,
  role: EvidenceRole,
): Notice | null {
  const told = toldLedger(document);
  const isPutAway = ({ id, evidenceRole }: RangeDayRow) =>
    evidenceRole === role && !!shotOfRow(document.calibration, id) && !shotOfRow(told, id);
  const row = day?.rows.find(isPutAway);
  return row
    ? {
        title: 'A result was put away',
        message: `The DOPE record of ${row.distanceM} m is in Trash or in the archive. Restore it in My Workspace if its result is true. If not, press CORRECT RESULT on the DOPE page.`,
      }
    : null;
}

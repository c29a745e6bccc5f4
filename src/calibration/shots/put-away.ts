import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import { observationsOf } from '../ledger/ledger-lookup';
import type { CalibrationLedger } from '../ledger/ledger-types';
import { effectiveObservationForShot } from '../ledger/shot-results';
import { dopeRecordId } from './save-result';

/** What the shots tell whoever calculates: a result that its owner has put away stays in the history only. */
export const toldLedger = ({
  calibration,
  dopeRecords,
}: Pick<LocalData, 'calibration' | 'dopeRecords'>): CalibrationLedger =>
  withoutPutAway(dopeRecords)(calibration);

const withoutPutAway = remembered((records: LocalData['dopeRecords']) => {
  const visible = new Set(records.filter(isPersonalItemVisible).map(({ id }) => id));
  return remembered((ledger: CalibrationLedger): CalibrationLedger => {
    // The register still names a record that was deleted for good.
    const known = new Set(ledger.legacyEvidence.map(({ sourceRecordId }) => sourceRecordId));
    const shotEvents = ledger.shotEvents.filter(({ id }) => {
      // Only a measured impact has a record beside it.
      if (effectiveObservationForShot(ledger, id)?.rawEvidence.method !== 'measured_impact') return true;
      const ids = observationsOf(ledger, id).map((observation) => dopeRecordId(observation.id));
      return ids.some((recordId) => visible.has(recordId)) || !ids.some((recordId) => known.has(recordId));
    });
    return shotEvents.length < ledger.shotEvents.length ? { ...ledger, shotEvents } : ledger;
  });
});

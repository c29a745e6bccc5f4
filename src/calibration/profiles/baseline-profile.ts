import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { recordFingerprint } from '../../shared/record-integrity';
import { nowIso } from '../../shared/times';
import type { CalibrationLedger, CalibrationProfileVersion } from '../ledger/ledger-types';
import { createCalibrationProfileVersion, currentCalibrationProfileHead } from '../ledger/profile-versions';
import { type CalculatorKey, type CalculatorValues, calculatorValuesOf } from './calculator-values';
import { calibratedValues, isSameValue } from './calibrated-values';

/**
 * The profile version that a calculation for this pair stands on, whether it is given as recorded or as calibrated:
 * the head while that still says what is calculated with, else a snapshot that follows it. The id of a snapshot comes
 * from its content, so the same values are the same version at any time.
 */
export function baselineCalibrationProfileVersion(
  ledger: CalibrationLedger,
  rifle: RifleProfile,
  load: LoadProfile,
  createdAt: string = nowIso(),
): CalibrationProfileVersion {
  const { calibrated, readAnew } = calibratedValues(ledger, rifle, load);
  const values = { ...calculatorValuesOf(rifle, load), ...calibrated } as CalculatorValues;
  const head = currentCalibrationProfileHead(ledger, rifle.id, load.id);
  if (head && isSaidBy(head, values)) return head;
  const content = {
    rifleId: rifle.id,
    loadId: load.id,
    ...(head && { parentVersionId: head.id }),
    // Its value may be read anew once more: by this, the next calibration knows what it came after.
    ...(readAnew[0] && { sourceProposalId: readAnew[0].proposalId }),
    values: { ...values },
  };
  const id = `profile-${recordFingerprint(content).slice(-8)}`;
  const stored = ledger.profileVersions.find((version) => version.id === id);
  const reason = 'Immutable snapshot of the current rifle/load calculator profile.';
  return stored ?? createCalibrationProfileVersion({ ...content, id, createdAt, reason });
}

/** A value that a version doesn't hold is the record's own. */
function isSaidBy({ values: said }: CalibrationProfileVersion, values: CalculatorValues): boolean {
  return Object.entries(values).every(
    ([key, value]) => (said[key as CalculatorKey] ?? null) === null || isSameValue(said[key], value),
  );
}

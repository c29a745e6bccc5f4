import { workingBcG7 } from '../ballistics/firing-solution-inputs';
import type { ClickUnit, LoadProfile, RifleProfile } from '../records/record-types';
import { recordFingerprint } from '../shared/record-integrity';
import { nowIso } from '../shared/times';
import type { CalibrationLedger, CalibrationProfileVersion } from './ledger-types';
import { createCalibrationProfileVersion, currentCalibrationProfileHead } from './profile-versions';

/** What a rifle and its load give the calculator, and what a profile version can give in their place. */
export interface CalculatorValues {
  muzzleVelocityFps: number;
  bcG7: number;
  zeroDistanceM: number;
  sightHeightMm: number;
  clickUnit: ClickUnit;
  clickValue: number;
}

export function calculatorValuesOf(rifle: RifleProfile, load: LoadProfile): CalculatorValues {
  return {
    muzzleVelocityFps: load.muzzleVelocityFps,
    bcG7: workingBcG7(load),
    zeroDistanceM: rifle.zeroDistanceM,
    sightHeightMm: rifle.sightHeightMm,
    clickUnit: rifle.clickUnit,
    clickValue: rifle.clickValue,
  };
}

/**
 * The profile version that a calculation stands on: the one in force or, before any calibration, a snapshot of
 * the calculator values. Its id comes from those values, so the same values are the same version at any time.
 */
export function baselineCalibrationProfileVersion(
  ledger: CalibrationLedger,
  rifle: RifleProfile,
  load: LoadProfile,
  createdAt: string = nowIso(),
): CalibrationProfileVersion {
  const head = currentCalibrationProfileHead(ledger, rifle.id, load.id);
  if (head) return head;
  const content = { rifleId: rifle.id, loadId: load.id, values: { ...calculatorValuesOf(rifle, load) } };
  const id = `profile-${recordFingerprint(content).slice(-8)}`;
  const stored = ledger.profileVersions.find((version) => version.id === id);
  const reason = 'Immutable snapshot of the current rifle/load calculator profile.';
  return stored ?? createCalibrationProfileVersion({ ...content, id, createdAt, reason });
}

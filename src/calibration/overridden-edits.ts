import type { LoadProfile, RifleProfile } from '../records/record-types';
import { textOf } from '../shared/stored-values';
import { type CalculatorValues, calculatorValuesOf } from './baseline-profile';
import type { CalibrationLedger } from './ledger-types';
import { profileEventsOf } from './profile-versions';

/** A value that the user has changed in the record, while the applied profile still decides the solution. */
export interface OverriddenEdit {
  key: keyof CalculatorValues;
  label: string;
  recordValue: number | string;
  /** The value the solution is calculated with. */
  profileValue: number | string;
}

const FIELDS: readonly [key: keyof CalculatorValues, label: string][] = [
  ['muzzleVelocityFps', 'Muzzle velocity'],
  ['bcG7', 'G7 BC'],
  ['zeroDistanceM', 'Zero distance'],
  ['sightHeightMm', 'Sight height'],
  ['clickUnit', 'Click unit'],
  ['clickValue', 'Click value'],
];

/**
 * The edits that don't reach the solution. `calibrated` is the pair with the applied profile laid over it. A
 * value that differs only because the calibration changed it is no edit.
 */
export function listOverriddenEdits(
  ledger: CalibrationLedger,
  recorded: { rifle: RifleProfile; load: LoadProfile },
  calibrated: { rifle: RifleProfile; load: LoadProfile },
): OverriddenEdit[] {
  const [firstApplied] = profileEventsOf(ledger, recorded.rifle.id, recorded.load.id);
  const proposal = ledger.calibrationProposals.find(({ id }) => id === firstApplied?.proposalId);
  if (!proposal) return [];
  // The first calibration started from the record itself, so its base tells what the record held then.
  const before = proposal.baseProfile.values;
  const recordValues = calculatorValuesOf(recorded.rifle, recorded.load);
  const profileValues = calculatorValuesOf(calibrated.rifle, calibrated.load);
  const edits: OverriddenEdit[] = [];
  for (const [key, label] of FIELDS) {
    const recordValue = recordValues[key];
    const profileValue = profileValues[key];
    const isEdited = textOf(recordValue) !== textOf(before[key]);
    if (isEdited && recordValue !== profileValue) edits.push({ key, label, recordValue, profileValue });
  }
  return edits;
}

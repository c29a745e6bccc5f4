/*
 * Lays the values of a calibration profile version over a rifle and its load and returns the
 * resulting pair with its provenance. The pairing is checked first; then each number is taken from
 * the version, kept from the record or refused by one shared range check. Fingerprints of the pair
 * before and after show whether either record came out different. The rifle and load passed in are
 * not changed.
 */
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { immutableSnapshot, recordFingerprint } from '../../shared/record-integrity';
import { firstSet, numberOrNull } from '../../shared/stored-values';
import type { CalibrationProfileVersion } from '../ledger/ledger-types';
import type { CalculatorKey } from './calculator-values';

/**
 * The click unit is matched against its two names and has no range. With any other key added to
 * the calculator's, the bounds below don't compile until they cover it, but the list of keys above
 * has to be extended by hand.
 */
type NumberKey = Exclude<CalculatorKey, 'clickUnit'>;

/** The order in which the applied keys are listed. */
const VALUE_KEYS: readonly CalculatorKey[] = [
  'zeroDistanceM',
  'sightHeightMm',
  'clickUnit',
  'clickValue',
  'bcG7',
  'muzzleVelocityFps',
];

/**
 * Both ends are allowed: a sight height of 0 passes, while a click value of 0 lies below its
 * minimum and is refused.
 */
const BOUNDS: Readonly<Record<NumberKey, readonly [min: number, max: number]>> = {
  zeroDistanceM: [1, 1000],
  sightHeightMm: [0, 200],
  clickValue: [0.000001, 10],
  bcG7: [0.05, 0.9],
  muzzleVelocityFps: [300, 5000],
};

/** A version, or a candidate shaped like one. */
export type ApplicableProfile = Pick<
  CalibrationProfileVersion,
  'id' | 'fingerprint' | 'rifleId' | 'loadId' | 'sourceProposalId' | 'values'
>;

export interface AppliedCalibrationProfile {
  rifle: RifleProfile;
  load: LoadProfile;
  provenance: {
    profileVersionId: string;
    profileFingerprint: string;
    sourceProposalId: string | null;
    /**
     * The source fingerprints are of the records as passed in, the effective ones of the records
     * after the values were laid over them.
     */
    sourceRifleFingerprint: string;
    sourceLoadFingerprint: string;
    effectiveRifleFingerprint: string;
    effectiveLoadFingerprint: string;
    /**
     * Goes by the keys present in the version, so a key that holds null is listed although the
     * record's own value was used.
     */
    appliedKeys: readonly CalculatorKey[];
  };
}

/** The rifle and load that the calculator sees. The stored records keep what the user entered. */
export function applyCalibrationProfileVersion(
  rifle: RifleProfile,
  load: LoadProfile,
  version: ApplicableProfile,
): AppliedCalibrationProfile {
  if (load.rifleId !== rifle.id) throw new Error('The load does not belong to the supplied rifle.');
  // Both ids must match, since values found for one pair say nothing about another.
  if (version.rifleId !== rifle.id || version.loadId !== load.id) {
    throw new Error('The applied calibration profile does not match this rifle/load pair.');
  }
  const { values } = version;
  // An unknown unit is not refused as a bad number is: 'MOA' leaves the rifle's own unit in place.
  const { clickUnit } = values;
  const effectiveRifle: RifleProfile = {
    ...rifle,
    zeroDistanceM: numberIn(values, 'zeroDistanceM', rifle.zeroDistanceM),
    sightHeightMm: numberIn(values, 'sightHeightMm', rifle.sightHeightMm),
    clickUnit: clickUnit === 'moa' || clickUnit === 'mil' ? clickUnit : rifle.clickUnit,
    clickValue: numberIn(values, 'clickValue', rifle.clickValue),
  };
  const effectiveLoad: LoadProfile = {
    ...load,
    bcG7: numberIn(values, 'bcG7', load.bcG7),
    muzzleVelocityFps: numberIn(values, 'muzzleVelocityFps', load.muzzleVelocityFps),
  };
  const provenance = {
    profileVersionId: version.id,
    profileFingerprint: version.fingerprint,
    sourceProposalId: version.sourceProposalId ?? null,
    sourceRifleFingerprint: recordFingerprint(rifle),
    sourceLoadFingerprint: recordFingerprint(load),
    effectiveRifleFingerprint: recordFingerprint(effectiveRifle),
    effectiveLoadFingerprint: recordFingerprint(effectiveLoad),
    appliedKeys: VALUE_KEYS.filter((key) => key in values),
  };
  return immutableSnapshot(
    { rifle: effectiveRifle, load: effectiveLoad, provenance },
    'Applied calibration calculator profile',
  );
}

/**
 * The range applies to the version's value alone; the record's own is returned as it is.
 */
function numberIn(values: ApplicableProfile['values'], key: NumberKey, own: number): number {
  if (firstSet(values[key]) === undefined) return own;
  // Text that is no number gives null and so ends in the same message as a number out of range.
  // For bcG7, '0.29' would pass, while 0.95 exceeds 0.9 and throws.
  const value = numberOrNull(values[key]);
  const [min, max] = BOUNDS[key];
  if (value !== null && value >= min && value <= max) return value;
  throw new Error(`Applied calibration profile ${key} must be from ${min} to ${max}.`);
}

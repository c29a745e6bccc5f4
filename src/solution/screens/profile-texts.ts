import { workingBcG7 } from '../../ballistics/firing-solution-inputs';
import type { OverriddenEdit } from '../../calibration/overridden-edits';
import type { DocumentSettings } from '../../document/local-data';
import type { LoadProfile } from '../../records/record-types';
import { textOf } from '../../shared/stored-values';
import { displayDistance, displayVelocity } from '../../shared/units';
import type { FiringContext } from '../firing-context';
import type { ProfileDetailValues } from './ActiveProfileBar';

type Units = Pick<DocumentSettings, 'distanceUnit' | 'velocityUnit'>;

/** What the solution is calculated with, as the profile card shows it; undefined without a complete pair. */
export function profileDetailValues(
  {
    activeRifle,
    activeLoad,
    activeLoadProvenance,
    calibratedRifle = activeRifle,
    calibratedLoad = activeLoad,
  }: FiringContext,
  units: Units,
): ProfileDetailValues | undefined {
  if (!activeRifle || !activeLoad || !calibratedRifle || !calibratedLoad) return undefined;
  const velocity = (load: LoadProfile) => velocityText(load.muzzleVelocityFps, units);
  const g7Bc = (load: LoadProfile) => workingBcG7(load).toFixed(3);
  /** The record's own source, unless the applied calibration gives another value than the record. */
  const source = (text: typeof g7Bc, badge?: string) =>
    text(calibratedLoad) === text(activeLoad) ? badge : `APPLIED CALIBRATION · RECORD ${text(activeLoad)}`;
  return {
    muzzleVelocity: velocity(calibratedLoad),
    muzzleVelocityProvenance: source(velocity, activeLoadProvenance?.muzzleVelocity.badge),
    g7Bc: g7Bc(calibratedLoad),
    g7BcProvenance: source(g7Bc, activeLoadProvenance?.workingG7.badge),
    zeroDistance: distanceText(calibratedRifle.zeroDistanceM, units),
  };
}

const velocityText = (fps: number, { velocityUnit }: Units) =>
  `${displayVelocity(fps, velocityUnit)} ${velocityUnit}`;

const distanceText = (metres: number, { distanceUnit }: Units) =>
  `${displayDistance(metres, distanceUnit)} ${distanceUnit}`;

type ValueText = (value: OverriddenEdit['recordValue'], units: Units) => string;

const VALUE_TEXTS: Record<OverriddenEdit['key'], ValueText> = {
  muzzleVelocityFps: (value, units) => velocityText(Number(value), units),
  bcG7: textOf,
  zeroDistanceM: (value, units) => distanceText(Number(value), units),
  sightHeightMm: (value) => `${value} mm`,
  clickUnit: (value) => textOf(value).toUpperCase(),
  clickValue: textOf,
};

/** Each field that was changed in the records while the applied calibration goes on deciding it. */
export function overriddenEditTexts(edits: readonly OverriddenEdit[], units: Units): string[] {
  return edits.map(({ key, label, recordValue, profileValue }) => {
    const shown = [profileValue, recordValue].map((value) => VALUE_TEXTS[key](value, units));
    // Two values that only their rounding makes alike are told as they are stored.
    const [used, recorded] = shown[0] === shown[1] ? [profileValue, recordValue] : shown;
    return `${label} ${used} (record: ${recorded})`;
  });
}

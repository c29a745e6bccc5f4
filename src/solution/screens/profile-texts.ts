/*
 * Gathers velocity, BC and zero distance as ready texts, each of the first two with a note on
 * where it comes from. The values shown are those of the calibrated rifle and load, while the
 * notes go by the record of the active load, so a reader can tell an applied calibration from what
 * was recorded.
 */
import { workingBcG7 } from '../../ballistics/firing-solution-inputs';
import type { LocalData } from '../../document/local-data';
import type { LoadProfile } from '../../records/record-types';
import { resolveLoadProfileProvenance } from '../../records/velocity/provenance';
import type { DevelopedByLoad } from '../../records/velocity/retold-velocities';
import { bcText, distanceText, velocityText } from '../../shared/units';
import { firingContext } from '../firing-context';

export interface ProfileDetailValues {
  muzzleVelocity: string;
  muzzleVelocityProvenance?: string;
  g7Bc: string;
  g7BcProvenance?: string;
  zeroDistance: string;
}

/**
 * Also compared with in source below, where a value that isn't recorded gets no badge.
 */
const UNKNOWN = 'Not recorded';

/** What the solution is calculated with, as the profile card shows it; undefined without a complete pair. */
export function profileDetailValues(
  document: LocalData,
  developed?: DevelopedByLoad,
): ProfileDetailValues | undefined {
  const { settings: units } = document;
  const context = firingContext(document);
  const { activeRifle, activeLoad } = context;
  // Without a calibrated rifle or load, the recorded one stands in for it.
  const { calibratedRifle = activeRifle, calibratedLoad = activeLoad } = context;
  if (!activeRifle || !activeLoad || !calibratedRifle || !calibratedLoad) return undefined;
  const { muzzleVelocity, workingG7 } = resolveLoadProfileProvenance(
    activeLoad,
    document,
    activeRifle,
    developed?.get(activeLoad.id),
  );
  // Zero, a negative number and NaN all fail the comparison and count as not recorded.
  const told = (value: number, text: string) => (value > 0 ? text : UNKNOWN);
  const velocity = ({ muzzleVelocityFps: fps }: LoadProfile) => told(fps, velocityText(fps, units));
  const g7Bc = (load: LoadProfile) => told(workingBcG7(load), bcText(workingBcG7(load)));
  /** The record's own source, unless the applied calibration gives another value than the record. */
  const source = (text: typeof g7Bc, badge?: string) => {
    // Texts are compared, not numbers: a calibration that changes less than the shown digits keeps
    // the record's badge. One that fills a gap in the record reads "APPLIED CALIBRATION · RECORD
    // Not recorded".
    const recorded = text(activeLoad);
    if (text(calibratedLoad) !== recorded) return `APPLIED CALIBRATION · RECORD ${recorded}`;
    return recorded === UNKNOWN ? undefined : badge;
  };
  return {
    muzzleVelocity: velocity(calibratedLoad),
    muzzleVelocityProvenance: source(velocity, muzzleVelocity.badge),
    g7Bc: g7Bc(calibratedLoad),
    g7BcProvenance: source(g7Bc, workingG7.badge),
    zeroDistance: told(calibratedRifle.zeroDistanceM, distanceText(calibratedRifle.zeroDistanceM, units)),
  };
}

import { workingBcG7 } from '../../ballistics/firing-solution-inputs';
import type { DocumentSettings } from '../../document/local-data';
import type { LoadProfile } from '../../records/record-types';
import { bcText, distanceText, velocityText } from '../../shared/units';
import type { FiringContext } from '../firing-context';
import type { ProfileDetailValues } from './ActiveProfileBar';

type Units = Pick<DocumentSettings, 'distanceUnit' | 'velocityUnit'>;

const UNKNOWN = 'Not recorded';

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
  const told = (value: number, text: string) => (value > 0 ? text : UNKNOWN);
  const velocity = ({ muzzleVelocityFps: fps }: LoadProfile) => told(fps, velocityText(fps, units));
  const g7Bc = (load: LoadProfile) => told(workingBcG7(load), bcText(workingBcG7(load)));
  /** The record's own source, unless the applied calibration gives another value than the record. */
  const source = (text: typeof g7Bc, badge?: string) => {
    const recorded = text(activeLoad);
    if (text(calibratedLoad) !== recorded) return `APPLIED CALIBRATION · RECORD ${recorded}`;
    return recorded === UNKNOWN ? undefined : badge;
  };
  return {
    muzzleVelocity: velocity(calibratedLoad),
    muzzleVelocityProvenance: source(velocity, activeLoadProvenance?.muzzleVelocity.badge),
    g7Bc: g7Bc(calibratedLoad),
    g7BcProvenance: source(g7Bc, activeLoadProvenance?.workingG7.badge),
    zeroDistance: told(calibratedRifle.zeroDistanceM, distanceText(calibratedRifle.zeroDistanceM, units)),
  };
}

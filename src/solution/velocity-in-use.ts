import type { LocalData } from '../document/local-data';
import { type OpenVelocity, openVelocity } from '../records/velocity/open-velocity';
import type { Developed } from '../records/velocity/retold-velocities';
import { firingContext } from './firing-context';

/** What there is to say of the velocity that solutions take. */
export function openInUse(document: LocalData, developed: Developed): OpenVelocity | null {
  const { activeLoad, calibratedLoad } = firingContext(document);
  // What a calibration has put in its place tells of its own barrel and rounds.
  return activeLoad && calibratedLoad?.muzzleVelocityFps === activeLoad.muzzleVelocityFps
    ? openVelocity(activeLoad, document, developed)
    : null;
}

import { RADIANS_PER_MOA } from '../../ballistics/angles';
import { calculateBallistics } from '../../ballistics/firing-solution';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import type { UsedSolutionSnapshot } from '../ledger/ledger-types';

/** What the calculator would dial for a shot in the conditions it was fired in; positive is up. */
export function predictedElevationMoa(
  rifle: RifleProfile,
  load: LoadProfile,
  environment: UsedSolutionSnapshot['environment'],
  profileVersionId: string,
): number {
  const solution = calculateBallistics(rifle, load, environment, { profileVersionId });
  return solution.elevationRadSigned / RADIANS_PER_MOA;
}

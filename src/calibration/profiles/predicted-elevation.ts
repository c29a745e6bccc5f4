import { RADIANS_PER_MOA } from '../../ballistics/angles';
import type { Environment } from '../../ballistics/environment/environment';
import { calculateBallistics } from '../../ballistics/firing-solution';
import { elevationInWindOf } from '../../ballistics/slope-wind';
import { zeroedInAir } from '../../ballistics/zero-air';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import type { UsedSolutionShotEvent } from '../ledger/ledger-types';

/** What the calculator would dial for a shot in the conditions it was fired in; positive is up. */
export function predictedElevationMoa(
  rifle: RifleProfile,
  load: LoadProfile,
  shot: UsedSolutionShotEvent,
  profileVersionId: string,
): number {
  const { environment, calculation } = shot.snapshot;
  const zeroAtmosphere = zeroedInAir(calculation);
  const solution = calculateBallistics(rifle, load, environment, { profileVersionId, zeroAtmosphere });
  return elevationInWindOf(shot, solution) / RADIANS_PER_MOA;
}

/** The same for a shot that nobody has fired yet. */
export const calculatedElevationMoa = (
  rifle: RifleProfile,
  load: LoadProfile,
  environment: Environment,
): number => calculateBallistics(rifle, load, environment).elevationRadSigned / RADIANS_PER_MOA;

/** Every solution digests its whole load, which would take longer than the flight. */
export function flown({ id, rifleId, bulletWeightGrains, muzzleVelocityFps }: LoadProfile, bcG7: number) {
  return { id, rifleId, bulletWeightGrains, muzzleVelocityFps, bcG7 } as LoadProfile;
}

import type { RifleProfile } from '../records/record-types';
import { METRES_PER_FOOT } from '../shared/units';
import type { Environment } from './environment/environment';
import { isWindUnmeasured, type Unmeasured } from './environment/provenance';
import type { BallisticSolution } from './firing-solution-types';

/**
 * A crosswind meets a bullet at a small angle as it leaves the muzzle, and its spin turns about this share of that angle upwards or
 * downwards: so it is of the long bullets and fast twists that are shot far.
 */
const LIFTED_SHARE = 0.02;

type InWind = Pick<BallisticSolution['inputs'], 'muzzleVelocityFps' | 'environment'>;
type Twist = Pick<RifleProfile, 'twistDirection'>;

/** What of a wind blows across the line of fire. */
export const fromRightKmh = ({
  windSpeedKmh,
  windFromClock,
}: Pick<Environment, 'windSpeedKmh' | 'windFromClock'>): number =>
  windSpeedKmh * Math.sin((windFromClock * Math.PI) / 6);

/** About how far up a crosswind sends a bullet, alike at every distance. The solver doesn’t know it. */
export function crosswindLiftRad(
  { muzzleVelocityFps, environment }: InWind,
  { twistDirection }: Partial<Twist> = {},
): number {
  const side = twistDirection === 'left' ? -1 : 1;
  return (side * LIFTED_SHARE * (fromRightKmh(environment) / 3.6)) / (muzzleVelocityFps * METRES_PER_FOOT);
}

/** What is known of the wind of a shot. */
export interface ShotInWind {
  snapshot: { calculation: { inputs: InWind }; unmeasured?: Unmeasured; rifle?: Partial<Twist> };
}

/** The same of a shot; null where nobody had measured its wind. */
export const liftOfShotRad = ({ snapshot }: ShotInWind): number | null =>
  snapshot.unmeasured && isWindUnmeasured(snapshot.unmeasured)
    ? null
    : crosswindLiftRad(snapshot.calculation.inputs, snapshot.rifle);

/**
 * What its crosswind may not have done of how far a shot missed, low being positive. `leastRad`: so little of a lift explains
 * nothing yet.
 */
export function missedBesideLiftRad(shot: ShotInWind, missedRad: number, leastRad = 0): number {
  const liftRad = liftOfShotRad(shot) ?? 0;
  const explainedRad = Math.max(0, Math.abs(liftRad) - leastRad);
  if (missedRad * liftRad >= 0) return missedRad;
  return Math.sign(missedRad) * Math.max(0, Math.abs(missedRad) - explainedRad);
}

import { clickRadians } from '../ballistics/angles';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { RifleProfile } from '../records/record-types';
import { numberOr } from '../shared/stored-values';
import { counted } from '../shared/words';

/** Flatter than this, a level wind and one along the ground are the same. */
const STEEP_DEG = 10;

/**
 * A level wind meets a steep line of fire partly from above or below. On a slope it mostly follows the ground, and then
 * hardly moves the elevation. Empty where that makes no more than a click. Observed clicks have all of it in them.
 */
export function levelWindText(solution: BallisticSolution): string {
  const { inputs, contributions, elevationRadSigned, calibrationAdjustment } = solution;
  const { shotAngleDeg } = inputs.environment;
  const windRad = numberOr(contributions.wind?.elevationRad, 0);
  const click = clickRadians(inputs);
  // Whole clicks, as they stand there: the shooter can add them up.
  const without = Math.round((elevationRadSigned - windRad) / click);
  const clicks = Math.abs(Math.round(elevationRadSigned / click) - without);
  if (calibrationAdjustment || Math.abs(shotAngleDeg) < STEEP_DEG || !(clicks > 1)) return '';
  const dial = `${Math.abs(without)}\u00a0${without < 0 ? 'DOWN' : 'UP'}`;
  return `The wind, taken as level, moves the elevation by ${clicks} clicks. Where it follows the slope: about ${dial}.`;
}

/** How far a well stabilised bullet drifts in its first second, and how that grows with the time of flight. */
const SPIN_DRIFT_M = 0.094;
const SPIN_DRIFT_GROWTH = 1.83;

/** The solver knows no spin drift: about how much of it the wind clicks lack. Empty up to one click. */
export function spinDriftText(
  { distanceM, flightTimeMs, inputs, calibrationAdjustment }: BallisticSolution,
  twistDirection: RifleProfile['twistDirection'],
): string {
  const driftM = SPIN_DRIFT_M * (flightTimeMs / 1000) ** SPIN_DRIFT_GROWTH;
  const clicks = driftM / distanceM / clickRadians(inputs);
  if (calibrationAdjustment || !(clicks > 1)) return '';
  const against = twistDirection === 'left' ? 'RIGHT' : 'LEFT';
  return `Spin drift is not in these clicks. It takes about ${counted(Math.round(clicks), 'click')} ${against}.`;
}

/*
 * Marks a shot's result with the conditions that differ enough from those of now to ask for other
 * clicks. Slope, wind, warmth and pressure are tried by putting the values of now into the air of
 * then and comparing the angles asked for. Wind and warmth may also be marked by what is unsolved
 * about the air, while the crosswind is compared by its speed.
 */
import { clickRadians } from '../../../ballistics/angles';
import { fromRightKmh } from '../../../ballistics/crosswind-lift';
import type { Environment } from '../../../ballistics/environment/environment';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { crosswindKmh } from '../../../ballistics/misjudged-wind';
import type { ShotResult } from '../../ledger/shot-results';
import { askedThen, conditionsThen } from './result-by-now';
import { isOtherWarmth, isOtherWind, unsolvedNow, unsolvedThen } from './unsolved-air';

/** What a shot had otherwise than the one of now, by what makes other clicks: whoever reads its clicks has to know. */
export interface AirThen {
  isSlopeOther?: boolean;
  isWindOther?: boolean;
  /** Sideways only. */
  isCrosswindOther?: boolean;
  isWarmthOther?: boolean;
  isPressureOther?: boolean;
}

export function withAirThen<Result extends ShotResult>(
  result: Result,
  solution: BallisticSolution,
): Result & AirThen {
  const { shot } = result;
  const { environment: now, muzzleVelocityFps } = solution.inputs;
  const then = conditionsThen(shot.snapshot, now);
  // An angle that can't be found counts as 0, so two airs without one don't differ.
  const askedIn = (air: Environment) => askedThen(solution, shot, muzzleVelocityFps, air) ?? 0;
  const click = clickRadians(solution.inputs);
  // Only the named fields are swapped, so that each cause is judged by itself. With clicks of 0.1
  // mrad, a slope that makes 0.12 mrad is marked and one that makes 0.08 is not.
  const isOther = (...fields: readonly (keyof Environment)[]): boolean =>
    fields.some((field) => then[field] !== now[field]) &&
    Math.abs(
      askedIn(then) - askedIn({ ...then, ...Object.fromEntries(fields.map((field) => [field, now[field]])) }),
    ) >= click;
  const unsolved = [solution, unsolvedThen(solution, shot), unsolvedNow(solution, shot)] as const;
  // A flag is added only where it holds and is otherwise absent, as spreading `false` adds
  // nothing.
  return {
    ...result,
    ...(isOther('shotAngleDeg') && { isSlopeOther: true }),
    ...((isOtherWind(...unsolved) || isOther('windSpeedKmh', 'windFromClock')) && { isWindOther: true }),
    ...(Math.abs(fromRightKmh(then) - fromRightKmh(now)) >= crosswindKmh(solution, click) && {
      isCrosswindOther: true,
    }),
    ...((isOtherWarmth(...unsolved) || isOther('temperatureC')) && { isWarmthOther: true }),
    ...(isOther('pressureHpa') && { isPressureOther: true }),
  };
}

import { clickRadians } from '../../../ballistics/angles';
import type { Environment } from '../../../ballistics/environment/environment';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import type { ShotResult } from '../../ledger/shot-results';
import { askedThen, conditionsThen } from './result-by-now';
import { isOtherWarmth, isOtherWind, unsolvedNow, unsolvedThen } from './unsolved-air';

/** What a shot's air had otherwise than that of now, by what makes other clicks: whoever reads its clicks has to know. */
export interface AirThen {
  isWindOther?: boolean;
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
  const askedIn = (air: Environment) => askedThen(solution, shot, muzzleVelocityFps, air) ?? 0;
  const isOther = (field: 'temperatureC' | 'pressureHpa'): boolean =>
    then[field] !== now[field] &&
    Math.abs(askedIn(then) - askedIn({ ...then, [field]: now[field] })) >= clickRadians(solution.inputs);
  const unsolved = [solution, unsolvedThen(solution, shot), unsolvedNow(solution, shot)] as const;
  return {
    ...result,
    ...(isOtherWind(...unsolved) && { isWindOther: true }),
    ...((isOtherWarmth(...unsolved) || isOther('temperatureC')) && { isWarmthOther: true }),
    ...(isOther('pressureHpa') && { isPressureOther: true }),
  };
}

import { clickRadians, RADIANS_PER_MOA } from '../../../ballistics/angles';
import type { Environment } from '../../../ballistics/environment/environment';
import { isSameWeather } from '../../../ballistics/environment/provenance';
import { mayBeForSeaLevel, WEATHER_HPA } from '../../../ballistics/environment/sea-level';
import { calculateBallistics } from '../../../ballistics/firing-solution';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { LEAST_MISS_MOA } from '../../../ballistics/group-centre';
import { elevationInWindSeen } from '../../../ballistics/slope-wind';
import { zeroedInAir } from '../../../ballistics/zero-air';
import { firedAt } from '../../../records/shot-time';
import { dayText } from '../../../shared/times';
import type {
  CalibrationLedger,
  UsedSolutionShotEvent,
  UsedSolutionSnapshot,
} from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { lackedRad } from './told-miss';
import { isWarmthUnknown, usualAir } from './unknown-air';

/** What a result says of rifle and load as they are now. */
export interface Reading {
  /** What would have centred it, from the zero. */
  askedRad: number;
  missedRad: number;
  /** How much warmer its powder was than that of now, beside what its velocity has of that. */
  warmerC: number;
  /** It is read with the velocity of its day, and not with that of now. */
  isOfItsDay: boolean;
  /** Nobody knows how warm it was: it is read as on a usual day. */
  isWarmthUnknown: boolean;
  /** The coefficient was made of it, and it misses no more beside that: it speaks against nothing. */
  isSettled: boolean;
}

/**
 * Null where it can't be worked out. What these clicks have learned from speaks against them only where they miss it in the air that
 * it was fitted with: the rest is what no fit can settle.
 */
export function readingsOf(
  ledger: CalibrationLedger,
  solution: BallisticSolution,
  result: ShotResult,
  velocitiesFps: readonly number[],
  isLearned: boolean,
): Reading[] | null {
  const { shot, observation } = result;
  const centredRad =
    (observation.observedCorrection?.elevation.clicks ?? 0) * clickRadians(shot.actualInitialDial);
  const readings: Reading[] = [];
  const isUnknown = !isLearned && isWarmthUnknown(solution, shot);
  const airs = isLearned ? [shot.snapshot.environment] : possibleAirs(ledger, solution, shot);
  const { temperatureC } = solution.inputs.environment;
  for (const muzzleVelocityFps of velocitiesFps) {
    // A former velocity was that of its day.
    const isOfNow = muzzleVelocityFps === solution.inputs.muzzleVelocityFps;
    for (const air of airs) {
      const askedRad = askedThen(solution, shot, muzzleVelocityFps, air, lackedRad(result));
      if (askedRad === null) return null;
      const missedRad = centredRad - askedRad;
      const isSettled = isLearned && Math.abs(missedRad) < LEAST_MISS_MOA * RADIANS_PER_MOA;
      const warmerC = isOfNow ? air.temperatureC - temperatureC : 0;
      readings.push({
        ...{ askedRad, missedRad, isSettled, warmerC },
        ...{ isOfItsDay: !isOfNow, isWarmthUnknown: isUnknown },
      });
    }
  }
  return readings;
}

/**
 * The angle that rifle and load as they are now ask for that shot with this velocity: the weather of that day was another one,
 * and the distance perhaps, too. `beside`: what it lacked beside its dial. Null where it can't be worked out.
 */
export function askedThen(
  { inputs: { bcG7 } }: BallisticSolution,
  shot: UsedSolutionShotEvent,
  muzzleVelocityFps: number,
  air: Environment,
  beside = 0,
): number | null {
  const { rifle, load, calculation } = shot.snapshot;
  const zeroAtmosphere = zeroedInAir(calculation);
  try {
    const then = calculateBallistics(rifle, { ...load, muzzleVelocityFps, bcG7 }, air, { zeroAtmosphere });
    return elevationInWindSeen(shot, beside, then);
  } catch {
    return null;
  }
}

/** If it was that of sea level, the one of now is right but for the weather: so nothing changes at once where the doubt begins. */
function possibleAirs(
  ledger: CalibrationLedger,
  solution: BallisticSolution,
  shot: UsedSolutionShotEvent,
): Environment[] {
  const now = solution.inputs.environment;
  const then = conditionsThen(shot.snapshot, now);
  if (isWarmthUnknown(solution, shot)) return [{ ...then, ...usualAir(ledger, shot) }];
  return isPressureOpen(solution, shot)
    ? [then, { ...then, pressureHpa: now.pressureHpa + WEATHER_HPA }]
    : [then];
}

/** Whether the pressure of a shot may have been that of sea level, and is corrected by now. */
export function isPressureOpen({ inputs, calculatedAt }: BallisticSolution, shot: UsedSolutionShotEvent) {
  const { pressureHpa } = conditionsThen(shot.snapshot, inputs.environment);
  return (
    mayBeForSeaLevel(pressureHpa, inputs.environment.pressureHpa) &&
    dayText(firedAt(shot)) === dayText(calculatedAt)
  );
}

/** What another day brings, or a few hundred metres of height. */
const OTHER_AIR = 0.1;

/** Whether nobody knows the air of a shot of another time, and other air than today's would ask for other clicks here. */
export function isAirOpen(solution: BallisticSolution, { shot }: ShotResult): boolean {
  const { examples = [] } = shot.snapshot.unmeasured ?? {};
  const isKnown = !examples.includes('temperatureC') && !examples.includes('pressureHpa');
  if (isKnown || isSameWeather(firedAt(shot), solution.calculatedAt)) return false;
  const { environment, muzzleVelocityFps } = solution.inputs;
  const [now, thinner] = [1, 1 - OTHER_AIR].map((share) =>
    askedThen(solution, shot, muzzleVelocityFps, {
      ...environment,
      pressureHpa: share * environment.pressureHpa,
    }),
  );
  return now == null || thinner == null || Math.abs(now - thinner) > clickRadians(solution.inputs) / 2;
}

/** Beside the examples of a new phone, today's weather would look like another one: what nobody had entered was as it is now. */
export function conditionsThen(
  { environment, unmeasured }: UsedSolutionSnapshot,
  now: Environment,
): Environment {
  const known = { ...environment };
  for (const field of unmeasured?.examples ?? []) known[field] = now[field];
  return known;
}

/*
 * Turns an imported LabRadar series into an apparent G7 fit and shapes the result for storage.
 * Conditions are judged before any round is looked at; if they fail, a blocked result with its
 * reasons comes back instead of a fit. Otherwise the rounds are reduced to what the solver takes
 * and handed to its generator, whose steps are either passed on to the caller or run through in
 * one go. Whether a finished result may be used is asked separately, so a blocked one can still be
 * stored as evidence.
 */
import type { Environment } from '../../ballistics/environment/environment';
import { apparentG7FitSteps, blockedFit } from '../../ballistics/solver/apparent-g7';
import type {
  ApparentG7Blocker,
  ApparentG7FitResult,
  ApparentG7Shot,
} from '../../ballistics/solver/apparent-g7-types';
import { standardG7VelocityPredictor } from '../../ballistics/solver/velocity-predictor';
import type { AirOrigin } from '../air-while-fired';
import type { LabradarImport, LabradarShot } from './labradar-types';

/** The conditions that the rounds are taken to have flown in. */
export type ApparentG7Atmosphere = Pick<
  Environment,
  'temperatureC' | 'pressureHpa' | 'humidityPct' | 'shotAngleDeg' | 'windSpeedKmh'
>;

/**
 * Names each field rather than spreading, so that nothing else of the environment travels along
 * into a stored record.
 */
export function atmosphereOf(environment: Environment): ApparentG7Atmosphere {
  const { temperatureC, pressureHpa, humidityPct, shotAngleDeg, windSpeedKmh } = environment;
  return { temperatureC, pressureHpa, humidityPct, shotAngleDeg, windSpeedKmh };
}

/** A fit as a saved session keeps it, blocked ones included. */
export interface ApparentG7FitEvidence {
  schemaVersion: 1;
  id: string;
  loadId: string;
  sourceFileName: string;
  fittedAt: string;
  /**
   * The two air values are named differently here than in `ApparentG7Atmosphere`;
   * `createApparentG7FitEvidence` does the renaming.
   */
  atmosphere: {
    temperatureC: number;
    stationPressureHpa: number;
    relativeHumidityPercent: number;
    shotAngleDeg: number;
    windSpeedKmh: number;
  };
  /** Fits of older releases took the air of the SOLUTION tab, and didn't say of which day. */
  airOrigin?: AirOrigin;
  result: ApparentG7FitResult;
}

interface FitInput {
  importData: LabradarImport;
  atmosphere: ApparentG7Atmosphere;
}

export function fitLabradarApparentG7(input: FitInput): ApparentG7FitResult {
  const steps = labradarApparentG7Steps(input);
  let step = steps.next();
  // Runs the generator to its end and drops the numbers it yields; the result is the value that
  // comes with `done`.
  while (!step.done) step = steps.next();
  return step.value;
}

/** The same, a little at a time: see `apparentG7FitSteps`. */
export function* labradarApparentG7Steps({
  importData,
  atmosphere,
}: FitInput): Generator<number, ApparentG7FitResult, void> {
  const blockers = conditionBlockers(atmosphere);
  // Returns before the first yield, so a caller that steps through gets `done` on its first
  // `next()`.
  if (blockers.length > 0) return blockedFit(standardG7VelocityPredictor.reference, blockers);
  // `yield*` hands the solver's steps on unchanged and gives back its return value. Slope and wind
  // aren't passed: they have done their work in the check above.
  return yield* apparentG7FitSteps(fitRounds(importData), {
    atmosphere: {
      temperatureC: atmosphere.temperatureC,
      stationPressureHpa: atmosphere.pressureHpa,
      relativeHumidityPercent: atmosphere.humidityPct,
    },
    predictor: standardG7VelocityPredictor,
  });
}

/**
 * Both limits are inclusive: 2° up or down and 5 km/h still pass.
 */
const STEEPEST_DEG = 2;
const STRONGEST_WIND_KMH = 5;

/** The fit knows neither slope nor wind, so there may be next to none. */
function conditionBlockers({ shotAngleDeg, windSpeedKmh }: ApparentG7Atmosphere): ApparentG7Blocker[] {
  // Each check says what must hold, not what is wrong, so NaN fails it and blocks the fit. Written
  // the other way round, `Math.abs(NaN) > 2` would be false and let it through.
  const checks: [holds: boolean, message: string][] = [
    [
      Math.abs(shotAngleDeg) <= STEEPEST_DEG,
      'Apply is locked because apparent G7 requires a level LabRadar trace within ±2° shot angle.',
    ],
    [
      windSpeedKmh >= 0 && windSpeedKmh <= STRONGEST_WIND_KMH,
      'Apply is locked because apparent G7 requires still-air conditions at or below 5 km/h wind.',
    ],
  ];
  // Keeps the order of the checks, and reports both messages when both fail.
  return checks.filter(([holds]) => !holds).map(([, message]) => ({ code: 'invalid_atmosphere', message }));
}

/** What the fit calls a round. */
export const fitRoundId = ({ seriesId, shotId }: Pick<LabradarShot, 'seriesId' | 'shotId'>): string =>
  seriesId ? `${seriesId}:${shotId}` : shotId;

function fitRounds({ shots }: LabradarImport): ApparentG7Shot[] {
  return shots.flatMap((shot) => {
    const { v0Fps, trace } = shot;
    // An empty list makes `flatMap` drop the round: without a muzzle velocity there is no start to
    // fit from. The `!` marks below rest on this line.
    if (!Number.isFinite(v0Fps) || v0Fps! <= 0) return [];
    return {
      shotId: fitRoundId(shot),
      muzzleVelocityFps: v0Fps!,
      points: trace.flatMap(({ distanceM, velocityFps, signalToNoiseRatio }) =>
        distanceM === null ? [] : { distanceM, velocityFps, snr: signalToNoiseRatio },
      ),
    };
  });
}

/** Only such a fit may reach a load. */
export function isQualifiedApparentG7Fit(result: ApparentG7FitResult | null | undefined): boolean {
  // Tests the reference's model and approval besides the coefficient, so a result read back from
  // storage is judged on its contents, not on its status alone. Null and undefined give false.
  return (
    result?.status === 'qualified' &&
    Number.isFinite(result.fittedBcG7) &&
    result.fittedBcG7! > 0 &&
    result.reference?.model === 'G7' &&
    result.reference.approvedForProduction
  );
}

export function createApparentG7FitEvidence({
  atmosphere,
  ...evidence
}: Omit<ApparentG7FitEvidence, 'schemaVersion' | 'atmosphere'> & {
  atmosphere: ApparentG7Atmosphere;
}): ApparentG7FitEvidence {
  // Takes out the two fields that are renamed; the rest spread carries the others over as they
  // are. A new field in `ApparentG7Atmosphere` would therefore land in the evidence under its own
  // name.
  const { pressureHpa, humidityPct, ...conditions } = atmosphere;
  return {
    schemaVersion: 1,
    ...evidence,
    atmosphere: { ...conditions, stationPressureHpa: pressureHpa, relativeHumidityPercent: humidityPct },
  };
}

/*
 * Fits one G7 coefficient to the measured velocities of several rounds and judges whether the
 * result may be offered. The input passes checks of reference, air and settings, then becomes
 * rounds of accepted gates. Each round is fitted by itself, then all of them together, and, if
 * nothing blocks the result, many random draws of them for the interval. All these fits share one
 * store of flights and one count of fits done, from which the progress is told. Too little data
 * still gives a coefficient, marked as blocked, whereas a failed check or common fit gives an
 * empty answer.
 */
import { mulberry32 } from '../../shared/fixed-random';
import type {
  ApparentG7Blocker,
  ApparentG7FitOptions,
  ApparentG7FitResult,
  ApparentG7Residual,
  ApparentG7RoundFit,
  ApparentG7Shot,
} from './apparent-g7-types';
import type { StationAtmosphere } from './atmosphere';
import { confidence, MINIMUM_REPLICATES } from './bc-confidence';
import { minimizeBc } from './bc-search';
import { type G7ReferenceAttestation, validReference } from './g7-table';
import { type Round, tracePoints } from './gate-trace';
import { type FlyRound, HUBER_LIMIT, rememberedFlights } from './round-flights';

const DEFAULTS = {
  lowerBcG7: 0.05,
  upperBcG7: 1.5,
  defaultMeasurementSigmaFps: 5,
  minimumAcceptedShots: 3,
  minimumAcceptedPoints: 12,
  minimumRangeSpanM: 40,
  bootstrapReplicates: 160,
  flownSearchSteps: 15,
};
/**
 * Counts the accepted traces, while the minimum of accepted shots counts different ids.
 */
const MINIMUM_RESAMPLED_ROUNDS = 3;

const NO_APPROVED_REFERENCE: ApparentG7Blocker = {
  code: 'g7_reference_data_not_approved',
  message:
    'A versioned, licensed, ADR-004-approved G7 reference table and independent golden vectors are required before this app can calculate an apparent G7 fit.',
};
const NO_MEASURED_AIR: ApparentG7Blocker = {
  code: 'invalid_atmosphere',
  message:
    'Measured temperature, station pressure, and relative humidity are required before a drag fit can qualify.',
};
/**
 * This and the next two blockers share one code, so only the message tells them apart.
 */
const BAD_SETTINGS: ApparentG7Blocker = {
  code: 'optimizer_failed',
  message: 'The configured G7 fit bounds or measurement uncertainty are invalid.',
};
const NO_CANDIDATE: ApparentG7Blocker = {
  code: 'optimizer_failed',
  message: 'The apparent G7 optimizer did not converge to a finite candidate.',
};
const UNFITTED_ROUND: ApparentG7Blocker = {
  code: 'optimizer_failed',
  message: 'This round could not be fitted with the approved G7 predictor.',
};

/** The G7 coefficient that best explains how the rounds of one import slowed down, and whether it may be offered. */
export function fitPrivateApparentG7(
  shots: readonly ApparentG7Shot[],
  options: ApparentG7FitOptions = {},
): ApparentG7FitResult {
  // Runs the steps to their end without a break, so the caller is held up for the whole fit.
  const steps = apparentG7FitSteps(shots, options);
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}

/**
 * The same fit, pausing every few milliseconds with the part done so far (0 to 1): it takes many seconds on a phone.
 * Whoever stops asking has cancelled it.
 */
export function* apparentG7FitSteps(
  shots: readonly ApparentG7Shot[],
  options: ApparentG7FitOptions = {},
): Generator<number, ApparentG7FitResult, void> {
  const { predictor, atmosphere } = options;
  const settings = { ...DEFAULTS, ...options };
  const { lowerBcG7, upperBcG7, defaultMeasurementSigmaFps: sigmaFps } = settings;
  const reference = predictor?.reference ?? null;
  // The checks run in this order and the first that fails is the only one reported. A reference
  // that was turned away is still shown in the answer.
  if (!predictor || !validReference(reference)) return blockedFit(reference, [NO_APPROVED_REFERENCE]);
  if (!isMeasured(atmosphere)) return blockedFit(reference, [NO_MEASURED_AIR]);
  // Asked as what must hold and then negated, so that NaN is refused too: no comparison with it is
  // true.
  if (!(lowerBcG7 > 0 && upperBcG7 > lowerBcG7 && sigmaFps > 0)) return blockedFit(reference, [BAD_SETTINGS]);

  const { rounds, isInvalid } = tracePoints(shots, sigmaFps);
  // Rounds with the same id count as one shot, so a repeated round doesn't help to reach the
  // minimum.
  const shotIds = [...new Set(rounds.map(({ shotId }) => shotId))];
  const distancesM = rounds.flatMap((round) => round.distancesM);
  const gateCount = distancesM.length;
  // Without gates, the largest and smallest of nothing would be infinite, so the span is set to 0.
  const rangeSpanM = gateCount > 0 ? Math.max(...distancesM) - Math.min(...distancesM) : 0;
  // These don't end the fit. They only skip the resampling and mark the result as blocked.
  const blockers = qualificationBlockers(settings, isInvalid, shotIds.length, gateCount, rangeSpanM);

  const isResampled =
    blockers.length === 0 &&
    rounds.length >= MINIMUM_RESAMPLED_ROUNDS &&
    settings.bootstrapReplicates >= MINIMUM_REPLICATES;
  const replicates = isResampled ? settings.bootstrapReplicates : 0;
  // One fit for each shot, one for all together and one for each draw: four shots with 160 draws
  // make 165.
  const fitCount = shotIds.length + 1 + replicates;
  let fitsDone = 0;
  const fly = rememberedFlights(predictor, atmosphere);
  // Finds the best coefficient for a sample, null if there is none, and passes on each pause of
  // the search. The count rises only when a search has ended, so the part told stays the same
  // during one and never reaches 1: the last of 165 fits tells 164/165.
  function* bestBc(sample: readonly Round[]): Generator<number, number | null, void> {
    const search = minimizeBc(sample, fly, lowerBcG7, upperBcG7, settings.flownSearchSteps);
    let step = search.next();
    for (; !step.done; step = search.next()) yield fitsDone / fitCount;
    fitsDone += 1;
    return step.value;
  }

  const perShotFits: ApparentG7RoundFit[] = [];
  for (const shotId of shotIds) {
    // More than one round may share the id, and these are then fitted together.
    const own = rounds.filter((round) => round.shotId === shotId);
    perShotFits.push(roundFit(shotId, own, yield* bestBc(own), fly));
  }
  const fittedBcG7 = yield* bestBc(rounds);
  // The fits of the single rounds are dropped here, but earlier blockers are kept ahead of the new
  // one.
  if (fittedBcG7 === null) return blockedFit(reference, [...blockers, NO_CANDIDATE]);
  const resampledBcs: number[] = [];
  // The seed is fixed and the generator made anew for each fit, so the same rounds give the same
  // interval. Another use of it in between would shift all later draws.
  const random = mulberry32(169328862);
  for (let replicate = 0; replicate < replicates; replicate += 1) {
    // Draws as many rounds as there are, and the same one may come up again. Whole rounds are
    // drawn, not gates, so that errors shared by the gates of one round stay together.
    const bcG7 = yield* bestBc(rounds.map(() => rounds[Math.floor(random() * rounds.length)]!));
    // A draw without a coefficient is left out, so there may be fewer values than replicates.
    if (bcG7 !== null) resampledBcs.push(bcG7);
  }

  // These are measured against the common coefficient, while each round's own fit has residuals
  // against its own.
  const residuals = residualRows(rounds, fittedBcG7, fly);
  const residualRmsFps = rootMeanSquare(residuals);
  // Rounds that could not be fitted don't count towards the spread.
  const spread = standardDeviation(
    perShotFits.flatMap((shot) => (shot.fittedBcG7 === null ? [] : [shot.fittedBcG7])),
  );
  return {
    status: blockers.length === 0 ? 'qualified' : 'blocked',
    fitKind: 'private_apparent_g7',
    reference,
    fittedBcG7,
    residualRmsFps,
    perShotFits,
    residuals,
    perShotBcStandardDeviation: spread,
    confidence: confidence(resampledBcs, residualRmsFps, sigmaFps, [
      `${shotIds.length} accepted round(s), ${gateCount} downrange gate(s), ${rangeSpanM.toFixed(1)} m measured span.`,
      `Residual RMS ${residualRmsFps.toFixed(2)} fps; per-round G7 spread ${spread?.toFixed(4) ?? 'unavailable'}.`,
    ]),
    acceptedShotCount: shotIds.length,
    acceptedPointCount: gateCount,
    rangeSpanM,
    blockers,
    applied: false,
  };
}

function isMeasured(air: StationAtmosphere | null | undefined): air is StationAtmosphere {
  // The limits themselves are accepted. A value that is NaN fails its comparison and so the whole
  // check.
  return (
    !!air &&
    air.temperatureC >= -60 &&
    air.temperatureC <= 60 &&
    air.stationPressureHpa >= 500 &&
    air.stationPressureHpa <= 1100 &&
    air.relativeHumidityPercent >= 0 &&
    air.relativeHumidityPercent <= 100
  );
}

/** The answer when nothing could be fitted. */
export function blockedFit(
  reference: G7ReferenceAttestation | null,
  blockers: ApparentG7Blocker[],
): ApparentG7FitResult {
  // The messages of the blockers also serve as the rationale, so the reason can be read in either
  // place.
  return {
    status: 'blocked',
    fitKind: 'private_apparent_g7',
    reference,
    fittedBcG7: null,
    residualRmsFps: null,
    perShotFits: [],
    residuals: [],
    perShotBcStandardDeviation: null,
    confidence: {
      level: 'unavailable',
      lower95BcG7: null,
      upper95BcG7: null,
      bootstrapReplicates: 0,
      rationale: blockers.map(({ message }) => message),
    },
    acceptedShotCount: 0,
    acceptedPointCount: 0,
    rangeSpanM: null,
    blockers,
    applied: false,
  };
}

/** What keeps a fit from being offered; it is shown all the same. */
function qualificationBlockers(
  { minimumAcceptedShots, minimumAcceptedPoints, minimumRangeSpanM }: typeof DEFAULTS,
  isInvalid: boolean,
  shotCount: number,
  gateCount: number,
  rangeSpanM: number,
): ApparentG7Blocker[] {
  // Every check is listed whether it applies or not, so several reasons may be given at once, in
  // this order.
  const checks: [applies: boolean, code: string, message: string][] = [
    [
      isInvalid,
      'physically_invalid_trace',
      'One or more gates were excluded because their distance/velocity was physically invalid. Review the raw trace before applying a candidate.',
    ],
    [
      shotCount < minimumAcceptedShots,
      'not_enough_accepted_shots',
      `At least ${minimumAcceptedShots} accepted rounds with downrange gates are required for an Apply-eligible apparent G7 fit.`,
    ],
    [
      gateCount < minimumAcceptedPoints,
      'not_enough_valid_gates',
      `At least ${minimumAcceptedPoints} valid downrange gates are required for an Apply-eligible apparent G7 fit.`,
    ],
    [
      gateCount === 0 || rangeSpanM < minimumRangeSpanM,
      'insufficient_downrange_span',
      `A measured downrange span of at least ${minimumRangeSpanM} m is required; do not infer G7 from muzzle velocity alone.`,
    ],
  ];
  // Drops the checks that don't apply, then the flag itself.
  return checks.filter(([applies]) => applies).map(([, code, message]) => ({ code, message }));
}

function roundFit(
  shotId: string,
  rounds: Round[],
  fittedBcG7: number | null,
  fly: FlyRound,
): ApparentG7RoundFit {
  // Null alone means that there is no fit, and the residuals can only be worked out with a
  // coefficient.
  const isFitted = fittedBcG7 !== null;
  return {
    shotId,
    fittedBcG7,
    residualRmsFps: isFitted ? rootMeanSquare(residualRows(rounds, fittedBcG7, fly)) : null,
    includedPointCount: rounds.reduce((count, round) => count + round.distancesM.length, 0),
    blockers: isFitted ? [] : [UNFITTED_ROUND],
  };
}

function residualRows(rounds: Round[], bcG7: number, fly: FlyRound): ApparentG7Residual[] {
  // Predicted velocities, measured ones, distances and uncertainties are matched by position, so
  // all four must keep the same order of gates.
  return rounds.flatMap((round) =>
    fly(round, bcG7).velocitiesFps.map((predictedVelocityFps, i) => {
      const measuredVelocityFps = round.velocitiesFps[i]!;
      const residualFps = measuredVelocityFps - predictedVelocityFps;
      // The size counts in uncertainties of the gate: 10 fps off with an uncertainty of 5 makes 2.
      const size = Math.abs(residualFps / round.sigmasFps[i]!);
      // Up to the limit a gate counts fully, beyond it in inverse proportion: at twice the limit
      // its weight is 0.5. The weight is only reported here and changes no residual.
      return {
        shotId: round.shotId,
        distanceM: round.distancesM[i]!,
        measuredVelocityFps,
        predictedVelocityFps,
        residualFps,
        robustWeight: size <= HUBER_LIMIT ? 1 : HUBER_LIMIT / size,
      };
    }),
  );
}

/**
 * Every gate counts the same here, whatever its robust weight, so a stray one raises the result in
 * full. It needs at least one row, as 0 / 0 would give NaN.
 */
function rootMeanSquare(residuals: ApparentG7Residual[]): number {
  const squares = residuals.reduce((sum, { residualFps }) => sum + residualFps * residualFps, 0);
  return Math.sqrt(squares / residuals.length);
}

function standardDeviation(values: number[]): number | null {
  // Dividing by one less than the count needs two values. For 0.24 and 0.26 the squares add up to
  // 0.0002, which gives about 0.0141.
  if (values.length < 2) return null;
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
  const squares = values.reduce((sum, value) => sum + (value - mean) ** 2, 0);
  return Math.sqrt(squares / (values.length - 1));
}

/*
 * Turns the results of a Range Day into one proposed G7 coefficient with its interval, residuals
 * and diagnostics, or throws a text that says why none is offered. The fit points go through a
 * single evaluator, so the search, the baseline and the slope trials share its memory and its
 * progress count. What the search finds must then pass a row of gates whose order matters: the
 * slopes give the information, this and the scatter give the interval and the test for chance, and
 * the wind is judged last.
 */
import { RADIANS_PER_MOA } from '../../ballistics/angles';
import { liftOfShotRad } from '../../ballistics/crosswind-lift';
import { immutableSnapshot, recordFingerprint, requireFinite } from '../../shared/record-integrity';
import { countDistances } from '../ledger/distances';
import type {
  CalibrationEvidenceLink,
  CalibrationLedger,
  CalibrationProfileValues,
  CalibrationProfileVersion,
  CalibrationRangeDay,
  FitResidual,
  FitterDiagnostics,
  ParameterChange,
  TrajectoryComparison,
} from '../ledger/ledger-types';
import { buildFitData, type FitPoint, HIGHEST_G7, LOWEST_G7 } from './fit-data';
import { hitLines, whatWouldHelp } from './fit-help';
import { CHANCE, mayBeChance, provenInterval } from './g7-proof';
import { bestBc, type Evaluation, evaluator, sum } from './g7-search';
import { NOTHING_TO_FIND, sameMissText } from './same-miss';

const NO_CHANGE = `The multi-distance evidence does not support a material G7 change. The calculator already agrees with it.\n\n${NOTHING_TO_FIND}`;

const OF_WIND = `These shots ask for no other G7: their crosswind may have done what they missed by, because it sends bullets up or down a little.\n\n${NOTHING_TO_FIND}`;

export interface G7FitOptions {
  lowerBcG7?: number;
  upperBcG7?: number;
}

export interface G7FitResult {
  fitterVersion: string;
  baseProfile: CalibrationProfileVersion;
  baseBcG7: number;
  fittedBcG7: number;
  candidateValues: CalibrationProfileValues;
  candidateFingerprint: string;
  confidenceInterval: NonNullable<ParameterChange['confidenceInterval']>;
  /**
   * Evidence, residuals and trajectory comparison are mapped from the same points in the same
   * order, so one index means one shot in all three.
   */
  evidence: readonly CalibrationEvidenceLink[];
  residuals: readonly FitResidual[];
  trajectoryComparison: readonly TrajectoryComparison[];
  diagnostics: FitterDiagnostics;
}

/** The G7 coefficient that best explains the results of a Range Day. Fails with a sentence when none may be offered. */
export function fitG7Calibration(
  ledger: CalibrationLedger,
  day: CalibrationRangeDay,
  options: G7FitOptions = {},
): G7FitResult {
  const steps = g7FitSteps(ledger, day, options);
  // The fractions that the steps yield are dropped here; the value is the fit only once done is
  // true.
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}

/**
 * The same fit, pausing before every trajectory with the part done so far (0 to 1): it takes seconds on a phone.
 * Whoever stops asking has cancelled it.
 */
export function* g7FitSteps(
  ledger: CalibrationLedger,
  day: CalibrationRangeDay,
  options: G7FitOptions = {},
): Generator<number, G7FitResult, void> {
  const { points, baseProfile, baseBcG7 } = buildFitData(day, ledger);
  // One result on the wrong side is refused like a bad plan, and mended at once.
  const refusal = (reason: string) =>
    new Error(
      [
        reason,
        hitLines(
          ledger,
          points.map(({ link }) => link),
        ),
        'If one of these was mistyped, press CORRECT RESULT at its distance, and propose again.',
        whatWouldHelp(ledger, day, baseProfile.values),
      ].join('\n\n'),
    );
  const [lower, upper] = searchInterval(baseBcG7, options);
  const evaluate = evaluator(points, lower, upper);

  const fittedBcG7 = yield* bestBc(evaluate, lower, upper);
  // The search narrows towards a bound without landing exactly on it, so a fit close to one counts
  // as lying on it. With a baseline of 0.3 and uncut default bounds of 0.195 and 0.405, anything
  // within 0.000525 of either is refused.
  const room = Math.min(fittedBcG7 - lower, upper - fittedBcG7);
  if (room <= Math.max(1e-6, 0.0025 * (upper - lower))) {
    throw refusal(
      'The best G7 fit lies on a search boundary; the candidate is not physically identifiable. Check muzzle velocity, zero and the entered results first.',
    );
  }
  // Leaves before the baseline is flown, and keeps a change of zero out of the sign test for the
  // wind further down.
  if (Math.abs(fittedBcG7 - baseBcG7) < 1e-7) throw new Error(NO_CHANGE);
  const before = yield* evaluate(baseBcG7);
  const after = yield* evaluate(fittedBcG7);
  const sameMissMoa = sameMissOf(points, before, after);
  if (sameMissMoa !== null) {
    const shots = points.map(({ shot }) => shot);
    // An empty text from sameMissText falls through to the sentence that nothing needs changing.
    throw new Error(sameMissText(ledger, shots, sameMissMoa) || NO_CHANGE);
  }

  // A thousandth of the coefficient, 0.0003 for 0.3, but never more than the room to the nearer
  // bound. The evaluator clamps what lies outside, and a clamped neighbour would make the division
  // by twice the step wrong.
  const stepBc = Math.min(room, Math.max(1e-5, 0.001 * fittedBcG7));
  const above = yield* evaluate(fittedBcG7 + stepBc);
  const below = yield* evaluate(fittedBcG7 - stepBc);
  // Central differences in MOA per unit of G7. The signs are kept because the lift of the wind
  // needs them below; the gates and diagnostics take the absolute values.
  const slopes = points.map((_, i) => (above.predictedMoa[i]! - below.predictedMoa[i]!) / (2 * stepBc));
  const sensitivities = slopes.map(Math.abs);
  // One over the square root of this serves as the standard error of the coefficient, in the
  // interval as well as in the test for chance.
  const information = sum(points.map(({ weight }, i) => weight * sensitivities[i]! ** 2));
  const leastSensitivity = Math.min(...sensitivities);
  const greatestSensitivity = Math.max(...sensitivities);
  // Written as a negated conjunction so that NaN is refused too: each comparison with it is false.
  if (!(information > 1e-8 && information < Number.POSITIVE_INFINITY && greatestSensitivity > 0.05)) {
    throw refusal('The selected distances do not identify G7 strongly enough to create a proposal.');
  }

  // Results that scatter more than they claim to widen the interval; good luck never narrows it.
  const scatter = Math.sqrt(Math.max(1, after.misfit / (points.length - 1)));
  // Interval and chance are judged by the same three figures. The scatter divides the misfit by
  // one less than the number of points, as one coefficient was fitted: four points with a misfit
  // of 27 give 3, and a misfit of 2 stays at 1.
  const proof = { resultCount: points.length, information, scatter };
  const confidenceInterval = provenInterval(fittedBcG7, proof);
  if (!confidenceInterval) {
    throw refusal('The evidence cannot produce a finite physical 95% confidence interval for G7.');
  }
  // With an information of 40000 and a scatter of 1, a change under 2 / 200 = 0.01 may be chance:
  // 0.3 to 0.305 is not offered. Scatter beyond CHANCE means that the results disagree among
  // themselves, so they are listed for correction; otherwise they simply agree with the baseline.
  if (mayBeChance(fittedBcG7 - baseBcG7, proof)) {
    throw scatter > CHANCE
      ? refusal('These results contradict each other, and no other G7 explains them better than chance.')
      : new Error(NO_CHANGE);
  }

  // What the usual lift of their winds makes of the coefficient: no solution knows it.
  const liftedBc =
    sum(
      points.map(
        ({ shot, weight }, i) => (weight * slopes[i]! * (liftOfShotRad(shot) ?? 0)) / RADIANS_PER_MOA,
      ),
    ) / information;
  // The lift of each shot, taken as zero where none is known, was turned into a shift of the
  // coefficient by the weights and slopes of the fit. Adding that shift leaves the change that the
  // results would ask for without it.
  const inCalm = fittedBcG7 + liftedBc - baseBcG7;
  // A change of +0.02 with a shift of -0.03 leaves -0.01: the direction has turned, so the wind
  // may explain it all. A remainder with the same sign must still exceed chance. The shift only
  // decides here; the candidate keeps the uncorrected fit.
  if (inCalm * (fittedBcG7 - baseBcG7) <= 0 || mayBeChance(inCalm, proof)) throw new Error(OF_WIND);

  // Only the coefficient differs from the base profile. The fingerprint is taken from this
  // snapshot, so it covers the values that were kept as well.
  const candidateValues = immutableSnapshot(
    { ...baseProfile.values, bcG7: fittedBcG7 },
    'G7 candidate profile',
  );
  // Only warns. If the strongest distance has a sensitivity of 40, one below 2 sets it off.
  const isOneWeak = leastSensitivity < 0.05 * greatestSensitivity;
  // Rank and condition number are constants because a single parameter gives a Jacobian of one
  // column, and the sensitivity gate has shown that this column is not zero.
  return immutableSnapshot(
    {
      fitterVersion: 'bounded-g7-multidistance-1.0',
      baseProfile,
      baseBcG7,
      fittedBcG7,
      candidateValues,
      candidateFingerprint: recordFingerprint(candidateValues),
      confidenceInterval,
      evidence: points.map(({ link }) => link),
      residuals: residualsOf(points, before, after),
      trajectoryComparison: points.map(({ shot }, i) => ({
        distanceM: shot.target.distanceM,
        beforeMoa: before.predictedMoa[i]!,
        afterMoa: after.predictedMoa[i]!,
      })),
      diagnostics: {
        identifiable: true,
        jacobianRank: 1,
        parameterCount: 1,
        conditionNumber: 1,
        warnings: isOneWeak
          ? ['One fit distance has weak G7 sensitivity relative to the strongest distance.']
          : [],
        distinctDistanceCount: countDistances(points.map(({ shot }) => shot.target.distanceM)),
        weightedRmsBeforeMoa: weightedRms(points, before),
        weightedRmsAfterMoa: weightedRms(points, after),
        information,
        minAbsSensitivityMoaPerBc: leastSensitivity,
        maxAbsSensitivityMoaPerBc: greatestSensitivity,
        searchLowerBcG7: lower,
        searchUpperBcG7: upper,
        confidenceLevel: confidenceInterval.level,
      },
    },
    'Bounded multi-distance G7 fit',
  );
}

/** What the turret lacks alike at every distance, if that explains the results better than the best coefficient does. */
function sameMissOf(points: readonly FitPoint[], before: Evaluation, after: Evaluation): number | null {
  const misses = points.map(({ observedMoa, weight }, i) => ({
    missMoa: observedMoa - before.predictedMoa[i]!,
    weight,
  }));
  // The weighted mean is the constant offset with the smallest misfit, which makes it a fair rival
  // to the best coefficient.
  const meanMoa =
    sum(misses.map(({ missMoa, weight }) => missMoa * weight)) / sum(misses.map(({ weight }) => weight));
  const misfit = sum(misses.map(({ missMoa, weight }) => weight * (missMoa - meanMoa) ** 2));
  // The offset must lower the misfit of the baseline by at least 4. Misses of 0.5, 0.6 and 0.4 MOA
  // with weights of 100 have a misfit of 77, and of 2 around their mean, so the gain of 75 is no
  // chance.
  const isChance = before.misfit - misfit < CHANCE ** 2;
  // Beating the coefficient is not enough: the offset must also fit well in itself, with a misfit
  // of at most 4 for three points.
  return !isChance && misfit < after.misfit && misfit <= 2 * (points.length - 1) ? meanMoa : null;
}

/**
 * Bounds left out become 65% and 135% of the baseline, and both are then cut to the range of G7
 * values allowed.
 */
function searchInterval(
  baseBcG7: number,
  { lowerBcG7, upperBcG7 }: G7FitOptions,
): readonly [lower: number, upper: number] {
  const lower = requireFinite(lowerBcG7 ?? 0.65 * baseBcG7, 'Lower G7 search bound');
  const upper = requireFinite(upperBcG7 ?? 1.35 * baseBcG7, 'Upper G7 search bound');
  const interval = [Math.max(LOWEST_G7, lower), Math.min(HIGHEST_G7, upper)] as const;
  // The baseline must lie strictly inside, or the fit could move away from it in one direction
  // only.
  if (interval[0] < baseBcG7 && baseBcG7 < interval[1]) return interval;
  throw new Error('G7 search bounds must be physical and must contain the immutable baseline BC.');
}

/**
 * The misses before and after are absolute; their direction can still be read from the observed
 * and predicted values beside them.
 */
function residualsOf(points: readonly FitPoint[], before: Evaluation, after: Evaluation): FitResidual[] {
  return points.map(({ link, shot, observedMoa, weight }, i) => {
    const predictedBeforeMoa = before.predictedMoa[i]!;
    const predictedAfterMoa = after.predictedMoa[i]!;
    return {
      distanceM: shot.target.distanceM,
      observationId: link.observationId,
      beforeMoa: Math.abs(predictedBeforeMoa - observedMoa),
      afterMoa: Math.abs(predictedAfterMoa - observedMoa),
      weight,
      observedMoa,
      predictedBeforeMoa,
      predictedAfterMoa,
    };
  });
}

/**
 * Dividing by the weights brings the misfit back to MOA: weights of 100 and 300 with a misfit of 4
 * give 0.1.
 */
function weightedRms(points: readonly FitPoint[], { misfit }: Evaluation): number {
  return Math.sqrt(misfit / sum(points.map(({ weight }) => weight)));
}

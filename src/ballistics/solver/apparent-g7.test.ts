/*
 * Flies made-up rounds with a known G7 coefficient of 0.25 and checks that the fit finds it again.
 * Most cases use a quick formula in place of the standard predictor, and errors are added by
 * arithmetic on the round and gate numbers, so that each run sees the same data. Besides the
 * coefficient, the cases cover its interval, the reasons that block a fit, the bounds of accepted
 * input and the progress that the stepwise form reports.
 */
import { describe, expect, test } from 'vitest';
import { apparentG7FitSteps, fitPrivateApparentG7 } from './apparent-g7';
import type { ApparentG7FitOptions, ApparentG7Shot } from './apparent-g7-types';
import { G7_REFERENCE_ATTESTATION } from './g7-table';
import { tracePoints } from './gate-trace';
import { type G7VelocityPredictor, standardG7VelocityPredictor } from './velocity-predictor';

const atmosphere = { temperatureC: 20, stationPressureHpa: 1000, relativeHumidityPercent: 50 };

/** Loses speed by a formula, so that the hundreds of fits of an interval take no time. */
const quick: G7VelocityPredictor = {
  reference: G7_REFERENCE_ATTESTATION,
  // The air is ignored. With a coefficient of 0.25, a round of 2700 fps has 2700 × exp(-0.0576),
  // about 2549 fps, left at 90 m.
  predictVelocityFps: ({ bcG7, muzzleVelocityFps, distanceM }) =>
    muzzleVelocityFps * Math.exp((-1.6e-4 * distanceM) / bcG7),
};

/**
 * Builds rounds that slow down as 0.25 asks for, each 7 fps faster at the muzzle than the one
 * before. What `errorFps` returns is added to the velocity at a gate, never to that at the muzzle.
 */
function rounds(
  predictor: G7VelocityPredictor,
  {
    count = 4,
    muzzleFps = 2700,
    distancesM = [10, 30, 60, 90],
    errorFps = (_round: number, _gate: number): number => 0,
  } = {},
): ApparentG7Shot[] {
  return Array.from({ length: count }, (_, round) => {
    const muzzleVelocityFps = muzzleFps + 7 * round;
    return {
      shotId: `shot-${round}`,
      muzzleVelocityFps,
      points: distancesM.map((distanceM, gate) => ({
        distanceM,
        velocityFps:
          predictor.predictVelocityFps({ bcG7: 0.25, muzzleVelocityFps, distanceM, atmosphere }) +
          errorFps(round, gate),
      })),
    };
  });
}

/**
 * The options come last, so that a case can replace the air or the predictor, even by null.
 */
const fitBc = (shots: ApparentG7Shot[], options: ApparentG7FitOptions = {}) =>
  fitPrivateApparentG7(shots, { atmosphere, predictor: quick, ...options });

test('finds the coefficient that slowed the rounds down', () => {
  const result = fitBc(rounds(standardG7VelocityPredictor), {
    predictor: standardG7VelocityPredictor,
    bootstrapReplicates: 20,
  });
  // The gates stand at 10 to 90 m, hence the span of 80.
  expect(result).toMatchObject({ status: 'qualified', blockers: [], applied: false, rangeSpanM: 80 });
  expect(result.fittedBcG7).toBeCloseTo(0.25, 6);
  expect(result.perShotFits.map(({ fittedBcG7 }) => fittedBcG7?.toFixed(6))).toEqual(
    Array(4).fill('0.250000'),
  );
});

test('says how far the coefficient may be trusted, and says the same again', () => {
  // The remainder runs from 0 to 8, so the errors stay within -4 and 4 fps, less than the default
  // uncertainty of 5.
  const measured = rounds(quick, { count: 8, errorFps: (round, gate) => ((round * 7 + gate * 5) % 9) - 4 });
  const result = fitBc(measured);
  const { level, lower95BcG7, upper95BcG7, rationale } = result.confidence;
  expect(lower95BcG7!).toBeLessThan(result.fittedBcG7!);
  expect(upper95BcG7!).toBeGreaterThan(result.fittedBcG7!);
  expect(level).toBe('high');
  expect(rationale).toEqual([
    '8 accepted round(s), 32 downrange gate(s), 80.0 m measured span.',
    `Residual RMS ${result.residualRmsFps!.toFixed(2)} fps; per-round G7 spread ${result.perShotBcStandardDeviation!.toFixed(4)}.`,
    `Deterministic round-resampling 95% interval ${lower95BcG7!.toFixed(4)}–${upper95BcG7!.toFixed(4)} G7 (160 replicates).`,
    'This is a private apparent G7 candidate, not a global solver update or a custom drag model.',
  ]);
  // The rounds are drawn again from a fixed seed, so even the interval must come out the same.
  expect(fitBc(measured)).toEqual(result);
});

test.each([
  ['far above the speed of sound', 2700, 0],
  ['falling through it', 1250, 0],
  ['with stray gates', 2700, -60],
])('finds between flights what flying every step finds: %s', (_, muzzleFps, strayFps) => {
  const measured = rounds(standardG7VelocityPredictor, {
    count: 6,
    muzzleFps,
    // A stray gate is one whose number is that of its round: with four gates, rounds 0 to 3 have
    // one each, and rounds 4 and 5 have none.
    errorFps: (round, gate) => ((round * 7 + gate * 5) % 9) - 4 + (round === gate ? strayFps : 0),
  });
  const fitted = (options: ApparentG7FitOptions) => {
    const { status, fittedBcG7, perShotFits, confidence } = fitBc(measured, {
      predictor: standardG7VelocityPredictor,
      bootstrapReplicates: 40,
      ...options,
    });
    const { level, lower95BcG7, upper95BcG7 } = confidence;
    const bcs = [fittedBcG7, lower95BcG7, upper95BcG7, ...perShotFits.map((round) => round.fittedBcG7)];
    return { status, level, bcs };
  };
  // With endless flown steps the search never reads between flights, which gives the values that
  // the default of 15 steps has to match.
  const { bcs, ...verdict } = fitted({ flownSearchSteps: Number.POSITIVE_INFINITY });
  expect(fitted({})).toEqual({ ...verdict, bcs: bcs.map((bcG7) => expect.closeTo(bcG7!, 6)) });
});

test('a stray gate counts little', () => {
  const { fittedBcG7, residuals } = fitBc(
    rounds(quick, { errorFps: (round, gate) => (round === 1 && gate === 2 ? -300 : 0) }),
  );
  // The stray gate is 300 fps off, some 60 times its uncertainty of 5 fps. At full weight it would
  // pull the common coefficient away from 0.25.
  expect(Math.abs(fittedBcG7! - 0.25)).toBeLessThan(0.005);
  expect(residuals.filter(({ robustWeight }) => robustWeight < 1)).toMatchObject([
    { shotId: 'shot-1', distanceM: 60 },
  ]);
});

describe('a fit that may not be offered is shown with the reason', () => {
  const fourGates = rounds(quick);

  // Each blocked case breaks one rule and keeps the others. Two rounds with six gates each still
  // make 12 gates over 50 m, and 4 + 4 + 3 gates make 11 from three rounds. Rounds that are listed
  // twice bring 16 gates but only two different ids. A round without a speed blocks the fit
  // although the other four would do, unless it was left out beforehand.
  test.each([
    [
      'two rounds',
      rounds(quick, { count: 2, distancesM: [5, 15, 25, 35, 45, 55] }),
      ['not_enough_accepted_shots'],
    ],
    [
      'eleven gates',
      [...fourGates.slice(0, 2), { ...fourGates[2]!, points: fourGates[2]!.points.slice(0, 3) }],
      ['not_enough_valid_gates'],
    ],
    ['39.9 m', rounds(quick, { distancesM: [10, 30, 49.9] }), ['insufficient_downrange_span']],
    ['40 m', rounds(quick, { distancesM: [10, 30, 50] }), []],
    [
      'a round that counts twice',
      [...fourGates.slice(0, 2), ...fourGates.slice(0, 2)],
      ['not_enough_accepted_shots'],
    ],
    [
      'a round without a speed',
      [...fourGates, { ...fourGates[0]!, muzzleVelocityFps: 0 }],
      ['physically_invalid_trace'],
    ],
    ['a round left out', [...fourGates, { ...fourGates[0]!, muzzleVelocityFps: 0, included: false }], []],
  ])('%s', (_, shots, codes) => {
    const result = fitBc(shots, { bootstrapReplicates: 20 });
    expect(result.blockers.map(({ code }) => code)).toEqual(codes);
    expect(result.status).toBe(codes.length ? 'blocked' : 'qualified');
    // The coefficient is found whether or not it may be offered.
    expect(result.fittedBcG7).toBeCloseTo(0.25, 6);
    // A blocked fit skips the resampling, so it has no interval to show.
    if (codes.length)
      expect(result.confidence).toMatchObject({ level: 'unavailable', bootstrapReplicates: 0 });
  });
});

// The first four cases stop before any round is flown: the air may have up to 60 °C and no less
// than 500 hPa, and the upper bound must exceed the lower. The last one passes these checks and
// fails in the search.
test.each([
  ['no predictor', { predictor: null }, 'g7_reference_data_not_approved'],
  ['61 °C', { atmosphere: { ...atmosphere, temperatureC: 61 } }, 'invalid_atmosphere'],
  ['499 hPa', { atmosphere: { ...atmosphere, stationPressureHpa: 499 } }, 'invalid_atmosphere'],
  ['no search interval', { lowerBcG7: 0.5, upperBcG7: 0.5 }, 'optimizer_failed'],
  [
    'rounds that never arrive',
    { predictor: { ...quick, predictVelocityFps: () => Number.NaN } },
    'optimizer_failed',
  ],
])('%s: nothing is fitted', (_, options, code) => {
  const result = fitBc(rounds(quick), options);
  expect(result.blockers.map((blocker) => blocker.code)).toEqual([code]);
  // Even where the rounds were accepted before the search failed, the answer counts none of them.
  expect(result).toMatchObject({
    status: 'blocked',
    fittedBcG7: null,
    perShotFits: [],
    acceptedShotCount: 0,
  });
  expect(result.confidence.rationale).toEqual([result.blockers[0]!.message]);
});

test('gates are accepted up to 15 fps above the muzzle, each with its own uncertainty', () => {
  // Velocity, signal to noise, and the uncertainty expected with a default of 5 fps; null stands
  // for a gate that is turned away. The muzzle velocity is 2700 fps, so 2715 is just accepted. A
  // ratio of 50 narrows the uncertainty to 2, while one of 10 or 0 leaves it at the default.
  const gates = [
    [2715, undefined, 5],
    [2715.01, undefined, null],
    [0, undefined, null],
    [2600, 50, 2],
    [2600, 0, 5],
    [2600, 10, 5],
    [2600, 200, 1],
  ] as const;
  const points = gates.map(([velocityFps, snr]) => ({ distanceM: 20, velocityFps, snr }));
  const { rounds: accepted, isInvalid } = tracePoints([{ shotId: 'a', muzzleVelocityFps: 2700, points }], 5);
  // The gates that were turned away add nothing to the expected list, so this also checks that the
  // others keep their order.
  expect(accepted[0]?.sigmasFps).toEqual(gates.flatMap(([, , sigmaFps]) => sigmaFps ?? []));
  expect(isInvalid).toBe(true);
});

test('the fit can be watched on its way', () => {
  const steps = apparentG7FitSteps(rounds(quick), { atmosphere, predictor: quick });
  const parts: number[] = [];
  let step = steps.next();
  for (; !step.done; step = steps.next()) parts.push(step.value);
  // The part done may stand still between two pauses, but must not fall.
  expect(parts).toEqual([...parts].sort((a, b) => a - b));
  expect(parts[0]).toBe(0);
  // Four rounds, the common fit and 160 resampled ones make 165 fits. During the last of them 164
  // are done, which is 0.994.
  expect(parts.at(-1)).toBeGreaterThan(0.99);
  expect(step.value).toEqual(fitBc(rounds(quick)));
});

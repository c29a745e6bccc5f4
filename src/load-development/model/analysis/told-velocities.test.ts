/*
 * Checks how velocities are told to people once an analysis has counted them, and which
 * temperature goes along to a load. Fixture shots or chronograph summaries go through the analysis
 * first, and its result is then told again together with the runs. Where a chronograph gave only
 * an average, the expected values depend on both: the analysis holds one value, the run holds the
 * shot count and spread.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../../document/normalize';
import { measuredAtC } from '../../../records/velocity/measured-warmth';
import { ladder } from '../testing/plan-fixture';
import { exclusionOf, shootStep, velocities } from '../testing/shot-step';
import { runDevelopmentAnalysis } from './run-analysis';
import { toldPoints, velocityAt } from './told-velocities';

const summary = (shots: number, average: number, es: number | null, sd: number | null) => ({
  actualShotsFired: shots,
  summaryAverageVelocityFps: average,
  summaryEsFps: es,
  summarySdFps: sd,
});

/**
 * Each argument becomes a run of its own at the single test point, so two arguments are pooled and
 * one is not. Nothing is excluded, so the curated velocity rests on all the shots.
 */
const told = (...executions: Parameters<typeof shootStep>[1][number][number][]) => {
  const shot = shootStep(
    ladder(['41']),
    executions.map((points) => [points]),
  );
  const [point] = toldPoints(runDevelopmentAnalysis(shot), shot.runs);
  return point!.curatedVelocity;
};

test('what a chronograph summed up is told as it showed it', () => {
  expect(told(summary(5, 2700, 25, 9.5))).toMatchObject({
    n: 5,
    mean: 2700,
    sampleStandardDeviation: 9.5,
    extremeSpread: 25,
  });
  expect(told(summary(5, 2700, null, null))).toMatchObject({ n: 5, extremeSpread: null });
  // A count of 0 is told as unknown, not as zero shots, and the spread that was shown stays.
  expect(told(summary(0, 2700, 25, 9.5))).toMatchObject({ n: null, extremeSpread: 25 });
  // One shot has no spread: null, not 0.
  expect(told(velocities(2700))).toMatchObject({ n: 1, sampleStandardDeviation: null, extremeSpread: null });
});

test('together with other runs it weighs as much as it has shots', () => {
  // 2690, 2700, 2710 have a mean of 2700 and an SD of 10: the sum says the same of them as the single shots do.
  const single = told(velocities(2690, 2700, 2710), velocities(2720, 2730));
  const pooled = told(summary(3, 2700, 20, 10), velocities(2720, 2730));
  // The mean is (3 × 2700 + 2 × 2725) / 5 = 2710. The spread is only a lower bound: 2700, 2720 and
  // 2730 lie 30 apart, though the single shots, from 2690 to 2730, lie 40 apart.
  expect(pooled).toMatchObject({ n: 5, mean: single.mean, isSpreadAtLeast: true, extremeSpread: 30 });
  // Squares within and between the runs add up to 200 + 300 + 50 + 450 = 1000, and the root of
  // 1000 / 4 is about 15.81, as for the five single shots.
  expect(pooled.sampleStandardDeviation).toBeCloseTo(single.sampleStandardDeviation!, 9);
  // A missing deviation in a run of several shots leaves the pooled one unknown. The chronograph's
  // own 50 exceeds the 30 between the values, so it becomes the least spread.
  expect(told(summary(3, 2700, 50, null), velocities(2720, 2730))).toMatchObject({
    n: 5,
    sampleStandardDeviation: null,
    extremeSpread: 50,
  });
});

test('what the owner left out, or has changed since, is no part of it', () => {
  const shot = shootStep(ladder(['41']), [[summary(5, 2700, 25, 9.5)], [summary(3, 2730, 12, 4)]]);
  // Only the second run is left out. The raw mean still weighs both: (5 × 2700 + 3 × 2730) / 8 =
  // 2711.25.
  const dispositions = [exclusionOf(shot.runs[1]!)];
  const analysis = runDevelopmentAnalysis({ ...shot, dispositions });
  const [point] = toldPoints(analysis, shot.runs, dispositions);
  expect(point).toMatchObject({
    curatedVelocity: { n: 5, mean: 2700 },
    rawVelocity: { n: 8, mean: 2711.25 },
  });
  const corrected = shot.runs.map((run) => ({
    ...run,
    results: run.results.map((result) => ({ ...result, summaryAverageVelocityFps: 2650 })),
  }));
  // The changed runs now average 2650, which no longer matches the analysed (2700 + 2730) / 2 =
  // 2715. The telling then falls back to the analysed mean, without weights.
  expect(toldPoints(analysis, corrected, dispositions)[0]!.rawVelocity.mean).toBe(2715);
});

test.each<[string, air: (number | null)[], ammunition: number | null, atC: number | null]>([
  ['as its runs say', [-5, -4], null, -4.5],
  ['by the powder rather than the air', [-5, -5], 12, 12],
  ['by the run that says so', [-5, null], null, -5],
  ['not by two seasons', [-5, 28], null, null],
])('a load knows how warm it was when its velocity was measured here: %s', (_, air, ammunition, atC) => {
  const shot = shootStep(
    ladder(['41']),
    air.map(() => [velocities(2700, 2710)]),
  );
  const runs = shot.runs.map((run, i) => ({
    ...run,
    ambientTemperatureC: air[i]!,
    ammunitionTemperatureC: ammunition,
  }));
  const analysis = runDevelopmentAnalysis({ ...shot, runs });
  const snapshot = {
    runs,
    dispositions: [],
    evidence: [],
    rifles: [],
    developmentBatches: [],
    revisions: [],
  };
  // The temperature is a mean only while the runs lie at most 10 degrees apart: -5 and -4 give
  // -4.5, but -5 and 28 give none. A run's ammunition temperature goes before its air temperature.
  const { measured } = velocityAt('point-1', analysis, snapshot);
  const loads = [{ id: 'l', name: 'Match', muzzleVelocityFps: measured!.fps, velocityOfShots: measured }];
  const document = normalizeData({ loads });
  expect(measuredAtC(document.loads[0]!, document)).toBe(atC);
});

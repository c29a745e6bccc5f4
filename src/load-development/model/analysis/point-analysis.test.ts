/*
 * Checks how the measurements of one test point become its summaries. It covers the arithmetic and
 * the rounding, then which of several captures supplies a value, and last how exclusions change
 * the curated summaries but not the raw ones. All but the first two tests go through the whole
 * analysis with a single test point.
 */
import { expect, test } from 'vitest';
import type { DevelopmentPointResult, GroupMeasurements, SummaryCapture } from '../records/run-types';
import { NOTHING_MEASURED } from '../runs/runs';
import { ladder } from '../testing/plan-fixture';
import { cycles, exclusionOf, shootStep, velocities } from '../testing/shot-step';
import { developmentNumericSummary, roundDevelopmentMetric } from './numeric-summary';
import { runDevelopmentAnalysis } from './run-analysis';
import { holdsResults } from './run-evidence';

// Null, NaN and undefined are dropped before counting. The squares add up to 14, divided by n - 1
// = 2.
test('sums up what was measured', () => {
  // The mean is 4, the squares are 4, 1 and 9.
  expect(developmentNumericSummary([2, null, 3, Number.NaN, 7, undefined])).toEqual({
    n: 3,
    mean: 4,
    sampleStandardDeviation: Math.sqrt(7),
    extremeSpread: 5,
    minimum: 2,
    maximum: 7,
  });
  // One value has a spread of 0 but no standard deviation, as n - 1 would be 0.
  const one = { n: 1, mean: 5, sampleStandardDeviation: null, extremeSpread: 0, minimum: 5, maximum: 5 };
  expect(developmentNumericSummary([5])).toEqual(one);
  expect(developmentNumericSummary([null])).toMatchObject({ n: 0, mean: null, extremeSpread: null });
});

test.each([
  [1.23456, undefined, 1.2346],
  [2.5, 0, 3],
  [-2.5, 0, -2],
  [Number.POSITIVE_INFINITY, 2, null],
  [null, 2, null],
])('rounds %j to %j decimals: %j', (value, decimals, rounded) => {
  expect(roundDevelopmentMetric(value, decimals)).toBe(rounded);
});

/**
 * The distance is set on the run because a size in MOA can't become millimetres without it.
 */
const shootPoint = (result: Partial<DevelopmentPointResult>, distanceM: number | null = 100) => {
  const { runs, ...plan } = shootStep(ladder(['41']), [[result]]);
  return { ...plan, runs: [{ ...runs[0]!, distanceM }] };
};

/**
 * The minute must have one digit to keep the time valid.
 */
const capture = (id: string, minute: number, members: Partial<GroupMeasurements>) =>
  ({ id, capturedAt: `2026-08-20T12:0${minute}:00.000Z`, ...members }) as SummaryCapture;

/**
 * This one is earlier but has the greater id, so time and id would choose differently.
 */
const inMm = capture('b', 1, { groupSizeMm: 12, centroidXmm: 1 });
const inMoa = capture('a', 2, { groupSizeMoa: 1, meanRadiusMm: 5 });

// One MOA at 100 m is 29.0888 mm and so is half of one at 200 m. Where the distance is missing,
// the later capture in MOA yields nothing and the search goes on to the earlier one with 12 mm, or
// to the result's own 30 mm.
test.each<[string, Partial<DevelopmentPointResult>, number | null, number | null]>([
  ['the latest capture counts', { captures: [inMoa, inMm], groupSizeMm: 30 }, 100, 29.0888],
  ['one in MOA says nothing without a distance', { captures: [inMoa, inMm] }, null, 12],
  [
    'of two in one moment, the greater id',
    { captures: [capture('c', 1, { groupSizeMm: 13 }), inMm] },
    100,
    13,
  ],
  ["the result's own size stands in", { captures: [inMoa], groupSizeMm: 30 }, null, 30],
  ["the result's own size in MOA", { groupSizeMoa: 0.5 }, 200, 29.0888],
  ['nothing was measured', { groupSizeMoa: 0.5 }, 0, null],
])('size of a group: %s', (_, result, distanceM, sizeMm) => {
  const { pointAnalyses } = runDevelopmentAnalysis(shootPoint(result, distanceM));
  // A null mean passes through unrounded.
  const { mean, n } = pointAnalyses[0]!.rawGroupSizeMm;
  expect(mean && roundDevelopmentMetric(mean)).toBe(sizeMm);
  expect(pointAnalyses[0]!.groupCount).toBe(n);
});

// The radius is in the later capture, the horizontal centre only in the earlier one, and the
// vertical centre only in the result itself.
test('each measurement comes from the latest capture that has it', () => {
  const { pointAnalyses } = runDevelopmentAnalysis(shootPoint({ captures: [inMoa, inMm], centroidYmm: 7 }));
  expect(pointAnalyses[0]).toMatchObject({
    meanRadiusMm: { mean: 5 },
    rawCentroidXmm: { mean: 1 },
    rawCentroidYmm: { mean: 7 },
  });
});

/** What a run shows, after what was captured of it from first to last, however the phones' clocks went. */
const measuredAs = (...shown: Partial<GroupMeasurements>[]) => ({
  ...NOTHING_MEASURED,
  ...shown.at(-1),
  captures: shown.map((members, i) => capture(`${i}`, shown.length - i, { ...NOTHING_MEASURED, ...members })),
});

const everything: GroupMeasurements = {
  groupSizeMm: 40,
  groupSizeMoa: 1,
  meanRadiusMm: 15,
  centroidXmm: 3,
  centroidYmm: -4,
  summaryAverageVelocityFps: 2700,
  summaryEsFps: 30,
  summarySdFps: 9,
};

// The capture times run backwards here: of two, the first gets minute 2 and the last minute 1. By
// time alone the old 40 mm would win. With only 2 MOA left, the size is 2 * 100 * 0.290888 =
// 58.1776, and the old millimetres must not come back.
test.each<[string, Partial<GroupMeasurements>[], (number | null)[]]>([
  [
    'corrected on a phone whose clock is behind',
    [everything, { ...everything, groupSizeMm: 8 }],
    [8, 15, 3, 2700],
  ],
  ['emptied again', [everything, {}], [null, null, null, null]],
  ['emptied but for its size in MOA', [everything, { groupSizeMoa: 2 }], [58.1776, null, null, null]],
])('what the run shows counts: %s', (_, shown, means) => {
  const shot = shootPoint(measuredAs(...shown));
  const { pointAnalyses, status } = runDevelopmentAnalysis(shot);
  const [point] = pointAnalyses;
  const summaries = [point!.rawGroupSizeMm, point!.meanRadiusMm, point!.rawCentroidXmm, point!.rawVelocity];
  expect(summaries.map(({ mean }) => mean)).toEqual(means);
  const isEmpty = means.every((mean) => mean === null);
  // A run whose members were all emptied holds no results, even though its captures are still
  // stored.
  expect([status === 'no_data', holdsResults(shot.runs[0]!, [])]).toEqual([isEmpty, !isEmpty]);
});

test('what the owner excludes stays in the raw summaries', () => {
  const full = { ...velocities(2700, 2710), ...cycles(1, 1), groupSizeMm: 12, meanRadiusMm: 4 };
  // The average of 2600 must not show: the shots have velocities of their own, which make 2705.
  const shot = shootPoint({ ...full, summaryAverageVelocityFps: 2600 });
  const [run] = shot.runs;
  const [result] = run!.results;
  const pointWith = (...dispositions: ReturnType<typeof exclusionOf>[]) =>
    runDevelopmentAnalysis({ ...shot, dispositions }).pointAnalyses[0];
  expect(pointWith(exclusionOf(run!, 'shot_velocity', result!.shots[0]!.id))).toMatchObject({
    rawVelocity: { mean: 2705 },
    curatedVelocity: { mean: 2710 },
    curatedGroupSizeMm: { n: 1 },
    excludedVelocityCount: 1,
  });
  // Excluding the whole result empties the curated velocity and group size, while the radius and
  // the function count have no curated form and stay.
  expect(pointWith(exclusionOf(run!, 'point_group', result!.id))).toMatchObject({
    rawVelocity: { n: 2 },
    curatedVelocity: { n: 0 },
    rawGroupSizeMm: { n: 1 },
    curatedGroupSizeMm: { n: 0 },
    meanRadiusMm: { n: 1 },
    functionAttemptCount: 2,
    functionPassRate: 0.5,
    excludedVelocityCount: 2,
  });
});

test("a chronograph's average stands in for the shots, and no shot is counted as excluded with it", () => {
  const shot = shootPoint({ summaryAverageVelocityFps: 2705 });
  const [run] = shot.runs;
  const { pointAnalyses } = runDevelopmentAnalysis({
    ...shot,
    dispositions: [exclusionOf(run!)],
  });
  // The average drops out of the curated summary, but the excluded count is one of shots, and none
  // was measured here.
  expect(pointAnalyses[0]).toMatchObject({
    rawVelocity: { n: 1, mean: 2705 },
    curatedVelocity: { n: 0 },
    excludedVelocityCount: 0,
  });
});

/*
 * Runs the complete analysis on a table of small test series whose outcome was calculated by hand,
 * with one case for each strategy listed. Each case goes through the analysis twice: first with
 * its limits, where the first candidate must match the calculated points, centre, score and level,
 * and then with the strategy alone, where nothing may be found. The step gets its rule from
 * judgedBy, shootStep fires the runs at it, and runDevelopmentAnalysis judges the result, so a
 * failure can come from any of these stages. The cases also fix parts of the wording that the
 * owner reads.
 */
import { expect, test } from 'vitest';
import type { DevelopmentCandidate } from '../records/outcome-types';
import type { DevelopmentAnalysisRule, DevelopmentStep, DevelopmentStepKind } from '../records/plan-types';
import { ladder } from '../testing/plan-fixture';
import {
  centre,
  cycles,
  group,
  holes,
  judgedBy,
  type ShotPoints,
  shootStep,
  velocities,
} from '../testing/shot-step';
import { runDevelopmentAnalysis } from './run-analysis';

const analyse = (step: DevelopmentStep, executions: readonly ShotPoints[]) =>
  runDevelopmentAnalysis(shootStep(step, executions));

const charges = (kind: DevelopmentStepKind, ...values: string[]) => ladder(values, { kind });
/**
 * Five depths, so that a window of three has neighbours on both sides that must stay out of it.
 */
const depths = ladder(['56.1', '56.2', '56.3', '56.4', '56.5'], {
  kind: 'seating_depth',
  variable: 'cbto_mm',
});
/**
 * Out of order on purpose of the expected result: the candidate names points 2, 3, 1, which is
 * from cold to warm and not as they were entered.
 */
const temperatures = ladder(['20', '0', '10'], { kind: 'temperature', variable: 'temperature_c' });
/**
 * Names instead of numbers, so these settings have no neighbours and no window can be laid over
 * them.
 */
const primers = (kind: DevelopmentStepKind) =>
  ladder(['Large 210', 'Magnum 215', 'Match 7'], { kind, variable: 'primer' });

interface Case {
  step: DevelopmentStep;
  /**
   * Only what matters to the case; whatever is left out, such as the window size of the seating
   * case, has to come from elsewhere in the step's rule.
   */
  rule: Partial<DevelopmentAnalysisRule>;
  /**
   * One entry for each run, and in it one for each setting, in the order of the ladder.
   */
  runs: ShotPoints[];
  /** Worked out on paper, as the line above it tells. */
  finds: {
    /**
     * Counted from 1 in the order of the ladder. The order in this list matters too, since arrays
     * are compared entry by entry.
     */
    points: number[];
    /**
     * Null where the finding as a whole names no single setting, as with a trend or several
     * configurations that pass.
     */
    centre: number | null;
    /**
     * Compared exactly, so it has to be rounded as the analysis does it: 2.80829 is written as
     * 2.8083.
     */
    score: number;
    level: DevelopmentCandidate['evidenceLevel'];
  };
  /**
   * A part of the finding, word for word: whoever rewords the texts has to change it here as well.
   */
  says: string;
}

/**
 * Both shots of a setting lie 2 fps from their mean. Only the middle means, 2718 and 2720, are
 * within 10 fps of each other; the pairs beside them are 26 and 22 apart.
 */
const ladderRun = [
  velocities(2690, 2694),
  velocities(2716, 2720),
  velocities(2718, 2722),
  velocities(2740, 2744),
];

/**
 * The limits are chosen so that some settings fail. In the matrix case, the means are 14.5, 21 and
 * 16, so with a limit of 15 only the first cell is left.
 */
const CASES: Case[] = [
  {
    step: charges('velocity_ladder', '41', '41.3', '41.6', '41.9'),
    rule: {
      strategy: 'velocity_adjacent_window',
      adjacentPointCount: 2,
      maximumVelocitySpreadFps: 10,
      maximumWithinPointSdFps: 5,
    },
    runs: [ladderRun, ladderRun],
    // Means 2692, 2718, 2720, 2742. Four shots, each 2 off their mean: SD √(16 / 3) = 2.3094. 2 + 0.35 · 2.3094.
    finds: { points: [2, 3], centre: 3, score: 2.8083, level: 'repeated_pattern' },
    says: "2 adjacent tested settings met the user's persisted velocity-spread, point-SD, sample, and repeat thresholds (score 2.81). Evidence: repeated pattern, and no",
  },
  {
    step: depths,
    rule: { strategy: 'seating_adjacent_window', maximumAverageGroupSizeMm: 15, maximumGroupMeanSpreadMm: 2 },
    runs: [
      [group(20), group(12), group(11), group(13), group(19)],
      [group(22), group(14), group(13), group(15), group(21)],
      [group(21), group(13), group(12), group(14), group(20)],
    ],
    // Means 21, 13, 12, 14, 20. The three in the middle average 13 and are 2 apart: 13 + 0.8 · 2.
    finds: { points: [2, 3, 4], centre: 3, score: 14.6, level: 'confirmed_selected_runs' },
    says: 'This adjacent 3-setting window met',
  },
  {
    step: charges('charge_groups', '41', '41.5', '42'),
    rule: { strategy: 'group_precision_threshold', maximumAverageGroupSizeMm: 14 },
    runs: [
      [group(16), group(13), group(9)],
      [group(17), group(13), group(10)],
    ],
    // Means 16.5, 13, 9.5.
    finds: { points: [3], centre: 3, score: 9.5, level: 'repeated_pattern' },
    says: 'This tested setting met',
  },
  {
    step: charges('ocw', '41', '41.3', '41.6', '41.9'),
    rule: { strategy: 'ocw_centroid_window', adjacentPointCount: 2, maximumCentroidSpreadMm: 5 },
    runs: [
      [centre(0, 0), centre(9, -1), centre(12, 3), centre(13, 14)],
      [centre(0, 0), centre(11, 1), centre(14, 5), centre(13, 14)],
    ],
    // Means (0, 0), (10, 0), (13, 4), (13, 14): 3 to the right and 4 up is 5 away. No group was measured.
    finds: { points: [2, 3], centre: 3, score: 5, level: 'exploratory' },
    says: '2 adjacent group centroids met',
  },
  {
    step: charges('audette_ladder', '41', '41.2', '41.4', '41.6', '41.8'),
    rule: { strategy: 'audette_vertical_window', maximumVerticalSpreadMm: 4 },
    runs: [
      [holes(0), holes(12), holes(15), holes(13), holes(25)],
      [holes(2), holes(14), holes(15), holes(15), holes(27)],
    ],
    // Means 1, 13, 15, 14, 26.
    finds: { points: [2, 3, 4], centre: 3, score: 2, level: 'repeated_pattern' },
    says: '3 adjacent common-POA impacts met',
  },
  {
    step: primers('magazine_function'),
    rule: { strategy: 'function_pass_threshold', minimumFunctionPassRate: 0.8 },
    runs: [
      [cycles(5, 0), cycles(4, 1), cycles(2, 0)],
      [cycles(5, 0), cycles(4, 1), cycles(2, 0)],
    ],
    // 10 of 10 and 8 of 10; 4 of 4 are fewer than the 5 asked for. 1 - 0.8.
    finds: { points: [1, 2], centre: null, score: 0.2, level: 'repeated_pattern' },
    says: '2 tested configuration(s) met',
  },
  {
    step: primers('component_comparison'),
    rule: { strategy: 'categorical_comparison', maximumAverageGroupSizeMm: 15.2 },
    runs: [
      [group(15.1), group(20), group(11)],
      [group(15.3), group(22), group(13)],
    ],
    // Means 15.2, 21, 12: the first is exactly at the limit.
    finds: { points: [1, 3], centre: null, score: 12, level: 'repeated_pattern' },
    says: 'These explicitly labelled component/lot strata met',
  },
  {
    step: temperatures,
    rule: { strategy: 'temperature_trend', maximumAbsoluteVelocitySlopeFpsPerC: 1 },
    runs: [
      [velocities(2712, 2714), velocities(2699, 2701), velocities(2705, 2707)],
      [velocities(2713), velocities(2700), velocities(2706)],
    ],
    // 2700 at 0, 2706 at 10, 2713 at 20: (10 · 6⅓ + 10 · 6⅔) / (10² + 10²) = 130 / 200.
    finds: { points: [2, 3, 1], centre: null, score: 0.65, level: 'repeated_pattern' },
    says: 'The fitted velocity change across the tested temperatures was 0.65 fps/°C and met',
  },
  {
    step: charges('confirmation', '41.5', '41.6'),
    rule: {
      strategy: 'confirmation_repeatability',
      maximumAverageGroupSizeMm: 14,
      maximumGroupMeanSpreadMm: 0.3,
    },
    runs: [
      [group(10), group(10)],
      [group(10.3), group(11)],
    ],
    // Both are precise, but the second one's groups are 1 apart. (10 + 10.3) / 2.
    finds: { points: [1], centre: 1, score: 10.15, level: 'repeated_pattern' },
    says: 'These tested configurations met',
  },
  {
    step: primers('matrix'),
    rule: { strategy: 'matrix_cell_threshold', maximumAverageGroupSizeMm: 15 },
    runs: [
      [group(14), group(20), group(16)],
      [group(15), group(22), group(16)],
    ],
    finds: { points: [1], centre: 1, score: 14.5, level: 'repeated_pattern' },
    says: 'These explicitly labelled matrix cells met',
  },
];

test.each(CASES)('$rule.strategy finds what a person would', ({ step, rule, runs, finds, says }) => {
  const analysis = analyse(judgedBy(step, rule), runs);
  // Only the first candidate is checked; further ones would not fail the test.
  const [candidate] = analysis.candidates;
  expect(analysis.status).toBe('candidate_found');
  // Fields that aren't listed here are ignored. A null centre stays null, as the numbers start at
  // 1 and none of them is falsy.
  expect(candidate).toMatchObject({
    testPointIds: finds.points.map((point) => `point-${point}`),
    centreTestPointId: finds.centre && `point-${finds.centre}`,
    score: finds.score,
    evidenceLevel: finds.level,
    exclusionSensitive: false,
  });
  expect(candidate!.finding).toContain(says);
});

/** A limit that is never set finds nothing, and each strategy says so in its own words. */
test.each(CASES)('$rule.strategy finds nothing without limits', ({ step, rule: { strategy }, runs }) => {
  // The same shots, but only the strategy's name is handed over, so what changes the outcome is
  // the missing limits.
  const { candidates, status, warnings } = analyse(judgedBy(step, { strategy }), runs);
  expect(candidates).toEqual([]);
  expect(status).toBe('inconclusive');
  // The strategy's own text must be the second warning. A new text for a strategy that finds
  // nothing has to begin in one of these two ways.
  expect(warnings[1]).toMatch(/^(No .* met|The recorded temperature series did not meet) /);
});

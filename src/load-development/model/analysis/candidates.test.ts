import { expect, test } from 'vitest';
import type { DevelopmentAnalysisRule, DevelopmentStepKind } from '../records/plan-types';
import { ladder, quantity } from '../testing/plan-fixture';
import { centre, exclusionOf, group, holes, judgedBy, shootStep, velocities } from '../testing/shot-step';
import { runDevelopmentAnalysis } from './run-analysis';
import { holdsAllResults } from './run-evidence';

const PRECISE: Partial<DevelopmentAnalysisRule> = {
  strategy: 'group_precision_threshold',
  maximumAverageGroupSizeMm: 14,
  minimumGroupSamplesPerPoint: 1,
};

const groupStep = (rule: Partial<DevelopmentAnalysisRule>, kind: DevelopmentStepKind = 'charge_groups') =>
  judgedBy(ladder(['41', '42'], { kind }), rule);

test.each<[DevelopmentStepKind, Partial<DevelopmentAnalysisRule>, number, string]>([
  ['custom', { strategy: 'manual_only' }, 2, 'This step is configured for descriptive/manual interpretation'],
  ['custom', PRECISE, 2, 'custom has no compatible configured Android candidate module.'],
  ['velocity_ladder', PRECISE, 2, 'velocity ladder has no compatible configured Android candidate module.'],
  [
    'charge_groups',
    PRECISE,
    1,
    'Still missing in the runs counted: an exact repeat; 1 group size at each point.',
  ],
  [
    'charge_groups',
    { ...PRECISE, requireExactRepeat: false },
    1,
    'counted: 1 run; 1 group size at each point.',
  ],
  [
    'ocw',
    { ...PRECISE, strategy: 'ocw_centroid_window' },
    2,
    'Still missing in the runs counted: 1 group centre (X right / Y high) at each point.',
  ],
])('a %s step finds no candidate: %j, %i runs', (kind, rule, runCount, reason) => {
  const run = [group(12), group(13)];
  const shot = shootStep(groupStep(rule, kind), Array(runCount).fill(run));
  const { candidates, warnings } = runDevelopmentAnalysis(shot);
  expect(candidates).toEqual([]);
  expect(warnings[1]).toContain(reason);
});

test('enough runs, but none of them a repeat', () => {
  const shot = shootStep(groupStep(PRECISE), [[group(12)], [group(12)]]);
  const runs = shot.runs.map((run) => ({ ...run, executionKind: 'additional_sample' as const }));
  const { warnings } = runDevelopmentAnalysis({ ...shot, runs });
  expect(warnings[1]).toContain('missing in the runs counted: an exact repeat; 2 group sizes at 42 gr.');
});

test('groups without their centre are named, however many runs were shot', () => {
  const step = groupStep(
    { ...PRECISE, strategy: 'ocw_centroid_window', minimumGroupSamplesPerPoint: 2 },
    'ocw',
  );
  const run = [{ ...group(12), ...centre(1, 2) }, group(12)];
  const { warnings } = runDevelopmentAnalysis(shootStep(step, [run, run]));
  expect(warnings).toContain(
    'Still missing in the runs counted: 2 group centres (X right / Y high) at 42 gr.',
  );
});

test('a velocity ladder names the velocities that are missing', () => {
  const step = judgedBy(ladder(['41', '42'], { kind: 'velocity_ladder' }), {
    strategy: 'velocity_adjacent_window',
    minimumVelocitySamplesPerPoint: 3,
  });
  const run = [velocities(2700), velocities(2710, 2712)];
  const { warnings } = runDevelopmentAnalysis(shootStep(step, [run, [velocities(2701, 2702)]]));
  expect(warnings).toContain('Still missing in the runs counted: 1 velocity at 42 gr.');
});

test('a matrix warns of interactions, found or not', () => {
  for (const maximumAverageGroupSizeMm of [14, 1]) {
    const rule = { strategy: 'matrix_cell_threshold', maximumAverageGroupSizeMm } as const;
    const step = groupStep(rule, 'matrix');
    const { warnings } = runDevelopmentAnalysis(shootStep(step, [[group(12)], [group(12)]]));
    expect(warnings.join()).toContain('Matrix cell comparisons do not estimate factor interactions');
  }
});

test('an excluded run was shot all the same: it counts as a run, and the raw groups must do too', () => {
  const shot = shootStep(groupStep(PRECISE), [
    [group(12), group(9)],
    [group(14), group(20)],
  ]);
  const [, second] = shot.runs;
  const dispositions = [exclusionOf(second!)];
  // Without the second run the 42 gr would be the best, at 9 mm.
  expect(runDevelopmentAnalysis({ ...shot, dispositions }).candidates).toMatchObject([
    { centreTestPointId: 'point-1', score: 12, exclusionSensitive: true, evidenceLevel: 'exploratory' },
  ]);
});

test.each([
  ['the best of one run and the worst of the other', [27, 20, 20], 'exploratory'],
  ['the best of one run and the second of the other', [15, 14, 22], 'exploratory'],
  ['the best of both', [14, 21, 22], 'repeated_pattern'],
])('the smallest average of two runs, being %s', (_, second, evidenceLevel) => {
  const rule = { ...PRECISE, maximumAverageGroupSizeMm: 30 };
  const step = judgedBy(ladder(['40', '41', '42'], { kind: 'charge_groups' }), rule);
  const runs = [[12, 20, 21], second].map((sizes) => sizes.map(group));
  const { candidates } = runDevelopmentAnalysis(shootStep(step, runs));
  expect(candidates).toMatchObject([{ centreTestPointId: 'point-1', evidenceLevel }]);
  const told = 'The runs disagree: one of them alone was best at 41 gr. It may be chance';
  expect(candidates[0]!.finding.includes(told)).toBe(evidenceLevel === 'exploratory');
});

test('a setting is compared only where it was shot like the others', () => {
  const rule = { ...PRECISE, minimumCompatibleRuns: 1, requireExactRepeat: false };
  const shots = (count: number, sizeMm: number) => ({ actualShotsFired: count, ...group(sizeMm) });
  const find = (runs: Parameters<typeof shootStep>[1], minimumCompatibleRuns = 1) => {
    const step = groupStep({ ...rule, minimumCompatibleRuns });
    const { candidates, warnings } = runDevelopmentAnalysis(shootStep(step, runs));
    const [found] = candidates;
    return [
      found?.centreTestPointId,
      found?.evidenceLevel,
      warnings.filter((each) => each.startsWith('Not compared')),
    ];
  };
  const fewShots = ['Not compared: 41 gr. A group of fewer shots than the others is smaller by that alone.'];
  expect(find([[shots(2, 3), shots(5, 12)]])).toEqual(['point-2', 'exploratory', fewShots]);
  expect(find([[shots(1, 3), {}]])).toEqual([undefined, undefined, fewShots]);
  expect(find([[shots(4, 10), shots(5, 12)]])).toEqual(['point-1', 'exploratory', []]);
  // Only the second one was shot again.
  const repeated = [
    [shots(5, 9), shots(5, 12)],
    [{}, shots(5, 13)],
  ];
  expect(find(repeated)).toEqual(['point-1', 'exploratory', []]);
  expect(find(repeated, 2)).toEqual([
    'point-2',
    'repeated_pattern',
    [expect.stringMatching(/^Not compared yet: 41 gr\..* 2 runs/)],
  ]);
});

test('whoever tests a favourite with more shots doesn’t make it look worse, nor does a lost round make it look better', () => {
  const shots = (actualShotsFired: number, sizeMm: number) => ({ actualShotsFired, ...group(sizeMm) });
  const analyse = (...runs: Parameters<typeof shootStep>[1]) => {
    const { candidates, warnings, pointAnalyses } = runDevelopmentAnalysis(
      shootStep(groupStep(PRECISE), runs),
    );
    return {
      title: candidates[0]?.title,
      warnings,
      sizes: pointAnalyses.map((point) => point.rawGroupSizeMm.mean),
    };
  };
  const longer = analyse([shots(5, 12), shots(5, 14)], [shots(5, 13), shots(5, 13.6)], [shots(10, 18)]);
  expect(longer.title).toBe('Smallest group average, all counted as groups of 5 shots: 41 gr');
  expect(longer.warnings).toContain(
    'More shots make a larger group by that alone, so the averages are compared as those of groups of 5 shots: 41 gr 13.2 mm, 42 gr 13.8 mm.',
  );
  expect(longer.sizes).toEqual([expect.closeTo(14.33, 2), 13.8]);
  const lost = analyse([shots(4, 12), shots(5, 12.5)], [shots(5, 12.2), shots(5, 12.3)]);
  expect(lost.title).toBe('Smallest group average, all counted as groups of 5 shots: 42 gr');
  const twoGroups = { ...shots(10, 8.7), groupsShot: 2 };
  const mean = analyse([twoGroups, shots(5, 12.6)], [shots(5, 18.5), shots(5, 13)]);
  expect(mean).toMatchObject({ title: 'Smallest recorded group average: 42 gr', sizes: [13.6, 12.8] });
  const tooShort = analyse([shots(5, 12), shots(4, 8)], [shots(5, 13), shots(3, 8)], [shots(5, 13), {}]);
  expect(tooShort.title).toContain('Smaller, but left out: 42 gr (groups of only 4 and 3 shots)');
});

test.each<[string, [shots: number, sizeMm: number][], string]>([
  [
    'one lost round',
    [
      [5, 12.8],
      [4, 9.5],
      [5, 14],
    ],
    'Smallest recorded group average: 41 gr',
  ],
  [
    'a lost one of four',
    [
      [4, 12.8],
      [3, 9.5],
      [4, 14],
    ],
    'Smallest recorded group average: 41 gr',
  ],
  [
    'one long string',
    [
      [12, 13],
      [5, 8],
      [5, 12],
    ],
    'Smallest recorded group average: 41 gr',
  ],
  [
    'too few shots',
    [
      [5, 12.8],
      [2, 9.5],
      [5, 14],
    ],
    'Smallest group average of those compared: 40 gr. Smaller, but left out: 41 gr (only 2 shots)',
  ],
])('the headline is true of all groups that were shot: %s', (_, groups, title) => {
  const rule = { ...PRECISE, minimumCompatibleRuns: 1, requireExactRepeat: false };
  const step = judgedBy(ladder(['40', '41', '42'], { kind: 'charge_groups' }), rule);
  const run = groups.map(([actualShotsFired, sizeMm]) => ({ actualShotsFired, ...group(sizeMm) }));
  const shot = shootStep(step, [run]);
  const [found] = runDevelopmentAnalysis(shot).candidates;
  expect(found?.title).toBe(title);
  const rejected = new Set([found!.centreTestPointId!]);
  const [next] = runDevelopmentAnalysis({ ...shot, rejected }).candidates;
  expect(next?.title).toContain('(you rejected it)');
});

const flatSpot = (values: string[], rule: Partial<DevelopmentAnalysisRule> = {}) =>
  judgedBy(ladder(values, { kind: 'velocity_ladder', variable: 'cbto_mm' }), {
    strategy: 'velocity_adjacent_window',
    adjacentPointCount: 1,
    maximumVelocitySpreadFps: 20,
    maximumWithinPointSdFps: 20,
    minimumVelocitySamplesPerPoint: 1,
    minimumCompatibleRuns: 1,
    requireExactRepeat: false,
    ...rule,
  });

test("an exclusion can't move a candidate", () => {
  const shot = shootStep(flatSpot(['1', '2']), [[velocities(2700, 2710), velocities(2700, 2702, 2720)]]);
  const [run] = shot.runs;
  const candidatesWithout = (shotNumber: number) => {
    const { id } = run!.results[1]!.shots[shotNumber - 1]!;
    const dispositions = [exclusionOf(run!, 'shot_velocity', id)];
    return runDevelopmentAnalysis({ ...shot, dispositions }).candidates;
  };
  expect(candidatesWithout(1)).toMatchObject([{ centreTestPointId: 'point-1' }]);
  // Without its flyer the second point would be the better one.
  expect(candidatesWithout(3)).toEqual([]);
});

test.each([
  ['equal windows go by their middle value as text', ['9.5', '10.5'], 1, 'point-2'],
  ['a window needs enough neighbours', ['1', '2'], 3, undefined],
  ['what is no number has no neighbours', ['1', 'as it is', '2'], 2, 'point-3'],
  ['the middle of four is the third', ['1', '2', '3', '4'], 4, 'point-3'],
])('%s', (_, values, adjacentPointCount, centre) => {
  const shot = shootStep(flatSpot(values, { adjacentPointCount }), [
    values.map(() => velocities(2700, 2710)),
  ]);
  const [candidate] = runDevelopmentAnalysis(shot).candidates;
  expect(candidate?.centreTestPointId).toBe(centre);
});

test('of windows that are equal by hand, the first one counts', () => {
  const step = judgedBy(ladder(['41', '41.2', '41.4', '41.6', '41.8'], { kind: 'audette_ladder' }), {
    strategy: 'audette_vertical_window',
    adjacentPointCount: 2,
    maximumVerticalSpreadMm: 4,
  });
  // As binary fractions, 10.3 - 10 is more than 5.3 - 5.
  const run = [10, 10.3, 20, 5, 5.3].map((heightMm) => holes(heightMm));
  const [candidate] = runDevelopmentAnalysis(shootStep(step, [run, run])).candidates;
  expect(candidate?.centreTestPointId).toBe('point-2');
});

test.each([
  [[16, 14, 12, 18], 'Of these, 56.5 mm had the smallest groups on average, not the centre.'],
  [[14, 12, 13, 18], undefined],
])('a seating window says so where its centre isn’t what shot best: %j mm', (sizes, told) => {
  const depths = ladder(['56.1', '56.3', '56.5', '56.7'], { kind: 'seating_depth', variable: 'cbto_mm' });
  const rule = { strategy: 'seating_adjacent_window', maximumAverageGroupSizeMm: 20 } as const;
  const step = judgedBy(depths, { ...rule, maximumGroupMeanSpreadMm: 5 });
  const run = sizes.map(group);
  const [candidate] = runDevelopmentAnalysis(shootStep(step, [run, run])).candidates;
  expect(candidate?.centreTestPointId).toBe('point-2');
  expect(/Of these.*centre\./.exec(candidate!.finding)?.[0]).toBe(told);
});

test('an Audette ladder is judged by heights that were measured by hand', () => {
  const step = judgedBy(ladder(['41', '41.2', '41.4', '41.6'], { kind: 'audette_ladder' }), {
    strategy: 'audette_vertical_window',
    maximumVerticalSpreadMm: 4,
    minimumCompatibleRuns: 1,
    requireExactRepeat: false,
  });
  const typed = (heights: readonly number[]) => heights.map((centroidYmm) => ({ centroidYmm }));
  const shot = shootStep(step, [typed([2, 18, 20, 21])]);
  expect(runDevelopmentAnalysis(shot).candidates).toMatchObject([{ centreTestPointId: 'point-3', score: 3 }]);
  expect(holdsAllResults(shot.runs[0]!, step.kind)).toBe(true);
  const { warnings } = runDevelopmentAnalysis(shootStep(step, [typed([2, 18, 20])]));
  expect(warnings).toContain('Still missing in the runs counted: 1 height of the hits (Y high) at 41.6 gr.');
});

test.each([
  [
    ['32 °F', '50 °F', '68 °F'],
    [2700, 2710, 2720],
  ],
  [
    ['50 °F', '0 °C', '20 °C'],
    [2710, 2700, 2720],
  ],
])('a trend is per °C, also over %j', (temperatures, fps) => {
  const step = judgedBy(ladder(temperatures, { kind: 'temperature', variable: 'temperature_c' }), {
    strategy: 'temperature_trend',
    maximumAbsoluteVelocitySlopeFpsPerC: 1,
    minimumVelocitySamplesPerPoint: 1,
  });
  const testPoints = step.testPoints.map((point, i) => {
    const [entered, unit] = temperatures[i]!.split(' ');
    return { ...point, quantity: quantity(entered!, unit!, 'temperature_c') };
  });
  const run = fps.map((velocity) => velocities(velocity));
  const { candidates } = runDevelopmentAnalysis(shootStep({ ...step, testPoints }, [run, run]));
  expect(candidates).toMatchObject([{ score: 1 }]);
});

test('a single temperature has no trend', () => {
  const step = judgedBy(ladder(['0.1', '0.1', '0.1'], { kind: 'temperature', variable: 'temperature_c' }), {
    strategy: 'temperature_trend',
    maximumAbsoluteVelocitySlopeFpsPerC: 1000,
    minimumVelocitySamplesPerPoint: 1,
  });
  const run = [velocities(2700), velocities(2700), velocities(2700)];
  expect(runDevelopmentAnalysis(shootStep(step, [run, run])).candidates).toEqual([]);
});

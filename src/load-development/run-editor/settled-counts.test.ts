import { expect, test } from 'vitest';
import { TAKEN_BACK } from '../model/evidence/taken-back';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { exclusionOf, velocities } from '../model/testing/shot-step';
import { withCountsSettled } from './settled-counts';
import { countWithout, withRounds } from './without-files';

test.each([
  ['was just that of all shots', 4, undefined, 2],
  ['was another one, and so somebody’s', 5, undefined, 5],
  ['was somebody’s', 4, 4, 4],
  ['was somebody’s before there were shots', 4, 3, 3],
])(
  'without shots that were taken back, the number fired that %s',
  (_, actualShotsFired, countedShots, left) => {
    const planned = createRun(createReadyPlan([ladder(['41'])]));
    const { shots } = velocities(2700, 2710, 2700, 2710);
    const results = planned.results.map((result) => ({ ...result, shots, actualShotsFired, countedShots }));
    const run = { ...planned, results };
    const dispositions = shots
      .slice(2)
      .map(({ id }) => ({ ...exclusionOf(run, 'shot_all', id), ...TAKEN_BACK }));
    const settled = withCountsSettled({ runs: [run], evidence: [], dispositions });
    expect(settled.runs[0]!.results[0]!.actualShotsFired).toBe(left);
  },
);

test.each([
  ['that only follows from its shots', 2, 0],
  ['that somebody has counted', 3, 3],
])('a number fired %s stays so in an older run that gets more shots', (_, actualShotsFired, left) => {
  const planned = createRun(createReadyPlan([ladder(['41'])]));
  const { shots } = velocities(2700, 2710, 2720, 2730);
  const results = planned.results.map((result) => {
    const older = { ...result, shots: shots.slice(0, 2), actualShotsFired, countedShots: undefined };
    return { ...older, ...withRounds(older, shots) };
  });
  const run = { ...planned, results };
  const dispositions = shots.map(({ id }) => ({ ...exclusionOf(run, 'shot_all', id), ...TAKEN_BACK }));
  const settled = withCountsSettled({ runs: [run], evidence: [], dispositions });
  expect(settled.runs[0]!.results[0]!.actualShotsFired).toBe(left);
});

test('of an older run from which shots were taken back, nobody has counted those that stand', () => {
  const planned = createRun(createReadyPlan([ladder(['41'])]));
  const { shots } = velocities(2700, 2710, 2720, 2730);
  const [result] = planned.results as [(typeof planned.results)[number]];
  const older = { ...result, shots, actualShotsFired: 2, countedShots: undefined };
  expect(countWithout(older, shots.slice(2), [])).toEqual({ actualShotsFired: 0, countedShots: 0 });
});

import { expect, test } from 'vitest';
import { ladder } from '../testing/plan-fixture';
import { exclusionOf, group, holes, type ShotPoints, shootStep, velocities } from '../testing/shot-step';
import { runDevelopmentAnalysis } from './run-analysis';
import { groupsCounted } from './told-counts';
import { toldPoints } from './told-velocities';

const five = { ...velocities(2680, 2685, 2682, 2679, 2688), actualShotsFired: 5 };

test.each<[string, executions: ShotPoints[], isLeftOut: boolean, told: string]>([
  ['all of them', [[{ ...five, ...group(36) }], [group(17)]], false, '2 runs, 2 groups, 0 impacts less'],
  [
    'none of a group left out',
    [[{ ...five, ...group(36) }], [group(17)]],
    true,
    '2 runs, 1 of 2 groups, 5 impacts less',
  ],
  [
    'holes, each once',
    [[{ ...holes(1, 2, 4), ...group(36) }], [group(17)]],
    true,
    '2 runs, 1 of 2 groups, 3 impacts less',
  ],
  ['no impact that nobody measured', [[five], [group(17)]], true, '2 runs, 1 group, 0 impacts less'],
  ['no run without the point', [[{}, group(20)], [group(17)]], false, '1 run, 1 group, 0 impacts less'],
])('the counts beside a figure tell what it rests on: %s', (_, executions, isLeftOut, expected) => {
  const shot = shootStep(ladder(['41', '42']), executions);
  const [first] = shot.runs;
  const dispositions = isLeftOut ? [exclusionOf(first!, 'point_group', first!.results[0]!.id)] : [];
  const analysis = runDevelopmentAnalysis({ ...shot, dispositions });
  const [point] = toldPoints(analysis, shot.runs, dispositions);
  const { runCount, excludedImpactCount } = point!;
  expect(
    `${runCount} run${runCount === 1 ? '' : 's'}, ${groupsCounted(point!)}, ${excludedImpactCount} impacts less`,
  ).toBe(expected);
});

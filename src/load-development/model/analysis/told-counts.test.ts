/*
 * Checks the line of counts printed beside a figure, from fired shots to finished text. Each case
 * shoots a two-point ladder, runs the analysis, has its points told again from the runs, and
 * compares the text for the first point only. The cases differ in what the first run recorded
 * there and in whether its group was left out.
 */
import { expect, test } from 'vitest';
import { ladder } from '../testing/plan-fixture';
import { exclusionOf, group, holes, type ShotPoints, shootStep, velocities } from '../testing/shot-step';
import { runDevelopmentAnalysis } from './run-analysis';
import { countsText } from './told-counts';
import { toldPoints } from './told-velocities';

const five = { ...velocities(2680, 2685, 2682, 2679, 2688), actualShotsFired: 5 };

test.each<[string, executions: ShotPoints[], isLeftOut: boolean, told: string]>([
  [
    'all of them',
    [[{ ...five, ...group(36) }], [group(17)]],
    false,
    '2 runs · 2 groups · excluded velocity 0 · excluded impact 0',
  ],
  [
    'none of a group left out',
    [[{ ...five, ...group(36) }], [group(17)]],
    true,
    '2 runs · 2 groups · excluded velocity 5 · excluded impact 5 · excluded group 1',
  ],
  [
    'holes, each once',
    [[{ ...holes(1, 2, 4), ...group(36) }], [group(17)]],
    true,
    '2 runs · 2 groups · excluded velocity 0 · excluded impact 3 · excluded group 1',
  ],
  [
    'no impact that nobody measured',
    [[five], [group(17)]],
    true,
    '2 runs · 1 group · excluded velocity 5 · excluded impact 0',
  ],
  [
    'no run without the point',
    [[{}, group(20)], [group(17)]],
    false,
    '1 run · 1 group · excluded velocity 0 · excluded impact 0',
  ],
])('the counts beside a figure tell what it rests on: %s', (_, executions, isLeftOut, expected) => {
  const shot = shootStep(ladder(['41', '42']), executions);
  const [first] = shot.runs;
  // The analysis and the telling must get the same list, because the telling works out anew which
  // groups count. Leaving out five shots known only by group size adds max(0 or 5 shots, 5 fired)
  // - 0 placed = 5 impacts, while three placed holes add none to the 3 already counted.
  const dispositions = isLeftOut ? [exclusionOf(first!, 'point_group', first!.results[0]!.id)] : [];
  const analysis = runDevelopmentAnalysis({ ...shot, dispositions });
  const [point] = toldPoints(analysis, shot.runs, dispositions);
  expect(countsText(point!)).toBe(expected);
});

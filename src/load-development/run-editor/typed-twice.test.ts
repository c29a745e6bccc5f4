/*
 * Checks how many typed shots of each test point are taken for doubles of what a file brought, on
 * a run of two points that is rebuilt for each case.
 */
import { expect, test } from 'vitest';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { importedVelocity, typedShot } from '../model/testing/shot-fixture';
import { typedTwice } from './typed-twice';

const FILE = [2571.9, 2579.1, 2574.8, 2583, 2575.5];
/**
 * Feet per second in one metre per second: 784 m/s becomes about 2572.2, and the file's 2571.9 is
 * 783.9 m/s, which rounds to 784 as well.
 */
const MPS = 1 / 0.3048;

test.each<[string, typed: number[][], file: number[][], again: number[]]>([
  ['all of them, to the foot', [[2572, 2579, 2575, 2583, 2576]], [FILE], [5]],
  ['the first ones, to the metre', [[784 * MPS, 786 * MPS]], [FILE], [2]],
  ['others of the same charge', [[2572, 2568, 2580]], [FILE], []],
  ['more than were measured', [[2572, 2572]], [FILE.slice(0, 1)], []],
  ['one, which may be as fast by chance', [[2572]], [FILE], []],
  ['one of each charge', [[2572], [2590]], [[2571.9], [2590.3]], [1, 1]],
])('asks about typed velocities that a file has brought, too: %s', (_, typed, file, again) => {
  const run = createRun(createReadyPlan([ladder(['41', '42'])]));
  const results = run.results.map((result, i) => ({
    ...result,
    shots: [
      ...(typed[i] ?? []).map((fps, shot) => typedShot(shot + 1, fps)),
      ...(file[i] ?? []).map((fps, shot) => importedVelocity(shot + 1, fps)),
    ],
  }));
  // Points without doubles are left out of the answer, so an empty list means that nothing is
  // asked.
  expect(typedTwice({ ...run, results }, []).map((each) => each.again.length)).toEqual(again);
});

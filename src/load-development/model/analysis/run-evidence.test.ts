/*
 * Checks when isOver takes a run as finished, by setting the rounds loaded for each test point
 * against the shots recorded there. The batches are made from the plan first, and then confirmed
 * with the loaded count unless that is null.
 */
import { expect, test } from 'vitest';
import { confirmDevelopmentReloadBatch, createDevelopmentReloadBatches } from '../runs/reload-batches';
import { ladder } from '../testing/plan-fixture';
import { group, shootStep, velocities } from '../testing/shot-step';
import { isOver } from './run-evidence';

const shots = (count: number) => ({
  ...velocities(...Array.from({ length: count }, (_, i) => 2700 + i)),
  ...group(12),
  actualShotsFired: count,
});

test.each<[string, loaded: (number | null)[], fired: number[], isWhole: boolean]>([
  ['as many as were planned', [5, 5], [5, 5], true],
  ['one fewer was loaded, and all were fired', [5, 4], [5, 4], true],
  ['one is still in its box', [5, 5], [5, 4], false],
  ['nobody has counted them', [5, null], [5, 4], false],
  ['a charge was left out at the bench', [5, 0], [5, 0], true],
])('a run waits for the rounds that were loaded: %s', (_, loaded, fired, isWhole) => {
  // A count of zero gives an empty result, since shots(0) would still carry a group size.
  const plan = shootStep(ladder(['41', '42']), [fired.map((count) => (count > 0 ? shots(count) : {}))]);
  // The status stays at loaded, so the expected answers differ only through the rounds.
  const run = { ...plan.runs[0]!, status: 'loaded' } as const;
  const developmentBatches = createDevelopmentReloadBatches({ ...plan, run, existing: [] }).map((batch, i) =>
    loaded[i] === null
      ? batch
      : confirmDevelopmentReloadBatch({ batch, actualRoundsLoaded: loaded[i]!, notes: '' }),
  );
  expect(isOver(run, plan.revision.steps[0], { dispositions: [], developmentBatches })).toBe(isWhole);
});

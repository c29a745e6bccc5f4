/*
 * Checks whether the results of a tested step count for a step of another revision, which
 * stepTestedAs answers with that step or undefined.
 */
import { expect, test } from 'vitest';
import { charge, createReadyPlan, ladder } from '../testing/plan-fixture';
import { withRecipeCharge } from './recipe-charge';
import { stepTestedAs } from './same-test';

// Points are sorted by value before they are compared, so 42, 41, 41.5 matches 41, 41.5, 42, while
// 41.6 in place of 41.5 doesn't.
test.each<[values: string[], counts: boolean]>([
  [['42', '41', '41.5'], true],
  [['42', '41', '41.6'], false],
])('what was shot counts for the same charges in whichever order: %j', (values, counts) => {
  const { revision } = createReadyPlan([ladder(['41', '41.5', '42'])]);
  const { revision: planned } = createReadyPlan([ladder(values)]);
  const tested = { revision: planned, step: planned.steps[0]! };
  expect(stepTestedAs(revision, tested)?.id).toBe(counts ? 'step-1' : undefined);
});

test.each([
  ['41.5', true],
  ['42', false],
])('what was shot counts on once its owner answers what nobody had asked: with %s gr', (grains, counts) => {
  const { revision } = createReadyPlan([
    ladder(['Tuner A'], { variable: 'custom', customVariable: 'Tuner' }),
  ]);
  // The tested step is looked up by identity, so the revision and the call below must share the
  // objects of this array.
  const steps = revision.steps.map((step) => ({ ...step, sameChargeBeside: undefined }));
  const shot = { ...revision, steps, fixedRecipe: withRecipeCharge(revision.fixedRecipe, charge(grains)) };
  expect(stepTestedAs(revision, { revision: shot, step: steps[0]! })?.id).toBe(counts ? 'step-1' : undefined);
});

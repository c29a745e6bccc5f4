import { expect, test } from 'vitest';
import { createReadyPlan, ladder } from '../testing/plan-fixture';
import { stepTestedAs } from './same-test';

test.each<[values: string[], counts: boolean]>([
  [['42', '41', '41.5'], true],
  [['42', '41', '41.6'], false],
])('what was shot counts for the same charges in whichever order: %j', (values, counts) => {
  const { revision } = createReadyPlan([ladder(['41', '41.5', '42'])]);
  const { revision: planned } = createReadyPlan([ladder(values)]);
  const tested = { revision: planned, step: planned.steps[0]! };
  expect(stepTestedAs(revision, tested)?.id).toBe(counts ? 'step-1' : undefined);
});

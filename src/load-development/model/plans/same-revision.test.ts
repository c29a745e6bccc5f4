/*
 * Checks that two revisions count as one plan when only the spelling of brass and charges differs,
 * and as two when a charge itself does.
 */
import { expect, test } from 'vitest';
import type { DevelopmentRevision } from '../records/plan-types';
import { createReadyPlan, ladder } from '../testing/plan-fixture';
import { isSameRevision } from './same-revision';

const { revision } = createReadyPlan([ladder(['41', '41.5'])]);

function planned(brass: string, ...charges: string[]): DevelopmentRevision {
  const step = ladder(charges);
  // Labels are part of the comparison, so numbering them by position keeps them equal between
  // plans with equally many charges.
  const testPoints = step.testPoints.map((point, i) => ({ ...point, label: `Point ${i + 1}` }));
  const fixedRecipe = { ...revision.fixedRecipe, brass };
  return { ...revision, fixedRecipe, steps: [{ ...step, testPoints }] };
}

test('what is written in another way plans the same', () => {
  const known = planned('Once fired', '41', '41.5');
  expect(isSameRevision(planned('Once fired ', '41.0', '41,50'), known)).toBe(true);
  expect(isSameRevision(planned('Once fired', '41', '41.6'), known)).toBe(false);
});

import { expect, test } from 'vitest';
import { reviseDevelopmentPlan } from '../model/plans/plans';
import type { FixedRecipe } from '../model/records/plan-types';
import { createReadyPlan, createRun } from '../model/testing/plan-fixture';
import { shotElsewhere, shotElsewhereWords } from './shot-elsewhere';

const ready = createReadyPlan();
const planned = createRun(ready);
const run = {
  ...planned,
  results: planned.results.map((result, i) => (i < 2 ? { ...result, groupSizeMm: 12 } : result)),
};

/** What the plan tells of the run once its recipe says otherwise. */
function toldAfter(changed: Partial<FixedRecipe>, powders?: string[][]) {
  const fixedRecipe = { ...ready.revision.fixedRecipe, ...changed };
  const change = {
    plan: ready.plan,
    current: ready.revision,
    patch: { fixedRecipe },
    changeReason: 'Changed',
  };
  const { plan, revision } = reviseDevelopmentPlan(change);
  const snapshot = { revisions: [ready.revision, revision], runs: [run], dispositions: [], powders };
  const place = { plan, revision, snapshot };
  return shotElsewhereWords(place, shotElsewhere(place));
}

const OTHER = { powderManufacturer: '', powderName: 'Harrier' };

test.each([
  ['another powder', toldAfter(OTHER), 'Harrier, the powder of revision 3'],
  ['another primer', toldAfter({ primer: 'Magnum' }), 'revision 3'],
  ['another name for its powder', toldAfter(OTHER, [['Harrier', 'Kestrel N 150']]), 'revision 3'],
])('%s: what was shot is told with its own, and as not counting', (_, { title, doesNotCount }, now) => {
  expect(title).toBe('SHOT WITH KESTREL N 150 · 2 POINTS');
  expect(doesNotCount).toBe(`All of it is kept. It doesn’t count for ${now}.`);
});

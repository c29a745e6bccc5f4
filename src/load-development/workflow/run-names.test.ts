/*
 * Checks how runs that share a label are told apart: by what they were loaded with, else by the
 * day they were begun. One helper makes a run from a plan and another from its changed revision,
 * while the last test sets a single run below another recipe.
 */
import { expect, test } from 'vitest';
import { reviseDevelopmentPlan } from '../model/plans/plans';
import type { FixedRecipe } from '../model/records/plan-types';
import { createReadyPlan, createRun } from '../model/testing/plan-fixture';
import { runsByName } from './run-names';

const ready = createReadyPlan();
/** Days of another one are told with it. */
const THIS_YEAR = new Date().getFullYear();

/** What the runs of a plan are called whose recipe was changed between them. */
function namesAfter(changed: Partial<FixedRecipe>, powders?: string[][]) {
  const fixedRecipe = { ...ready.revision.fixedRecipe, ...changed };
  const { revision } = reviseDevelopmentPlan({
    plan: ready.plan,
    current: ready.revision,
    patch: { fixedRecipe },
    changeReason: 'Changed',
  });
  // The days must differ: two runs of one day would be told apart by their time instead.
  const runs = [createRun(ready), createRun({ ...ready, revision })].map((run, i) => ({
    ...run,
    createdAt: `${THIS_YEAR}-05-0${i + 1}T12:00:00.000Z`,
  }));
  const snapshot = { revisions: [ready.revision, revision], runs, powders };
  return runsByName(runs, snapshot).map(({ label }) => label);
}

const OTHER = { powderManufacturer: '', powderName: 'Harrier' };
const NAME = 'Charge ladder - run 1';
const BY_DAY = [`${NAME} · begun 1 May`, `${NAME} · begun 2 May`];

// The new primer already leaves no namesake alike, so its lot 7 goes untold. A changed coalMm is
// not told either, which leaves the day.
test.each([
  ['two powders', namesAfter(OTHER), [`${NAME} · Kestrel N 150`, `${NAME} · Harrier`]],
  ['two names of one', namesAfter(OTHER, [['Harrier', 'Kestrel N 150']]), BY_DAY],
  [
    'two primers',
    namesAfter({ primer: 'Magnum', primerLot: '7' }),
    [`${NAME} · Primer Large 210`, `${NAME} · Primer Magnum`],
  ],
  ['one recipe', namesAfter({ coalMm: 70 }), BY_DAY],
])('runs of one test with %s', (_, told, names) => {
  expect(told).toEqual(names);
});

test('below the recipe of a later revision, a run says which of its parts were others', () => {
  const run = createRun(ready);
  const nameBelow = (lot: string, ownLot: string) => {
    const recipeWith = (powderLot: string) => ({
      ...ready.revision,
      fixedRecipe: { ...ready.revision.fixedRecipe, powderLot },
    });
    return runsByName([run], { revisions: [recipeWith(ownLot)], runs: [run] }, recipeWith(lot))[0]!.label;
  };
  expect(nameBelow('A115', 'A113')).toBe(`${NAME} · Powder lot A113`);
  // A lot is told only where both recipes state one and they differ, so an empty own lot adds
  // nothing to the name.
  expect([nameBelow('A113', 'A113'), nameBelow('A113', '')]).toEqual([NAME, NAME]);
});

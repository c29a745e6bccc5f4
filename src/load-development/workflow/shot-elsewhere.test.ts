/*
 * Checks how results shot under one revision of a plan are told to somebody who looks at another.
 * A base revision is made by revising the fixture plan, and a run is planned from it with two
 * measured points. Each case revises once more, then passes the same plan, revision and snapshot
 * through `shotElsewhere` and `shotElsewhereWords`. The title and the worth sentence are compared
 * word for word, so these tests also fix the wording. The last test turns the view round, from the
 * older revision to a run of the later one.
 */
import { expect, test } from 'vitest';
import { reviseDevelopmentPlan } from '../model/plans/plans';
import { withRecipeCharge } from '../model/plans/recipe-charge';
import type { FixedRecipe } from '../model/records/plan-types';
import { charge, createReadyPlan, createRun, quantity } from '../model/testing/plan-fixture';
import { shotElsewhere, shotElsewhereWords } from './shot-elsewhere';

const coal = (text: string) => quantity(text, 'mm', 'coal_mm');
const { plan: begun, revision: first, ...notice } = createReadyPlan();
const fixedRecipe = { ...first.fixedRecipe, coal: coal('71'), powderLot: 'A 1' };
/**
 * The revising puts `plan` and `revision` back beside the rest of the fixture, so that `createRun`
 * gets the whole set.
 */
const ready = {
  ...notice,
  ...reviseDevelopmentPlan({ plan: begun, current: first, patch: { fixedRecipe }, changeReason: 'Measured' }),
};
const planned = createRun(ready);
/**
 * Two measured results are what the titles below count as “2 POINTS”; the other points of the
 * ladder stay without a size.
 */
const run = {
  ...planned,
  results: planned.results.map((result, i) => (i < 2 ? { ...result, groupSizeMm: 12 } : result)),
};

/** What the plan tells of the run once its recipe or its ladder says otherwise. */
function toldAfter(changed: Partial<FixedRecipe>, powders?: string[][], steps = ready.revision.steps) {
  const fixedRecipe = { ...ready.revision.fixedRecipe, ...changed };
  const change = {
    plan: ready.plan,
    current: ready.revision,
    patch: { fixedRecipe, steps },
    changeReason: 'Changed',
  };
  const { plan, revision } = reviseDevelopmentPlan(change);
  // Both revisions have to be here: the run's own is looked up by its id, and without it neither
  // its powder nor what was changed could be told.
  const snapshot = {
    revisions: [ready.revision, revision],
    runs: [run],
    dispositions: [],
    developmentBatches: [],
    powders,
  };
  const place = { plan, revision, snapshot };
  return shotElsewhereWords(place, shotElsewhere(place));
}

const OTHER = { powderManufacturer: '', powderName: 'Harrier' };

/**
 * Value and quantity change together. Index 1 is told as “point 2”, since the wording counts from
 * one.
 */
const finer = ready.revision.steps.map((step) => ({
  ...step,
  testPoints: step.testPoints.map((point, i) =>
    i === 1 ? { ...point, value: 41.4, quantity: charge('41.4') } : point,
  ),
}));

const judgedOtherwise = ready.revision.steps.map((step) => ({
  ...step,
  analysisRule: { ...step.analysisRule, minimumCompatibleRuns: 1, requireExactRepeat: false },
}));

const ENDS = 'All of it is kept. It doesn’t count for';
const COUNTS = 'It counts for revision 4, too, which plans the same test, and is analysed by itself.';
const APART =
  'Revision 4 plans the same test with another tin: lot “A 1” in place of “B 7”. The same charge of another lot has another velocity, so no analysis counts the two together.';
/**
 * Looks up the title's ending by the worth sentence. A sentence that isn't listed falls back to
 * “DOESN’T COUNT HERE” in the test.
 */
const ENDINGS: Record<string, string> = { [COUNTS]: 'COUNTS HERE', [APART]: 'OF ANOTHER LOT' };

// The rows are computed while the table is built, before a single case runs, so the constants they
// use must stand above. With a changed primer the step is the same, so the recipes are compared
// and the primer is told. With a changed charge and lot the step itself differs: it is compared
// under the new recipe, so the lot stays out and just 41.4 for 41.5 is told.
test.each([
  ['another powder', toldAfter(OTHER), `${ENDS} Harrier, the powder of revision 4.`],
  [
    'another primer',
    toldAfter({ primer: 'Magnum' }),
    `${ENDS} revision 4. Changed since: Primer: Magnum in place of Large 210.`,
  ],
  [
    'another length',
    toldAfter({ coal: coal('7.1') }),
    `${ENDS} revision 4. Changed since: COAL: 7.1 mm in place of 71 mm.`,
  ],
  [
    'another charge, and a new tin',
    toldAfter({ powderLot: 'B 7' }, undefined, finer),
    `${ENDS} revision 4. Changed since: 1. Charge ladder, point 2: 41.4 gr in place of 41.5 gr.`,
  ],
  ['another name for its powder', toldAfter(OTHER, [['Harrier', 'Kestrel N 150']]), COUNTS],
  [
    'the charge for a later step',
    toldAfter(withRecipeCharge(ready.revision.fixedRecipe, charge('41.4'))),
    COUNTS,
  ],
  ['another rule for what was shot', toldAfter({}, undefined, judgedOtherwise), COUNTS],
  [
    'the same tin, and brass that nobody had named',
    toldAfter({ powderLot: 'lot A 1', brass: 'Fielding' }),
    COUNTS,
  ],
  ['a new tin', toldAfter({ powderLot: 'B 7' }), APART],
])(
  '%s: what was shot is told with its own powder, and what it is worth by now',
  (_, { title, worth }, told) => {
    expect(title).toBe(`SHOT WITH KESTREL N 150 · 2 POINTS · ${ENDINGS[told] ?? 'DOESN’T COUNT HERE'}`);
    expect(worth).toBe(told);
  },
);

test('from the older revision, a change reads as it was made', () => {
  const change = {
    plan: ready.plan,
    current: ready.revision,
    patch: { steps: finer },
    changeReason: 'Finer',
  };
  const { plan, revision } = reviseDevelopmentPlan(change);
  const later = createRun({ ...notice, revision });
  const results = later.results.map((result) => ({ ...result, groupSizeMm: 12 }));
  const snapshot = {
    revisions: [ready.revision, revision],
    runs: [{ ...later, results }],
    dispositions: [],
    developmentBatches: [],
  };
  // The run belongs to the later revision, and the older one is looked at. Its higher number
  // chooses “Changed before it was shot”, with 41.4 still told as the new value.
  const place = { plan, revision: ready.revision, snapshot };
  expect(shotElsewhereWords(place, shotElsewhere(place)).worth).toBe(
    `${ENDS} revision 3. Changed before it was shot: 1. Charge ladder, point 2: 41.4 gr in place of 41.5 gr.`,
  );
});

/*
 * Checks when the notice about a new powder lot appears and when it stays empty. Revisions that
 * differ in lot or steps are all derived from one ready plan, and runs with results stand for what
 * was tested. The first test varies the history and the step asked about; the second lets a loaded
 * box name another lot than its plan does.
 */
import { expect, test } from 'vitest';
import { reviseDevelopmentPlan } from '../model/plans/plans';
import type { DevelopmentStep } from '../model/records/plan-types';
import { confirmDevelopmentReloadBatch, createDevelopmentReloadBatches } from '../model/runs/reload-batches';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { newLotNotice } from './new-lot';

const again = ladder(['42'], { id: 'again', kind: 'confirmation' });
const ready = createReadyPlan([ladder(['41', '41.5', '42']), again]);

/** A revision whose powder is of this lot. */
const withLot = (powderLot: string, steps: readonly DevelopmentStep[] = ready.revision.steps) => ({
  ...ready,
  ...reviseDevelopmentPlan({
    plan: ready.plan,
    current: ready.revision,
    patch: { steps, fixedRecipe: { ...ready.revision.fixedRecipe, powderLot } },
    changeReason: 'Another tin',
  }),
});

/**
 * Only the first so many results get a group size, so `charges` sets how far the lot was worked
 * up: with 2 of 41, 41.5 and 42 gr, 42 stays untested.
 */
const shotWith = (powderLot: string, charges = 3) => {
  const plan = withLot(powderLot);
  const run = createRun(plan);
  const results = run.results.map((result, i) => (i < charges ? { ...result, groupSizeMm: 12 } : result));
  return { revision: plan.revision, run: { ...run, results } };
};

// A ladder from 41.5 is told of because lot A has a lower charge, 41; one from 41 begins where lot
// A did. An empty lot name yields no rounds to compare with.
test.each<[string, shot: ReturnType<typeof shotWith>[], step: DevelopmentStep, isTold: boolean]>([
  ['the charge that another lot was tested with', [shotWith('A')], again, true],
  ['the upper half of its ladder', [shotWith('A')], ladder(['41.5', '42']), true],
  ['its ladder once more', [shotWith('A')], ladder(['41', '42']), false],
  ['its start charge', [shotWith('A')], ladder(['40']), false],
  ['what it was worked up to', [shotWith('A'), shotWith('lot B')], again, false],
  ['more than it was worked up to', [shotWith('A'), shotWith('B', 2)], again, true],
  ['the first charge of all', [], again, false],
  ['what was tested before lots were written down', [shotWith('')], again, false],
])('whoever opens a new tin is told before the rounds are loaded with it: %s', (_, shot, step, isTold) => {
  const { plan, profile, revision } = withLot('B', [step]);
  // The revisions that were shot must be here too, since each run finds its lot through its
  // revision.
  const snapshot = {
    ...{ plans: [plan], profiles: [profile], dispositions: [], developmentBatches: [] },
    revisions: [revision, ...shot.map((each) => each.revision)],
    runs: shot.map(({ run }) => run),
  };
  const notice = newLotNotice({ revision, step: revision.steps[0]!, snapshot });
  expect(notice).toMatch(
    isTold
      ? /^Nobody has worked up to 4[\d.]+ gr of Kestrel N 150 lot B yet: .* lot “A”.* start charge, 40 gr\.$/
      : /^$/,
  );
});

test('a tin that is opened in the middle of a run counts for the boxes that it filled', () => {
  const { revision, run: shot } = shotWith('A');
  const run = createRun({ ...ready, revision }, { existingRuns: [shot] });
  // Only the third box, 42 gr, is filled from lot B.
  const developmentBatches = createDevelopmentReloadBatches({ revision, run }).map((batch, i) =>
    confirmDevelopmentReloadBatch({ batch, actualRoundsLoaded: 5, ...(i === 2 && { powderLot: 'B' }) }),
  );
  const snapshot = {
    ...{ plans: [ready.plan], profiles: [ready.profile], dispositions: [] },
    ...{ revisions: [revision], runs: [shot, run], developmentBatches },
  };
  const step = revision.steps[0]!;
  // Without the run the plan's lot A counts, which is tested already; with it, the box's lot B
  // does.
  expect(newLotNotice({ revision, step, snapshot })).toBe('');
  expect(newLotNotice({ revision, step, run, snapshot })).toMatch(/up to 42 gr of Kestrel N 150 lot B yet/);
});

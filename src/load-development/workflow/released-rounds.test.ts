/*
 * Empties one form field and fills another for rounds recorded as holding something else, and
 * checks that the two raise a single question.
 */
import { expect, test } from 'vitest';
import { updateDevelopmentRun } from '../model/runs/runs';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { pointFields } from '../run-editor/run-fields';
import { orReleased } from './released-rounds';

test('whoever finds another powder in place of a charge is asked once, of what they say by now', () => {
  const ready = createReadyPlan([ladder(['41', '41.5'])]);
  const { profile, plan, revision } = ready;
  const step = revision.steps[0]!;
  const planned = createRun(ready);
  const [first, ...others] = planned.results;
  // The saved run must record 42.9 beside the planned 41, or there would be nothing to take back.
  const run = updateDevelopmentRun(planned, { results: [{ ...first!, grainsOfSome: 42.9 }, ...others] });
  const { ofSome, powder } = pointFields(first!.id, 0);
  const typed = powder.enter(ofSome.enter(run, ''), 'Fennel 30');
  const snapshot = { profiles: [profile], plans: [plan], revisions: [revision] };
  // Both fields see the same typed run. The emptied ofSome comes before powder in releasedDoubt,
  // so it alone asks, naming 41 gr and the new powder together.
  const asked = [ofSome, powder].map((field) =>
    orReleased(undefined, { plan, revision, snapshot, step, run }, typed, field.load(typed), field.key),
  );
  expect(asked).toMatchObject([
    {
      message: expect.stringMatching(/Were they loaded with 41 gr Fennel 30\?$/),
      kept: 'YES, 41 GR FENNEL 30',
    },
    undefined,
  ]);
});

/*
 * Checks that exclusions keep their meaning on the way back from the server. Exclusions made on a
 * phone must return unchanged for each kind of target. Those from another app name an observation
 * instead of a shot, so the tests go from that name to the shot and on to the analysis. The rest
 * covers the translation of reasons and a subject that nobody knows.
 */
import { expect, test } from 'vitest';
import type { Stored } from '../../../shared/stored-values';
import { receipt, serverId } from '../../commands/testing/history';
import { bundle, shotRun } from '../../commands/testing/shot-runs';
import { runDevelopmentAnalysis } from '../../model/analysis/run-analysis';
import type { DispositionReason, DispositionTarget } from '../../model/records/evidence-types';
import { typedShot } from '../../model/testing/shot-fixture';
import { exclusionOf } from '../../model/testing/shot-step';
import { measuredElsewhere, quantity, restored, restoredFrom, sent, toldWithPlan } from './testing/restored';

/**
 * The second shot has both a velocity and an impact, so it can be excluded by either or as a
 * whole.
 */
const [first, flyer] = [typedShot(1, 2700), { ...typedShot(2, 2800), impactXmm: 40, impactYmm: 0 }];
const run = shotRun([{ shots: [first, flyer], groupSizeMm: 40 }]);

test.each<[DispositionTarget, string]>([
  ['shot_all', flyer.id],
  ['shot_velocity', flyer.id],
  ['shot_impact', flyer.id],
  ['point_group', run.results[0]!.id],
])('what was excluded as %s stays excluded', (targetType, targetId) => {
  const exclusion = exclusionOf(run, targetType, targetId);
  const { dispositions } = restored({ runs: [run], dispositions: [exclusion] });
  // Equal in full: target, reason and timing survive the translation to the server's words and
  // back.
  expect([...dispositions.values()]).toEqual([exclusion]);
});

/**
 * Planned without results of its own. Its velocities come from the server's measurements in
 * `history`.
 */
const planned = shotRun();
const velocity = (name: string, fps: string) =>
  measuredElsewhere(planned, name, { kind: 'velocity', velocity: quantity(fps, 'fps') });
/**
 * By default a single velocity is excluded. Members given by a test replace these, and the subject
 * always comes from there.
 */
const change = (name: string, members: Stored) =>
  sent('change_observation_disposition', {
    event: {
      id: serverId(name),
      actorUserId: receipt.scope.ownerUserId,
      dimensions: ['velocity'],
      scope: 'observation',
      action: 'exclude',
      reason: 'other',
      ...members,
    },
  });
const history = [
  ...toldWithPlan({ runs: [planned] }),
  ...velocity('one', '2700'),
  ...velocity('two', '2800'),
];

test.each(['observation', 'interpretation', 'mapping'])(
  'an exclusion from another app finds the shot by its %s, and counts in the analysis',
  (layer) => {
    // Each measurement has an ID per layer, such as "two mapping", and each of them must lead to
    // the same shot.
    const cabinet = restoredFrom([
      ...history,
      change('choice', { subject: { id: serverId(`two ${layer}`) } }),
    ]);
    // The restored run has to be analysed, since `planned` itself has no shots.
    const analysed = cabinet.runs.get(planned.id)!;
    const [point] = runDevelopmentAnalysis({
      revision: cabinet.revisions.get(bundle.revision.id)!,
      stepId: analysed.stepId,
      runs: [analysed],
      dispositions: [...cabinet.dispositions.values()],
    }).pointAnalyses;
    // Both shots, 2700 and 2800, stay in the raw numbers, so n is 2. The curated mean is 2700
    // because the second is out; with both it would be 2750.
    expect([point!.rawVelocity.n, point!.curatedVelocity.mean]).toEqual([2, 2700]);
  },
);

// `called_at_firing` is the one reason that was given at the shot. `retrospective_flag` has no
// counterpart and falls to `other`.
test.each<[string, DispositionReason, string]>([
  ['called_at_firing', 'called_shooter_error', 'called_at_shot'],
  ['wrong_batch_target', 'wrong_batch', 'after_review'],
  ['device_failure', 'chronograph_error', 'after_review'],
  ['reading_entry_problem', 'data_entry_error', 'after_review'],
  ['execution_error', 'equipment_interruption', 'after_review'],
  ['retrospective_flag', 'other', 'after_review'],
])('the reason %s is read as %s, %s', (sentReason, reason, timing) => {
  const subject = { id: serverId('one mapping') };
  // Restoring for the whole run also shows that `restore` becomes `include` and that the run is
  // the target, though the subject is one measurement.
  const choice = change('choice', { subject, scope: 'run', reason: sentReason, action: 'restore' });
  const { dispositions } = restoredFrom([...history, choice]);
  const target = { targetType: 'run', targetId: planned.id, decision: 'include' };
  expect([...dispositions.values()]).toMatchObject([{ reason, timing, ...target }]);
});

test('an exclusion of what isn’t known is left out, with a sentence', () => {
  const subject = { id: serverId('one mapping') };
  const { dispositions, warnings } = restoredFrom([
    ...history,
    change('lost', { subject: { id: serverId('nothing') } }),
    change('choice', { subject }),
  ]);
  expect([...dispositions.keys()]).toEqual([serverId('choice')]);
  expect(warnings).toEqual([
    'An exclusion stays on the server: Canonical disposition cannot be mapped to an Android run/test-point without guessing.',
  ]);
});

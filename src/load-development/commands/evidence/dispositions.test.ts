/*
 * Checks that a choice to exclude something reaches the server with the right subject, dimensions
 * and reason. The main helper sends a plan, a run and one choice through a replay, then follows
 * the kept event back through mapping and interpretation to the raw observation. The last table
 * tests the wording of reasons directly, without a replay.
 */
import { expect, test } from 'vitest';
import type { DispositionReason, DispositionTarget } from '../../model/records/evidence-types';
import { importedImpact, typedShot } from '../../model/testing/shot-fixture';
import { exclusionOf } from '../../model/testing/shot-step';
import { replayed, toldOf } from '../testing/history';
import { planned, shotRun, toldBesidePlan } from '../testing/shot-runs';
import { dispositionReason } from './disposition-commands';

/**
 * The first shot has both a velocity and an impact, the second only an impact, which is needed for
 * the fallback case below.
 */
const [whole, hole] = [{ ...typedShot(1, 2700), impactXmm: 1, impactYmm: 2 }, importedImpact(2, 3, 4)];
/**
 * The first point has a group size and the second has nothing measured, so its group can't be a
 * subject.
 */
const run = shotRun([{ shots: [whole, hole], groupSizeMm: 12 }, {}]);
const [group, empty] = run.results;

/** The choice as the server keeps it, beside what it is about. */
function heard(targetType: DispositionTarget, targetId: string) {
  const dispositions = [exclusionOf(run, targetType, targetId)];
  const { server } = replayed([...toldOf(planned), ...toldBesidePlan({ runs: [run], dispositions })]);
  const [event] = server.dispositions;
  const subject = event?.subject as { id: string; fingerprint: string } | undefined;
  const mapping = server.mappings.get(subject?.id ?? '');
  const interpretation = server.interpretations.get(String(mapping?.interpretationId));
  const observation = server.observations.get(String(interpretation?.rawObservationId));
  // The event must carry the fingerprint of the very mapping that was kept. Without an event both
  // sides are undefined, so this also holds for the cases that expect none.
  expect(mapping?.fingerprint).toBe(subject?.fingerprint);
  return { event, about: observation && [observation.kind, observation.raw] };
}

// In the fourth row the velocity of a shot without one is excluded: the event points at the
// impact, yet its dimensions still say velocity.
test.each<[DispositionTarget, string, string, unknown, string[], string]>([
  ['shot_all', whole.id, 'velocity', { shotId: whole.id }, ['impact', 'velocity'], 'observation'],
  ['shot_velocity', whole.id, 'velocity', { shotId: whole.id }, ['velocity'], 'observation'],
  ['shot_impact', whole.id, 'impact', { shotId: whole.id }, ['impact'], 'observation'],
  ['shot_velocity', hole.id, 'impact', { shotId: hole.id }, ['velocity'], 'observation'],
  ['point_group', group!.id, 'group_summary', { pointResultId: group!.id }, ['impact'], 'group'],
])('%s names what was measured there', (targetType, targetId, kind, raw, dimensions, scope) => {
  const { event, about } = heard(targetType, targetId);
  expect(event).toMatchObject({ dimensions, scope, action: 'exclude', reason: 'retrospective_flag' });
  expect(about).toEqual([kind, expect.objectContaining(raw)]);
});

// Three ways to have no subject: a target type without a counterpart, a point without a group, and
// an id that matches no shot.
test.each<[DispositionTarget, string]>([
  ['run', run.id],
  ['point_group', empty!.id],
  ['shot_all', 'gone'],
])('%s of what the server has no measurement of is left to the record itself', (targetType, targetId) => {
  expect(heard(targetType, targetId).event).toBeUndefined();
});

// Only the shooter error appears with both timings, because its wording changes with them. The
// last row shows the plain fallback when neither the reason nor the timing decides.
test.each<[DispositionReason, 'called_at_shot' | 'after_review', string]>([
  ['called_shooter_error', 'called_at_shot', 'called_at_firing'],
  ['called_shooter_error', 'after_review', 'retrospective_flag'],
  ['wrong_batch', 'called_at_shot', 'wrong_batch_target'],
  ['chronograph_error', 'after_review', 'device_failure'],
  ['equipment_interruption', 'after_review', 'device_failure'],
  ['target_read_error', 'after_review', 'reading_entry_problem'],
  ['data_entry_error', 'called_at_shot', 'reading_entry_problem'],
  ['other', 'called_at_shot', 'other'],
])('%s, %s, is told as %s', (reason, timing, sent) => {
  expect(dispositionReason({ reason, timing })).toBe(sent);
});

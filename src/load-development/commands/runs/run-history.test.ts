/*
 * Sends runs to the server and back: `toldBesidePlan` turns them into commands, and `restoredFrom`
 * replays these after the plan and then groups the runs. What comes back is compared with what was
 * sent, for a chain of repeats in either order and for a repeat whose source is absent. Further
 * tables pair the statuses and times of a run with what is sent, and spoilt payloads with the
 * refusal that they meet.
 */
import { expect, test } from 'vitest';
import type { Stored } from '../../../shared/stored-values';
import type { DevelopmentRun, DevelopmentRunStatus } from '../../model/records/run-types';
import type { SyncCommand } from '../envelope';
import type { ReplayedCabinet } from '../replayed-cabinet';
import { replayed, serverId, toldOf } from '../testing/history';
import { bundle, planned, shotRun, toldBesidePlan } from '../testing/shot-runs';
import { groupRuns } from './run-groups';

const pointIds = bundle.revision.steps[0]!.testPoints.map(({ id }) => id);
const shotsEach = (count: number) => Object.fromEntries(pointIds.map((id) => [id, count]));

/**
 * The four runs form a chain in which each later one names the one before it as its source.
 * `again` and `moreAgain` give no kind and come out as exact repeats.
 */
const first = shotRun();
const again = shotRun([], { existingRuns: [first], repeatOfRunId: first.id });
/**
 * `moreAgain` has to come back with the counts of this run, 12 at each point, which the replay
 * alone doesn't give it: `groupRuns` copies them from the source.
 */
const more = shotRun([], {
  existingRuns: [first, again],
  repeatOfRunId: again.id,
  executionKind: 'additional_sample',
  additionalSampleCountsByTestPoint: shotsEach(12),
});
const moreAgain = shotRun([], { existingRuns: [first, again, more], repeatOfRunId: more.id });
const runs = [first, again, more, moreAgain];

/**
 * Grouping comes last because it needs all the runs. `change` acts just before it, so that a test
 * can add a run as a phone would have saved it.
 */
function restoredFrom(commands: readonly SyncCommand[], change = (_: ReplayedCabinet) => {}) {
  const cabinet = replayed([...toldOf(planned), ...commands]);
  change(cabinet);
  groupRuns(cabinet);
  return { cabinet, runs: cabinet.runs as ReadonlyMap<string, DevelopmentRun> };
}

/** What tells whether two runs may be counted together, and what is still to be shot. */
const testOf = (run: DevelopmentRun | undefined) => ({
  test: run?.testConfigurationFingerprint,
  group: run?.sampleGroupId,
  number: run?.repeatNumber,
  source: run?.repeatOfRunId,
  counts: run?.intendedSampleCountsByTestPoint,
  total: run?.intendedTotalShots,
});

// In the reversed order a repeat is read while its source is still unknown. The outcome has to be
// the same, since the grouping follows each run back to its source and starts from the far end.
test.each([
  ['in their order', (commands: SyncCommand[]) => commands],
  ['sent before their sources, by a clock that was set back', (commands) => [...commands].reverse()],
])('runs and their repeats come back, %s', (_, order) => {
  const told = toldBesidePlan({ runs });
  const restored = restoredFrom(order(told));
  expect(runs.map(({ id }) => testOf(restored.runs.get(id)))).toEqual(runs.map(testOf));
  // The number counts all earlier runs of the group, whatever their kind, so the additional sample
  // that follows one repeat is 2 and the repeat after it is 3.
  expect(runs.map(({ id }) => restored.runs.get(id)?.label)).toEqual([
    'Initial run',
    'Exact repeat 1',
    'Additional sample 2',
    'Exact repeat 3',
  ]);
  expect(restored.cabinet.warnings).toEqual([]);
  // The next phone tells of them in the same words.
  expect(toldBesidePlan({ runs: runs.map(({ id }) => restored.runs.get(id)!) })).toEqual(told);
});

test('a repeat stands by itself when the server lacks its source, and in the group of one that a phone saved', () => {
  const told = toldBesidePlan({ runs: [again] });
  const alone = restoredFrom(told);
  expect(alone.cabinet.warnings).toEqual([
    `The server does not hold the run that run ${again.id} repeats; it stands by itself.`,
  ]);
  // With its source unknown, the run drops the reference, and its own id becomes that of its
  // group.
  expect(alone.runs.get(again.id)).toMatchObject({ repeatOfRunId: null, sampleGroupId: again.id });

  // The group's id differs from the run's id, so the repeat can only have it from the
  // `sampleGroupId` of its source. The saved run already counts as one of the group, which makes
  // the repeat number 2.
  const saved = { ...first, sampleGroupId: serverId('group'), label: 'Before breakfast' };
  const joined = restoredFrom(told, (cabinet) => cabinet.runs.set(saved.id, saved as never));
  expect(joined.runs.get(again.id)).toMatchObject({ sampleGroupId: saved.sampleGroupId, repeatNumber: 2 });
  // A run that has a group is left as it is, its own label included.
  expect(joined.runs.get(first.id)).toEqual(saved);
});

// Each row holds what the phone has, what the payload must contain and the status that comes back.
// 10:00+02:00 is sent as 08:00Z. 'Saturday' can't be read, so the loading date takes its place, at
// midnight UTC; '17/8/26 pm' has no such stand-by and is sent as null.
test.each<[Partial<DevelopmentRun>, Stored, DevelopmentRunStatus]>([
  [{ status: 'planned' }, { status: 'planned', startedAt: null, endedAt: null }, 'planned'],
  [
    { status: 'loaded', loadedAt: '2026-08-16 19:30' },
    { status: 'planned', startedAt: '2026-08-16T19:30:00.000Z' },
    'planned',
  ],
  [
    { status: 'at_range', shotAt: '2026-08-17T10:00+02:00' },
    { status: 'started', startedAt: '2026-08-17T08:00:00.000Z', endedAt: null },
    'at_range',
  ],
  [
    { status: 'complete', shotAt: 'Saturday', loadedAt: '2026-08-16', updatedAt: '2026-08-18T09:00:00.000Z' },
    { status: 'complete', startedAt: '2026-08-16T00:00:00.000Z', endedAt: '2026-08-18T09:00:00.000Z' },
    'complete',
  ],
  [{ status: 'partial', shotAt: '17/8/26 pm' }, { status: 'partial', startedAt: null }, 'partial'],
  [{ status: 'stopped' }, { status: 'not_shot_abandoned' }, 'stopped'],
])('a run that says %j is told as %j', (members, sent, status) => {
  const told = toldBesidePlan({ runs: [{ ...first, ...members }] });
  expect(told[0]!.payload).toMatchObject(sent);
  expect(restoredFrom(told).runs.get(first.id)?.status).toBe(status);
});

const [createRun] = toldBesidePlan({ runs: [first] });
const CROSSED = 'Canonical run crossed its plan, branch, revision, definition, or profile scope.';

// Each case overrides one member of a payload that is otherwise accepted, so the refusal comes
// from that member. The 'other' ids are well formed but don't match anything in the plan.
test.each([
  [{ branchId: serverId('other') }, CROSSED],
  [{ rifleProjectileProfileId: serverId('other') }, CROSSED],
  [{ plannedPointOrder: null }, 'Canonical run point order is malformed.'],
  [
    { plannedPointOrder: [serverId('other')] },
    'Canonical run references a point outside its frozen test definition.',
  ],
  [{ relation: 'third' }, 'Canonical run relation is invalid.'],
  [{ intendedSampleCount: 0 }, 'Canonical intended sample count must be a whole number.'],
])('refuses a run that says %j', (members, message) => {
  const { payload, ...command } = createRun!;
  expect(() => restoredFrom([{ ...command, payload: { ...payload, ...members } }])).toThrow(message);
});

/*
 * Replays commands such as a browser sends on top of a plan and one run that a phone has told of,
 * then looks at the cabinet that results. `history` puts the commands together for `replayed`, and
 * `runAfter` narrows the outcome to the one run. The tests share the plan, step, point and run set
 * up at the top; the later ones also share an assignment, with a pack and a print that name it by
 * id. Accepted commands are judged by what they leave in the cabinet, refused ones by the message
 * that they throw.
 */
import { expect, test } from 'vitest';
import type { Stored } from '../../../shared/stored-values';
import type { DevelopmentRunStatus } from '../../model/records/run-types';
import { replayed, serverId, toldOf } from '../testing/history';
import { bundle, planned, shotRun, toldBesidePlan } from '../testing/shot-runs';

// What the server hears from a browser of runs, targets and files.

const planId = bundle.plan.id;
const revisionId = bundle.revision.id;
const run = shotRun();
const [step] = bundle.revision.steps;
const [point] = step!.testPoints;
const T = '2026-08-17T10:00:00.000Z';

/**
 * The plan and the run go first, since the commands under test look them up. Each payload is
 * spread after `planId` and `runId`, so a case can override either of them.
 */
const history = (...commands: [type: string, payload: Stored][]) =>
  replayed([
    ...toldOf(planned),
    ...toldBesidePlan({ runs: [run] }),
    ...commands.map(([type, payload]) => ({
      type,
      payload: { planId, runId: run.id, ...payload },
      occurredAt: T,
    })),
  ]);
const runAfter = (...commands: Parameters<typeof history>) => history(...commands).runs.get(run.id)!;

test.each<[string, DevelopmentRunStatus]>([
  ['continue_test_run', 'at_range'],
  ['complete_test_run', 'complete'],
  ['mark_test_run_partial', 'partial'],
  ['abandon_test_run', 'stopped'],
  ['void_test_run', 'stopped'],
])('after %s a run is %s', (type, status) => {
  // The payloads hold no time of their own, so `updatedAt` comes from the command's `occurredAt`.
  expect(runAfter([type, {}])).toMatchObject({ status, updatedAt: T });
});

const measure = (canonicalValue: string, canonicalUnit: string) => ({
  kind: 'quantity',
  quantity: { canonicalValue, canonicalUnit },
});
const worded = (value: string) => ({ kind: 'text', value });

test('the conditions of a run are those that were recorded last', () => {
  const all = {
    distance: measure('100', 'm'),
    ambient_temperature: measure('-2.5', 'C'),
    ammunition_temperature: measure('4', 'c'),
    wind: worded('3 m/s from the left'),
    bore_state: worded('fouled'),
    shooter: worded('Ada'),
  };
  // The time has no zone and is read as UTC, which gives 09:30Z below. As it differs from `T`, it
  // also shows that the time of observation goes before the time of the command.
  const command = (values: Stored, observedAt = '2026-08-17 09:30') =>
    ['record_run_conditions', { values, observedAt }] as [string, Stored];
  expect(runAfter(command(all))).toMatchObject({
    distanceM: 100,
    ambientTemperatureC: -2.5,
    ammunitionTemperatureC: 4,
    wind: '3 m/s from the left',
    boreState: 'fouled',
    shooter: 'Ada',
    updatedAt: '2026-08-17T09:30:00.000Z',
  });
  // The second command replaces the whole set and doesn't add to it. 'far' is text where a
  // quantity is wanted, so the distance becomes null; 'wet' is not among the known bore states, so
  // it becomes 'unknown'; the shooter is left out, so 'Ada' doesn't stay.
  expect(
    runAfter(command(all), command({ distance: worded('far'), bore_state: worded('wet') })),
  ).toMatchObject({
    distanceM: null,
    boreState: 'unknown',
    shooter: '',
  });
  // A wrong unit is an error, unlike a wrong kind: 100 yards kept as 100 metres would be a false
  // distance.
  expect(() => runAfter(command({ distance: measure('100', 'yd') }))).toThrow('will not silently convert');
});

test('a shot is counted once, and only when it was fired', () => {
  const shot = (name: string, event: string, members: Stored = {}) =>
    [
      'record_shot_event',
      {
        event: {
          id: serverId(name),
          runId: run.id,
          testPointId: point!.id,
          sequence: 1,
          occurredAt: T,
          event,
          ...members,
        },
      },
    ] as [string, Stored];
  const dropped = shot('first', 'misfire', { note: 'Light strike' });
  const fired = shot('second', 'fired');
  // `fired` is replayed twice. Shots are matched by the id of their event, not by their sequence,
  // which is 1 for both, so two shots are kept and not three.
  const [result] = runAfter(dropped, fired, fired).results;
  expect(result).toMatchObject({
    actualShotsFired: 2,
    shots: [
      { id: serverId('first'), firedAt: T, notes: 'Light strike', velocityFps: null, velocitySource: null },
      { id: serverId('second') },
    ],
  });
  expect(runAfter(dropped).results[0]!.actualShotsFired).toBe(0);
  // The id is well formed, so it is the search among the run's results that fails here, not the
  // check of the id.
  expect(() => runAfter(shot('third', 'fired', { testPointId: serverId('other') }))).toThrow(
    'Canonical shot event referenced a point outside its run.',
  );
});

/**
 * `history` adds the run's id to this, so the replay also compares the assignment with the
 * revision and step of the run.
 */
const assignment = {
  id: serverId('assignment'),
  revisionId,
  testDefinitionVersionId: step!.testDefinitionVersionId,
  testPointId: point!.id,
};
const pack = { ...assignment, id: serverId('pack'), targetAssignmentIds: [assignment.id] };
const print = { id: serverId('print'), targetAssignmentId: assignment.id };

test('printed targets wait as the server has them', () => {
  const { server } = history(
    ['create_target_assignment', assignment],
    ['create_target_pack', pack],
    ['record_target_print_instance', print],
    ['reconcile_target_print_instances', { instances: [{ ...print, sheet: 2 }, { id: serverId('other') }] }],
    ['record_target_scan', { id: serverId('scan'), targetPrintInstanceId: print.id }],
  );
  expect(server.targetAssignments.get(assignment.id)).toMatchObject(assignment);
  expect(server.targetPacks.get(pack.id)).toMatchObject(pack);
  // The reconciled print replaces the recorded one whole. The recorded one also held the `planId`
  // and `runId` of its payload, and `toEqual` shows that they are gone. The second instance had no
  // earlier record and is simply added.
  expect([...server.printInstances.values()]).toEqual([{ ...print, sheet: 2 }, { id: serverId('other') }]);
  expect(server.targetScans.get(serverId('scan'))).toMatchObject({ targetPrintInstanceId: print.id });
});

test.each<[string, Stored, string]>([
  [
    'create_target_assignment',
    { ...assignment, testPointId: serverId('other') },
    'Canonical target assignment crossed its frozen test definition.',
  ],
  ['create_target_pack', { ...pack, targetAssignmentIds: [] }, 'Canonical target pack has no assignments.'],
  [
    'reconcile_target_print_instances',
    { instances: [] },
    'Canonical target-print reconciliation has no instances.',
  ],
])('refuses %s with %j', (type, payload, message) => {
  expect(() => history([type, payload])).toThrow(message);
});

/**
 * The hash is sent with a prefix, and the restored `sha256` is expected without it, its letters
 * still in upper case.
 */
const file = (kind: string): [string, Stored] => [
  'register_generated_artifact',
  {
    mimeType: 'text/csv',
    byteSize: 0,
    rendererVersion: '3',
    sourceReferences: ['a'],
    artifact: {
      id: serverId(kind),
      kind,
      revisionId,
      contentHash: `SHA256:${'AB'.repeat(32)}`,
      safetyNoticeVersion: '1',
      generatedAt: T,
    },
  },
];

test('the phone knows of the server’s files, but for those it has no word for', () => {
  // A kind without a counterpart doesn't stop the replay: it is noted as type and kind, with one
  // warning, and yields no artifact.
  const { artifacts, ignored, warnings } = history(file('csv'), file('hologram'));
  expect([...artifacts.values()]).toEqual([
    expect.objectContaining({
      id: serverId('csv'),
      kind: 'results_csv',
      uri: `canonical-owner-snapshot://generated-artifact/${serverId('csv')}`,
      fileName: `canonical-csv-${serverId('csv')}.csv`,
      sha256: 'AB'.repeat(32),
      metadata: {
        canonicalMetadataOnly: true,
        mimeType: 'text/csv',
        byteSize: 0,
        rendererVersion: '3',
      },
    }),
  ]);
  expect([...ignored]).toEqual(['register_generated_artifact:hologram']);
  expect(warnings).toHaveLength(1);
});

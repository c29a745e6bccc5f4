/*
 * Checks how a run's measurements are told to the server and what the server holds after replaying
 * them. Some tests replay the whole history and inspect the stored layers; others compare the
 * commands told for two versions of a run. The comparisons guard one rule above all: what was once
 * told of a measurement must come out in the same words later, whatever else has changed in the
 * run. The last tests cover measurements that must not be told at all.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../../shared/in-turns';
import { MATERIALIZED_NOTES } from '../../model/evidence/hydration';
import type { EvidenceEnvelope } from '../../model/records/evidence-types';
import type { DevelopmentRun, DevelopmentShot, SummaryCapture } from '../../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { importedImpact, importedVelocity, typedShot } from '../../model/testing/shot-fixture';
import { cycles } from '../../model/testing/shot-step';
import type { SyncCommand } from '../envelope';
import { tellRecord } from '../graph';
import { replayed, serverId, toldOf } from '../testing/history';
import { planned, shotRun, toldBesidePlan, worldWith } from '../testing/shot-runs';

/**
 * Keeps the commands for the four evidence layers and drops the rest, such as those about the run
 * itself.
 */
const MEASURED = /^(register_evidence|record_raw|create_interpretation|create_mapping)/;

/** What is told of a run beside the run itself, once the server has heard of an earlier version. */
function toldSince(
  heard: DevelopmentRun | null,
  run: DevelopmentRun,
  records: Partial<LoadDevelopmentSnapshot> = {},
): SyncCommand[] {
  // The second argument holds the versions that the server has already heard; with null the run is
  // told as if for the first time.
  const world = worldWith({ runs: [run], ...records }, heard ? [heard] : []);
  return atOnce(tellRecord('runs', run, world)).filter(({ type }) => MEASURED.test(type));
}

const typesOf = (commands: readonly SyncCommand[]) => commands.map(({ type }) => type);
const withShots = (...shots: DevelopmentShot[]) => shotRun([{ shots }]);

test('everything that was measured reaches the server, in words that it can calculate with', () => {
  // The tiny impact would print as 7e-15 by default, so it shows that values are sent as plain
  // decimals. The typed time has no T or zone, so it shows that such times are made readable.
  const fired = { ...typedShot(1, 2700.5), firedAt: '2026-08-17 10:00', impactXmm: 7e-15, impactYmm: -12.5 };
  const run = shotRun([
    { shots: [fired, importedVelocity(2, 2710), importedImpact(3, 1, 2)], actualShotsFired: 3 },
    { groupSizeMm: 14.2, centroidXmm: 0 },
    cycles(1, 1),
  ]);
  const told = toldBesidePlan({ runs: [run] });
  const { server } = replayed([...toldOf(planned), ...told]);
  const values = [...server.interpretations.values()].map(({ value }) => value);
  const quantity = (canonicalValue: string, canonicalUnit: string) =>
    expect.objectContaining({ canonicalValue, canonicalUnit });
  // Order matters here: points in turn, and within a shot the velocity before the impact. A
  // centroid of 0 must remain a quantity, while the missing height is null.
  expect(values).toEqual([
    { kind: 'velocity', velocity: quantity('2700.5', 'fps') },
    { kind: 'impact', xRight: quantity('0.000000000000007', 'mm'), yHigh: quantity('-12.5', 'mm') },
    { kind: 'velocity', velocity: quantity('2710', 'fps') },
    { kind: 'impact', xRight: quantity('1', 'mm'), yHigh: quantity('2', 'mm') },
    {
      kind: 'group_summary',
      diameter: quantity('14.2', 'mm'),
      shotCount: 1,
      poiXRight: quantity('0', 'mm'),
      poiYHigh: null,
    },
    { kind: 'function', passed: true, failureCode: null },
    { kind: 'function', passed: false, failureCode: null },
  ]);
  // The typed shot, the group and the cycles share one manual source; each imported file has its
  // own.
  expect([...server.sources.values()].map(({ kind, fileName }) => [kind, fileName])).toEqual([
    ['manual', null],
    ['chronograph_file', 'file-1'],
    ['target_photo', 'photo-1'],
  ]);
  // Both readings of the first shot come from one source and name the same shot. The raw value
  // stays the number 7e-15, although the interpretation holds it as decimal text.
  const [velocity, impact] = server.observations.values();
  expect(velocity).toMatchObject({ observedAt: '2026-08-17T10:00:00.000Z', raw: { shotId: fired.id } });
  expect(impact).toMatchObject({ sourceId: velocity!.sourceId, raw: { shotId: fired.id, xRightMm: 7e-15 } });
  // Every value has its own mapping, seven in all.
  expect(server.mappings.size).toBe(values.length);
});

test('only what the server lacks is told of a saved run', () => {
  const before = withShots(typedShot(1, 2700), importedVelocity(2, 2710));
  const [result, ...others] = before.results;
  const shots = [...result!.shots, typedShot(3, 2705)];
  const after = { ...before, notes: 'Gusts', results: [{ ...result!, shots }, ...others] };
  // A changed note alone tells nothing about measurements.
  expect(toldSince(before, { ...before, notes: 'Gusts' })).toEqual([]);
  // One new shot needs all four layers. The manual source is told again although the first typed
  // shot already used it.
  expect(typesOf(toldSince(before, after))).toEqual([
    'register_evidence_source',
    'record_raw_observation',
    'create_interpretation_version',
    'create_mapping_revision',
  ]);
  // Telling everything from the start must include exactly the commands that the step from before
  // to after produced.
  expect(toldSince(null, after)).toEqual(expect.arrayContaining(toldSince(before, after)));
});

test.each<[string, Partial<DevelopmentRun>]>([
  ['its day', { shotAt: 'Saturday' }],
  ['a note, later', { notes: 'Gusts', updatedAt: '2026-09-01T08:00:00.000Z' }],
  ['its end', { status: 'complete', loadedAt: '2026-08-16' }],
])('what was measured is told in the same words after the run got %s', (_, members) => {
  // The time of the second shot can't be read, so another has to stand in for it. That one must
  // not come from the members changed in the table, or the commands would differ.
  const run = withShots(typedShot(1, 2700), { ...typedShot(2, 2710), firedAt: 'about noon' });
  expect(toldSince(null, { ...run, ...members })).toEqual(toldSince(null, run));
});

// The second point's shot at 10:00 is told first, and then a shot at 09:00 is entered for the
// first point. If the shared source took its time from the earliest shot, it would move from 10:00
// to 09:00 and contradict what was already sent.
test('a later point’s shots don’t change what was told of an earlier one', () => {
  const shot = { ...typedShot(1, 2700), firedAt: '2026-08-17T10:00:00.000Z' };
  const run = shotRun([{}, { shots: [shot] }]);
  const [first, ...others] = run.results;
  const earlier = { ...typedShot(1, 2650), firedAt: '2026-08-17T09:00:00.000Z' };
  const both = { ...run, results: [{ ...first!, shots: [earlier] }, ...others] };
  expect(toldSince(null, both)).toEqual(expect.arrayContaining(toldSince(null, run)));
});

test('a group that is measured again keeps the time at which it was measured first', () => {
  // Only the members that matter here are filled in, hence the cast.
  const capture = (name: string, capturedAt: string): SummaryCapture =>
    ({ id: name, source: 'manual', sourceReference: null, capturedAt }) as SummaryCapture;
  const first = capture('first', '2026-08-17T10:00:00.000Z');
  const second = capture('second', '2026-08-18T10:00:00.000Z');
  const run = shotRun([{ groupSizeMm: 12, captures: [first] }]);
  const [result, ...others] = run.results;
  const again = { ...result!, groupSizeMm: 14, captures: [first, second] };
  const [once, twice] = [run, { ...run, results: [again, ...others] }].map((each) => toldSince(null, each));
  // The new size of 14 is told with the time of the first capture, 17 August, not that of the
  // second a day later.
  expect(twice!.map(({ occurredAt }) => occurredAt)).toEqual(once!.map(({ occurredAt }) => occurredAt));
  // Index 1 is the raw observation, which follows its source.
  expect(twice![1]!.payload).toMatchObject({ observation: { raw: { diameterMm: 14 } } });
});

test('shots that were made of imported observations are left to the phone that imported them', () => {
  // These notes mark a shot that was built from imported evidence, so an otherwise ordinary
  // imported velocity yields no commands.
  const shot = { ...importedVelocity(1, 2700), notes: MATERIALIZED_NOTES };
  expect(toldSince(null, withShots(shot))).toEqual([]);
});

test('what came from the server isn’t told to it as something new', () => {
  // Each measurement is tied to its restored evidence in a different way: the shot by the raw
  // observation's id, the group by its capture's id, which equals the interpretation's, and the
  // cycle by its own id, cycle-0, as the interpretation's.
  const shot = { ...typedShot(1, 2700), velocitySourceObservationId: serverId('observation') };
  const group = { ...cycles(1, 0), groupSizeMm: 12, captures: [{ id: serverId('group') } as never] };
  const run = shotRun([{ shots: [shot] }, group]);
  const restored = (name: string, interpretation: string): EvidenceEnvelope => ({
    ...(run as never as EvidenceEnvelope),
    id: serverId(`mapping ${name}`),
    payload: {
      canonicalEvidenceSource: {},
      rawObservation: { id: serverId(name) },
      interpretation: { id: interpretation },
      mapping: { id: serverId(`mapping ${name}`) },
    },
  });
  const evidence = [
    restored('observation', serverId('reading')),
    restored('group observation', serverId('group')),
    restored('check', 'cycle-0'),
  ];
  // The same run without the evidence records does tell something, which proves that the records,
  // not the form of the ids, hold the commands back.
  expect(toldSince(null, run)).not.toEqual([]);
  expect(toldSince(null, run, { evidence })).toEqual([]);
});

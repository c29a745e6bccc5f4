/*
 * Tests how evidence moves between a run and its append-only projection: imported shots are
 * captured as events, a run is filled up from events, and events are joined into physical shots.
 * The envelope and the append-only rules of the run's own lists are checked beside that. The tests
 * build on one shared planned run, so nothing may change it in place. Errors are matched by their
 * text, so rewording a message breaks a test.
 */
import { expect, test } from 'vitest';
import type {
  DevelopmentPointResult,
  DevelopmentRun,
  DevelopmentShot,
  SummaryCapture,
} from '../records/run-types';
import { updateDevelopmentPointResult } from '../runs/runs';
import { createReadyPlan, createRun } from '../testing/plan-fixture';
import { importedImpact, importedVelocity, typedShot } from '../testing/shot-fixture';
import { developmentFingerprint } from '../values/fingerprint';
import { createDevelopmentEvidenceEnvelope } from './envelope';
import { hydrateDevelopmentRunFromEvidenceProjection } from './hydration';
import { projectDevelopmentEvidenceShots } from './projected-shots';
import {
  appendCapturedRunEvidenceProjection,
  appendDevelopmentEvidenceProjectionEvents,
  assertDevelopmentEvidenceProjectionAppendOnly,
  createDevelopmentEvidenceProjection,
} from './projection';
import {
  appendDevelopmentShotObservations,
  assertDevelopmentRunEvidenceAppendOnly,
  normalizeDevelopmentRunEvidenceCollections,
} from './run-collections';

const plannedRun = createRun(createReadyPlan());

/** The run with these shots at its first test point. */
const withShots = (...shots: DevelopmentShot[]) =>
  updateDevelopmentPointResult(plannedRun, 'point-1', { shots });

const pointOf = (run: DevelopmentRun) => run.results[0]!;
/**
 * Starts from an empty projection each time, so the events are those of this run's shots alone, in
 * the order of the shots.
 */
const capture = (run: DevelopmentRun) =>
  appendCapturedRunEvidenceProjection(createDevelopmentEvidenceProjection(run), run);

test('evidence is tied to its run and to its source', () => {
  const payload = { note: 'Windy' };
  // The empty source fingerprint must count as missing, so the envelope carries the one made of
  // the payload.
  const envelope = createDevelopmentEvidenceEnvelope({
    run: plannedRun,
    kind: 'controlled_form',
    payload,
    sourceFingerprint: '',
  });
  expect(envelope).toMatchObject({
    runId: plannedRun.id,
    planId: plannedRun.planId,
    reviewStatus: 'record_only',
    sourceFingerprint: developmentFingerprint(payload),
  });
  // The cast gets a text past the compiler, so that the check at run time is reached.
  const wrong = { run: plannedRun, kind: 'controlled_form' as const, payload: 'text' as never };
  expect(() => createDevelopmentEvidenceEnvelope(wrong)).toThrow(
    'Development evidence payload must be a structured record.',
  );
});

test('a stored run gains the lists that it lacks, a complete one stays the same object', () => {
  expect(normalizeDevelopmentRunEvidenceCollections(plannedRun)).toBe(plannedRun);
  // The first point loses one list and must get it back. The second lacks nothing, so it must stay
  // the very same object.
  const { functionObservations, ...older } = pointOf(plannedRun);
  const stored = { ...plannedRun, results: [older as DevelopmentPointResult, plannedRun.results[1]!] };
  const { results } = normalizeDevelopmentRunEvidenceCollections(stored);
  expect(results[0]).toEqual(pointOf(plannedRun));
  expect(results[1]).toBe(plannedRun.results[1]);
});

test('an import can be repeated, a typed shot counts each time', () => {
  const imported = [importedVelocity(1, 2700), importedVelocity(2, 2710), importedImpact(1, 3, -4)];
  // The first velocity stands twice in this batch: repeats must drop out within one call, too, not
  // only against shots already held.
  const once = appendDevelopmentShotObservations(pointOf(plannedRun), [...imported, imported[0]!]);
  expect(once.shots).toEqual(imported);
  // Of these six, the three known imports drop out. Round 1 of file-2 stays because its source
  // differs, and both typed shots stay although their velocities are equal.
  const again = appendDevelopmentShotObservations(once, [
    ...imported,
    importedVelocity(1, 2650, 'file-2'),
    typedShot(3, 2700),
    typedShot(4, 2700),
  ]);
  expect(again.shots.slice(3).map((shot) => shot.velocityFps)).toEqual([2650, 2700, 2700]);
});

test('a saved observation can neither vanish nor change', () => {
  const summary = { id: 'capture-1', groupSizeMm: 12 } as SummaryCapture;
  const [one, two] = [typedShot(1, 2700), typedShot(2, 2710)];
  const saved = updateDevelopmentPointResult(plannedRun, 'point-1', {
    shots: [one, two],
    captures: [summary],
  });
  // The update runs inside the returned function, since toThrow has to call the code that may
  // fail.
  const change = (members: Partial<DevelopmentPointResult>) => () =>
    assertDevelopmentRunEvidenceAppendOnly(saved, updateDevelopmentPointResult(saved, 'point-1', members));

  // The point's notes and count may change and a shot may be added. The old shots stand in another
  // order, and one is a copy: neither place nor object identity may matter, only content.
  expect(
    change({ notes: 'Gusts', actualShotsFired: 3, shots: [two, typedShot(3, 2705), { ...one }] }),
  ).not.toThrow();
  expect(change({ shots: [one] })).toThrow('Raw shot observations are append-only and cannot be removed.');
  // Notes of the point were free to change; those of a saved shot are not.
  expect(change({ shots: [one, { ...two, notes: 'Flyer' }] })).toThrow(
    'Raw shot observations are immutable; append a correction or disposition instead.',
  );
  expect(change({ captures: [] })).toThrow('Summary captures are append-only and cannot be removed.');
  expect(change({ testPointId: 'point-2' })).toThrow(
    'A saved run cannot remove or replace an existing point result.',
  );
});

test('the projection holds each imported observation once', () => {
  // Shot 1 was typed and gives no event. The velocity and the impact of shot 2 become two events,
  // each with null for what it doesn't measure.
  const run = withShots(typedShot(1, 2700), importedVelocity(2, 2710), importedImpact(2, 3, -4));
  const projection = capture(run);
  expect(projection.events).toMatchObject([
    { dimension: 'velocity', physicalShotNumber: 2, velocityFps: 2710, impactXmm: null },
    { dimension: 'impact', physicalShotNumber: 2, velocityFps: null, impactXmm: 3, impactYmm: -4 },
  ]);
  // Both ids are known by now, so nothing is added and even the fingerprint stays equal.
  expect(appendCapturedRunEvidenceProjection(projection, run)).toEqual(projection);
  const more = withShots(...pointOf(run).shots, importedVelocity(3, 2720));
  const grown = appendCapturedRunEvidenceProjection(projection, more);
  // The new event comes after the held ones, which keep their order and content.
  expect(grown.events.slice(0, 2)).toEqual(projection.events);
  expect(grown.fingerprint).not.toBe(projection.fingerprint);
  expect(() => assertDevelopmentEvidenceProjectionAppendOnly(projection, grown)).not.toThrow();
  // With the arguments swapped, the third event is missing from the next version.
  expect(() => assertDevelopmentEvidenceProjectionAppendOnly(grown, projection)).toThrow(
    'Evidence projection events are immutable and append-only.',
  );
  expect(() => appendCapturedRunEvidenceProjection(projection, createRun(createReadyPlan()))).toThrow(
    'Run evidence projection crossed its immutable scope.',
  );
});

test("a chronograph's own way of writing the time doesn't keep its rounds out", () => {
  // Date.parse can't read this text, so the event is kept without a time instead of being refused.
  const firedAt = '31.08.2026Thalf past nine';
  const [event] = capture(withShots({ ...importedVelocity(1, 2700), firedAt })).events;
  expect(event).toMatchObject({ velocityFps: 2700, observedAt: null });
});

test('refuses malformed and conflicting events whole', () => {
  const projection = capture(withShots(importedVelocity(1, 2700), importedImpact(1, 3, -4)));
  const [velocity, impact] = projection.events;
  // Leaves observedAt undefined, which is not the null that stands for an unknown time.
  const { observedAt, ...undated } = velocity!;
  // All but the entry with the empty id carry an id that the projection holds, yet they are called
  // malformed and not conflicting, as the form is checked first. An impact of 0 is still a
  // measurement, where a velocity event needs null. The name 'constructor' would be found on any
  // plain object, so the dimension is compared by name before it is looked up.
  const malformed = [
    { ...velocity!, id: '' },
    { ...velocity!, runId: 'another' },
    { ...velocity!, physicalShotNumber: 0 },
    { ...velocity!, physicalShotNumber: 1.5 },
    { ...velocity!, impactXmm: 0 },
    { ...velocity!, velocityFps: Number.NaN },
    { ...velocity!, observedAt: 'noon' },
    { ...velocity!, dimension: 'constructor' as never },
    { ...impact!, source: 'chronograph_file' as const },
    undated as typeof velocity & object,
  ];
  for (const event of malformed) {
    expect(() => appendDevelopmentEvidenceProjectionEvents(projection, [event])).toThrow(
      'Append-only evidence projection event is malformed or belongs to another run.',
    );
  }
  // Well formed, but under the id of the held event with 2700.
  const changed = { ...velocity!, velocityFps: 2701 };
  expect(() => appendDevelopmentEvidenceProjectionEvents(projection, [changed])).toThrow(
    `Evidence projection conflict: event ${changed.id} already exists with different content.`,
  );
});

test('a run gains what only the projection knows, and nothing twice', () => {
  const shots = [importedVelocity(1, 2700), importedVelocity(2, 2710), importedImpact(2, 3, -4)];
  // Four events in all, of which the run below holds only the first, so three shots have to be
  // made.
  const projection = capture(withShots(...shots, importedVelocity(1, 2650, 'file-2')));
  const run = withShots(...shots.slice(0, 1));
  const hydrated = hydrateDevelopmentRunFromEvidenceProjection(run, projection);
  // Four entries, yet two shots fired: the count goes by distinct shot numbers, here 1 and 2.
  expect(pointOf(hydrated)).toMatchObject({
    actualShotsFired: 2,
    shots: [
      { shotNumber: 1, velocityFps: 2700 },
      { shotNumber: 2, velocityFps: 2710, impactXmm: null },
      { shotNumber: 2, velocityFps: null, impactXmm: 3, impactYmm: -4 },
      // The second file numbers its rounds like the first.
      { shotNumber: 1, velocityFps: 2650, velocitySourceReference: 'file-2' },
    ],
  });
  // Every event is held now, so the same object comes back. The shots that were made carry the
  // source ids of their events, so capturing them gives four events again and no more.
  expect(hydrateDevelopmentRunFromEvidenceProjection(hydrated, projection)).toBe(hydrated);
  expect(capture(hydrated).events).toHaveLength(4);
  expect(() =>
    hydrateDevelopmentRunFromEvidenceProjection({ ...run, revisionId: 'another' }, projection),
  ).toThrow('Evidence projection cannot hydrate a different frozen run.');
});

test('joins the velocity and the impact of one physical shot', () => {
  // Shot 2 is told first and must come out second. Its two observations share the key point-1:2
  // and fill one row.
  const projection = capture(
    withShots(importedVelocity(2, 2710), importedImpact(2, 3, -4), importedVelocity(1, 2700)),
  );
  expect(projectDevelopmentEvidenceShots(projection)).toMatchObject([
    { key: 'point-1:1', velocityFps: 2700, impactXmm: null },
    { key: 'point-1:2', velocityFps: 2710, impactXmm: 3, impactYmm: -4 },
  ]);
  // Two files with a round 1 each can be captured, since their event ids differ, but they can't be
  // joined into one physical shot.
  const twice = capture(withShots(importedVelocity(1, 2700), importedVelocity(1, 2650, 'file-2')));
  expect(() => projectDevelopmentEvidenceShots(twice)).toThrow(
    'Physical shot point-1:1 has conflicting velocity observations.',
  );
});

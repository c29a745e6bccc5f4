/*
 * Replays told commands into a cabinet and looks at what becomes of the measurements in them. One
 * part sends what a phone measured there and back, and checks that nothing would be told a second
 * time. The other adds measurements made elsewhere to a planned run, to check where each value
 * lands, which version counts, and that a bad one ends as a single warning. The fixtures at the
 * top are shared by the tests, which build a new cabinet each time.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../../shared/in-turns';
import type { Stored } from '../../../shared/stored-values';
import type { SyncCommand } from '../../commands/envelope';
import { tellRecord } from '../../commands/graph';
import type { ReplayedCabinet } from '../../commands/replayed-cabinet';
import { serverId } from '../../commands/testing/history';
import { shotRun, worldWith } from '../../commands/testing/shot-runs';
import type { DevelopmentPointResult, DevelopmentRun } from '../../model/records/run-types';
import { importedImpact, importedVelocity, typedShot } from '../../model/testing/shot-fixture';
import { cycles } from '../../model/testing/shot-step';
import { measuredElsewhere, quantity, restoredFrom, sent, T, toldWithPlan } from './testing/restored';

const planned = shotRun();
/**
 * Holds a velocity and an impact at once. They travel as two measurements and have to meet on one
 * shot again.
 */
const whole = { ...typedShot(1, 2700.5), impactXmm: -3, impactYmm: 12.25, impactSource: 'manual' as const };
/**
 * The file and the place in it are set by hand, so the round trip also proves that originOf gives
 * both back.
 */
const round = {
  ...importedVelocity(2, 2710),
  firedAt: T,
  sourceReference: 'file-1',
  sourceObservationId: 'round-2',
};
const hole = { ...importedImpact(3, 1, 2), sourceReference: 'photo-1', sourceObservationId: 'hole-3' };
/**
 * The centroid is 0 to the side and has no height: the zero must come back as 0, and the missing
 * height as null.
 */
const shot = shotRun([
  { shots: [whole, round, hole], actualShotsFired: 3, groupSizeMm: 14.2, centroidXmm: 0 },
  cycles(1, 1),
]);

const measured = (cabinet: ReplayedCabinet, run = shot): DevelopmentRun => cabinet.runs.get(run.id)!;

/** What would be measured anew, did the new phone synchronise its run. */
const toldAgain = (cabinet: ReplayedCabinet): SyncCommand[] => {
  // The restored evidence is handed over with the run, so that what is already known as evidence
  // need not be told again.
  const world = worldWith({ evidence: [...cabinet.evidence.values()] });
  const told = atOnce(tellRecord('runs', measured(cabinet), world));
  // The command for the run itself is set aside; what remains would be measurements told twice.
  return told.filter(({ type }) => type !== 'create_test_run');
};

test('what a phone measured comes back shot by shot, and isn’t told as something new', () => {
  const cabinet = restoredFrom(toldWithPlan({ runs: [shot] }));
  const [group, checked] = measured(cabinet).results;
  // Restoring a group adds a capture with its own id and notes, so captures are compared apart
  // from the rest.
  const { captures, ...result } = shot.results[0]!;
  expect(group).toMatchObject(result);
  expect(group!.captures).toMatchObject([{ groupSizeMm: 14.2, centroidXmm: 0, centroidYmm: null }]);
  expect(checked!.functionObservations).toEqual(shot.results[1]!.functionObservations);
  // Evidence is kept for each measurement, not for each shot: the first shot alone brings two, its
  // velocity and its impact.
  expect(cabinet.evidence.size).toBe(7);
  expect(cabinet.warnings).toEqual([]);
  expect(toldAgain(cabinet)).toEqual([]);
});

/** Earlier releases didn't say on which shot and which result something was measured. */
const unnamed = (command: SyncCommand): SyncCommand => {
  // Commands that carry no observation, such as those of the plan, pass through unchanged.
  const { observation } = command.payload as { observation?: { raw: Stored } };
  if (!observation) return command;
  // Named only to keep them out of the rest. Without a shotId, originOf falls back to the id of
  // the raw observation, and without a pointResultId the result keeps the id it has.
  const { shotId, pointResultId, id, ...raw } = observation.raw;
  return { ...command, payload: { ...command.payload, observation: { ...observation, raw } } };
};

test('one shot stays one shot, also when an earlier release told of it', () => {
  const cabinet = restoredFrom(toldWithPlan({ runs: [shot] }).map(unnamed));
  const numbers = ({ velocityFps, impactXmm, impactYmm }: DevelopmentPointResult['shots'][number]) => [
    velocityFps,
    impactXmm,
    impactYmm,
  ];
  // Only the numbers are compared: the place in the imported file can't come back where no shotId
  // was told.
  expect(measured(cabinet).results[0]!.shots.map(numbers)).toEqual([whole, round, hole].map(numbers));
  expect(toldAgain(cabinet)).toEqual([]);
});

const plan = toldWithPlan({ runs: [planned] });
const pointId = planned.results[0]!.testPointId;
const velocity = (fps: string, unit = 'fps') => ({ kind: 'velocity', velocity: quantity(fps, unit) });
const impact = { kind: 'impact', xRight: quantity('1.5', 'mm'), yHigh: quantity('-2', 'mm') };
/**
 * Restores the planned run with the given commands after it, and returns the result at its first
 * point.
 */
const resultAfter = (...commands: ReturnType<typeof measuredElsewhere>) =>
  measured(restoredFrom([...plan, ...commands]), planned).results[0]!;

test.each<[string, Stored, Partial<DevelopmentPointResult>]>([
  [
    'a velocity',
    velocity('2700.5'),
    {
      actualShotsFired: 1,
      shots: [expect.objectContaining({ shotNumber: 1, velocityFps: 2700.5, firedAt: T })],
    },
  ],
  [
    'an impact',
    impact,
    { shots: [expect.objectContaining({ impactXmm: 1.5, impactYmm: -2, impactSource: 'manual' })] },
  ],
  [
    'a group',
    {
      kind: 'group_summary',
      diameter: null,
      poiXRight: quantity('3', 'MM'),
      poiYHigh: quantity('4', 'mm'),
      shotCount: 5,
    },
    { groupSizeMm: null, centroidXmm: 3, centroidYmm: 4, actualShotsFired: 5, shots: [] },
  ],
  [
    'what a chronograph’s display said',
    {
      kind: 'velocity_summary',
      mean: quantity('2700', 'fps'),
      sampleSd: quantity('8.1', 'fps'),
      extremeSpread: null,
      count: 12,
    },
    {
      summaryAverageVelocityFps: 2700,
      summarySdFps: 8.1,
      summaryEsFps: null,
      actualShotsFired: 12,
      captures: [],
    },
  ],
  [
    'a function check',
    { kind: 'function', passed: false, failureCode: 'Stovepipe' },
    {
      functionObservations: [
        expect.objectContaining({ passed: false, failureCode: 'Stovepipe', feed: 'not_observed' }),
      ],
    },
  ],
])('%s from another app stands in the run', (_, value, result) => {
  // Fields that a row doesn't name are not compared. The group's 'MM' also shows that the case of
  // a unit doesn't matter.
  expect(resultAfter(...measuredElsewhere(planned, 'it', value))).toMatchObject(result);
});

test('what was measured on a shot that is known stands on that shot', () => {
  // The shot takes its number from this sequence, so it is 4 although no other shot is known.
  const event = {
    id: serverId('event'),
    runId: planned.id,
    testPointId: pointId,
    sequence: 4,
    event: 'fired',
  };
  const mapping = { shotEventId: event.id };
  // The first two name the same event and share a shot. The third names none and must not land on
  // shot 4, though it is at the same point.
  const { shots } = resultAfter(
    sent('record_shot_event', { event }),
    ...measuredElsewhere(planned, 'speed', velocity('2700'), { mapping }),
    ...measuredElsewhere(planned, 'hole', impact, { mapping }),
    ...measuredElsewhere(planned, 'next', velocity('2710')),
  );
  // Shot 4 holds both values; the unnamed velocity has a shot of its own without an impact.
  expect(shots.map((each) => [each.shotNumber, each.velocityFps, each.impactYmm])).toEqual([
    [4, 2700, -2],
    [2, 2710, null],
  ]);
});

test('the latest version of a measurement counts, at the point that it was moved to', () => {
  const observation = { id: serverId('it observation') };
  // Both interpretations point to one raw observation, so they compete for one place among the
  // readings, and the higher version wins.
  const later = { rawObservationId: observation.id, version: 2 };
  const other = planned.results[1]!.testPointId;
  const cabinet = restoredFrom([
    ...plan,
    ...measuredElsewhere(planned, 'it', velocity('27000')),
    ...measuredElsewhere(planned, 'again', velocity('2700'), {
      interpretation: later,
      mapping: { testPointId: other },
    }),
  ]);
  // Evidence bears the id of the mapping that won; the outdated one leaves no evidence behind.
  expect([...cabinet.evidence.keys()]).toEqual([serverId('again mapping')]);
  const shots = measured(cabinet, planned).results.map((result) =>
    result.shots.map((each) => each.velocityFps),
  );
  // The run has three points. The corrected 2700 stands at the second, and 27000 is found nowhere.
  expect(shots).toEqual([[], [2700], []]);
});

// Evidence is kept whatever the status, but only an accepted measurement reaches the run.
// 'pending' isn't among the known reviews and so ends as 'record_only'.
test.each([
  ['accepted', 'confirmed', 1],
  ['quarantined', 'quarantined', 0],
  ['invalid', 'quarantined', 0],
  ['pending', 'record_only', 0],
])('a measurement that is %s is kept as %s', (status, reviewStatus, shots) => {
  // A worksheet becomes a controlled form, and the fingerprint that was sent is used instead of a
  // computed one.
  const layers = { source: { kind: 'worksheet', fingerprint: 'f' }, mapping: { status } };
  const cabinet = restoredFrom([...plan, ...measuredElsewhere(planned, 'it', velocity('2700'), layers)]);
  expect([...cabinet.evidence.values()]).toMatchObject([
    { kind: 'controlled_form', reviewStatus, sourceFingerprint: 'f', runId: planned.id },
  ]);
  expect(measured(cabinet, planned).results[0]!.shots).toHaveLength(shots);
});

/**
 * The key has the form that sentIn looks up: kind, bar, id.
 */
const projectionOf = (entityType: string, entityId: string) =>
  new Map([[`${entityType}|${entityId}`, { entityType, entityId } as never]]);

test('a run that a phone sent stays as it is; what was measured elsewhere is kept beside it', () => {
  const commands = [
    ...toldWithPlan({ runs: [shot] }),
    ...measuredElsewhere(shot, 'elsewhere', velocity('2650')),
  ];
  // The run is put in place before the measurements are restored, as it would be after a phone had
  // sent it whole.
  const cabinet = restoredFrom(commands, projectionOf('test_run', shot.id), ({ runs }) =>
    runs.set(shot.id, shot as never),
  );
  // The same object, not just an equal one: neither the phone's measurements nor the 2650 were
  // written on it.
  expect(measured(cabinet)).toBe(shot);
  // The phone's own measurements are skipped, as its run holds them already; the one from
  // elsewhere remains as evidence.
  expect([...cabinet.evidence.keys()]).toEqual([serverId('elsewhere mapping')]);
});

test.each<[string, Stored, Record<string, Stored>, string]>([
  [
    'in another unit',
    velocity('823', 'm/s'),
    {},
    'Canonical velocity uses m/s; Android restore will not silently convert it to fps.',
  ],
  ['without a result', { kind: 'function' }, {}, 'Canonical function observation has no boolean result.'],
  [
    'of another run’s point',
    velocity('2700'),
    { mapping: { testPointId: serverId('other') } },
    'Canonical evidence mapping referenced a point outside its run.',
  ],
  [
    'that nothing was read from',
    velocity('2700'),
    { mapping: { interpretationId: serverId('other') } },
    'Canonical mapping referenced an unknown interpretation version.',
  ],
  [
    'of no run',
    velocity('2700'),
    { mapping: { runId: null } },
    `Canonical evidence mapping ${serverId('bad mapping')} is retained on the server but has no Android run/test-point destination.`,
  ],
  [
    'of an unknown kind',
    { kind: 'temperature' },
    {},
    'Canonical interpreted value temperature remains in evidence but has no scalar Android run projection.',
  ],
])('a measurement %s costs none of the others', (_, value, layers, warning) => {
  // The bad measurement comes first, so the good one is reached only if the failure doesn't end
  // the pass.
  const cabinet = restoredFrom([
    ...plan,
    ...measuredElsewhere(planned, 'bad', value, layers),
    ...measuredElsewhere(planned, 'good', velocity('2710')),
  ]);
  // Exactly one warning. Its wording is only contained, since a thrown reason gets a sentence put
  // before it by orLeaveOut, while others are pushed as they are.
  expect(cabinet.warnings).toEqual([expect.stringContaining(warning)]);
  // An array of one also checks the length: the bad measurement must not leave an empty shot.
  expect(measured(cabinet, planned).results[0]!.shots).toMatchObject([{ velocityFps: 2710 }]);
});

/*
 * Compares two versions of one record and checks the lines that the owner reads before choosing.
 * Each test hands told a pair of payloads; it works out their differences, puts them into words
 * and joins each as "label: phone | server", so that wording and order are checked together. The
 * tests go from plain members through the revisions of a plan to the measurements of a test point,
 * all built on one shared workspace, plan and run.
 */
import { expect, test } from 'vitest';
import { createDefaultSettings } from '../../../document/settings';
import { localTimeText } from '../../../shared/times';
import type {
  DevelopmentRevision,
  DevelopmentStep,
  DevelopmentTestPoint,
} from '../../model/records/plan-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../../model/records/run-types';
import { updateDevelopmentPointResult } from '../../model/runs/runs';
import { charge, createReadyPlan, createRun, createWorkspace } from '../../model/testing/plan-fixture';
import { typedShot } from '../../model/testing/shot-fixture';
import { describeLoadDevelopmentConflictDifferences } from './conflict-differences';
import { differencesInWords } from './conflict-words';

const workspace = createWorkspace();
const ready = createReadyPlan();
const run = createRun(ready);
const [{ testPointId }] = run.results as [DevelopmentPointResult];

function told(
  entityType: string,
  localPayload: object,
  remotePayload: object,
  revisions: DevelopmentRevision[] = [],
  units = createDefaultSettings(),
): string[] {
  const payloads = { localPayload: { ...localPayload }, remotePayload: { ...remotePayload } };
  const differences = describeLoadDevelopmentConflictDifferences(localPayload, remotePayload);
  // Nothing was taken back in these runs, so each counts as it stands.
  const known = { revisions, asCounted: (each: DevelopmentRun) => each };
  return differencesInWords({ entityType, ...payloads, differences }, known, units).map(
    ({ label, phone, server }) => `${label}: ${phone} | ${server}`,
  );
}

test('tells the owner what differs, with units, and the weightiest first', () => {
  const here = {
    ...run,
    wind: '3 o’clock',
    distanceM: 100,
    status: 'stopped',
    loadedAt: '2026-08-21T00:00:00.000Z',
  };
  // The order comes from the table of lines, not from the object above, where the wind stands
  // first. A time of exactly midnight UTC is cut to its day, so this holds in any time zone.
  expect(told('test_run', here, run)).toEqual([
    'Status: stopped | planned',
    'Date loaded: 2026-08-21 | Nothing entered',
    'Distance: 100 m | Nothing entered',
    'Wind / conditions: 3 o’clock | Nothing entered',
  ]);
  const plan = { title: 'Winter', activeRevisionId: 'a', hiddenAt: null };
  // The revisions are ids that nobody here knows, so fixed words stand in for them. hiddenAt is
  // the same in both and gives no line.
  expect(told('development_plan', plan, { title: 'Summer', activeRevisionId: 'b', hiddenAt: null })).toEqual([
    'Title: Winter | Summer',
    'Recipe and steps: Its own | Another one',
  ]);
  const rifle = { ...workspace.rifle, calibre: null };
  // barrelTwist has no line of its own: its label is made from the member's name, and it comes
  // after those that have one.
  expect(told('rifle_projectile_profile', { ...workspace, rifle, barrelTwist: 8 }, workspace)).toEqual([
    `Chambering: Nothing entered | ${workspace.rifle.calibre}`,
    'Barrel twist: 8 | Not present',
  ]);
});

test('tells two revisions of a plan apart by what was written when they were saved', () => {
  const createdAt = '2026-12-24T04:14:13.000Z';
  const revision = { ...ready.revision, id: 'a', changeReason: 'Fewer at the bottom', createdAt };
  const [here, there] = ['a', 'b'].map((id) => ({ activeRevisionId: id, updatedAt: id }));
  const fewer = `Fewer at the bottom · saved ${localTimeText(createdAt)}`;
  // updatedAt differs too but is never told. Only revision a is known, so the other side keeps its
  // fixed words and no contents are compared.
  expect(told('development_plan', here!, there!, [revision])).toEqual([
    `Recipe and steps: ${fewer} | Another one`,
  ]);
  const finer = { ...revision, id: 'b', changeReason: 'Finer steps' };
  const tellThem = (other: DevelopmentRevision) => told('development_plan', here!, there!, [revision, other]);
  // Another id and reason alone make no difference to choose by, so even the line with the reasons
  // goes.
  expect(tellThem(finer)).toEqual([]);
  const envelope = { ...revision.safetyEnvelope, notes: 'From the maker' };
  expect(tellThem({ ...finer, safetyEnvelope: envelope })).toEqual([
    `Recipe and steps: ${fewer} | Finer steps · saved ${localTimeText(createdAt)}`,
  ]);
  const [step] = revision.steps as [DevelopmentStep];
  const [lowest, ...others] = step.testPoints as [DevelopmentTestPoint];
  const steps = [{ ...step, testPoints: [{ ...lowest, quantity: charge('41.2') }, ...others] }];
  // The first line names the two revisions, as above; the rest say what differs in them.
  expect(tellThem({ ...finer, steps }).slice(1)).toEqual(['1. Charge ladder, point 1: 41 gr | 41.2 gr']);
});

test('tells of each test point what was measured, and how much was added to either version', () => {
  const shots = [typedShot(1, 2700), typedShot(2, 2710)];
  const here = updateDevelopmentPointResult(
    run,
    testPointId,
    { shots, actualShotsFired: 2, groupSizeMm: 14.5 },
    run.updatedAt,
  );
  const there = updateDevelopmentPointResult(
    run,
    testPointId,
    { shots: [typedShot(1, 2650)], groupSizeMm: 13 },
    run.updatedAt,
  );
  // No line tells of the shots fired, though only one side entered 2: measurements are compared
  // after each version was given the other's shots.
  expect(told('test_run', here, there)).toEqual([
    'Group size at 41 gr: 14.5 mm | 13 mm',
    'At 41 gr, kept either way: 2 shots more here | 1 shot more there',
  ]);
  const inYards = { ...createDefaultSettings(), distanceUnit: 'yd' as const };
  // 14.5 / 25.4 is 0.57 and 13 / 25.4 is 0.51: with yards chosen, sizes on the target read in
  // inches.
  expect(told('test_run', here, there, [], inYards)[0]).toBe(
    'Group size at 41 gr: 0.57\u00a0in | 0.51\u00a0in',
  );
  // Measurements come before what was added, so finding the shots first shows that a group size
  // which only one version has gives no line.
  expect(told('test_run', here, run)[0]).toContain('2 shots more here | no shots more there');
});

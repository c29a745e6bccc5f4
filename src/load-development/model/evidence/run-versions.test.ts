/*
 * Checks how two versions of a run, saved apart on two phones, are joined by
 * `withAllObservations`, and when `haveMeasuredApart` finds that they contradict each other. The
 * tests branch from a common run and join the branches, often in both directions, since either
 * version may be the chosen one. The captures that a version holds tell whether it knew of the
 * other's measurement.
 */
import { expect, test } from 'vitest';
import type { DevelopmentRun, SummaryCapture } from '../records/run-types';
import { NOTHING_MEASURED, updateDevelopmentPointResult } from '../runs/runs';
import { createReadyPlan, createRun } from '../testing/plan-fixture';
import { haveMeasuredApart, withAllObservations } from './run-versions';

const planned = createRun(createReadyPlan());

/** The run after a group was measured at one of its points, as the run editor saves it. */
function measured(run: DevelopmentRun, point: number, groupSizeMm: number, minute: number): DevelopmentRun {
  const results = run.results.map((result, i) => {
    if (i !== point) return result;
    const { groupSizeMoa, meanRadiusMm, centroidXmm, centroidYmm, notes } = result;
    const { summaryAverageVelocityFps, summaryEsFps, summarySdFps } = result;
    const group = { groupSizeMm, groupSizeMoa, meanRadiusMm, centroidXmm, centroidYmm };
    const summary = { summaryAverageVelocityFps, summaryEsFps, summarySdFps };
    // The minute makes the id, so measurements that are to count as different ones need different
    // minutes, of a single digit to give a valid time.
    const capture: SummaryCapture = {
      id: `capture-${minute}`,
      source: 'manual',
      sourceReference: null,
      capturedAt: `2026-05-01T10:0${minute}:00.000Z`,
      notes,
      ...group,
      ...summary,
    };
    return { ...result, groupSizeMm, captures: [...result.captures, capture] };
  });
  return { ...run, results, updatedAt: `2026-05-01T10:0${minute}:00.000Z` };
}

const groups = ({ results }: DevelopmentRun) => results.map(({ groupSizeMm }) => groupSizeMm);

test('two phones that measured different points have nothing to choose between', () => {
  const both = measured(planned, 0, 20, 1);
  const [here, there] = [measured(both, 0, 11, 2), measured(both, 1, 22, 3)];
  const joined = withAllObservations(here, there);
  // At the first point the other phone still has 20 and lacks the capture of 11, so 11 stands. The
  // second was measured only there, and its 22 is taken over.
  expect(groups(joined)).toEqual([11, 22, null]);
  expect(withAllObservations(there, here)).toEqual(joined);
});

test.each([
  ['of the charge in some rounds', { heldGrains: 42.3 }],
  ['of several groups at a test point', { groupsShot: 2 }],
])('what one phone was told %s is on both', (_, said) => {
  // No capture goes with these values, so the join has to take them from whichever version has
  // them.
  const told = { ...planned, results: planned.results.map((result) => ({ ...result, ...said })) };
  for (const both of [withAllObservations(planned, told), withAllObservations(told, planned)]) {
    expect(both.results[0]).toMatchObject(said);
  }
});

test('a correction reaches the phone that has imported velocities since the group was typed', () => {
  const typed = measured(planned, 0, 12, 1);
  const imported: SummaryCapture = {
    ...NOTHING_MEASURED,
    id: 'import',
    source: 'chronograph_file',
    sourceReference: 'intake',
    capturedAt: '2026-05-01T10:02:00.000Z',
    notes: '',
  };
  const both = updateDevelopmentPointResult(typed, typed.results[0]!.testPointId, {
    captures: [...typed.results[0]!.captures, imported],
  });
  const [here, there] = [measured(both, 1, 20, 3), measured(both, 0, 8, 4)];
  // The typed capture still backs the 12, though an empty import came after it. This phone merely
  // lacks the capture of minute 4, so 8 replaces 12.
  expect(groups(withAllObservations(here, there))).toEqual([8, 20, null]);
});

test('what two phones found out of one point is put together, where they don’t contradict each other', () => {
  const { testPointId } = planned.results[0]!;
  const found = (id: string, members: Partial<SummaryCapture>) => {
    const capturedAt = '2026-05-01T10:00:00.000Z';
    const source = 'target_photo' as const;
    const capture = {
      ...NOTHING_MEASURED,
      id,
      source,
      sourceReference: null,
      capturedAt,
      notes: '',
      ...members,
    };
    return updateDevelopmentPointResult(planned, testPointId, { ...members, captures: [capture] });
  };
  const photo = found('photo', { groupSizeMm: 12 });
  const typed = updateDevelopmentPointResult(
    found('typed', { summaryAverageVelocityFps: 2700 }),
    testPointId,
    {
      actualShotsFired: 5,
    },
  );
  const whole = { groupSizeMm: 12, summaryAverageVelocityFps: 2700, actualShotsFired: 5 };
  // Each phone has a capture that the other lacks, so neither is behind and only gaps are filled:
  // the photo gets 2700, the typed version 12. The count of 5 comes from the phone that has one.
  for (const joined of [withAllObservations(photo, typed), withAllObservations(typed, photo)]) {
    expect(joined.results[0]).toMatchObject(whole);
  }
  expect(haveMeasuredApart(photo, typed)).toBe(false);
  // Filling the gaps made the versions above alike; 12 and 13 leave no gap to fill and stay
  // different.
  expect(haveMeasuredApart(photo, found('other', { groupSizeMm: 13 }))).toBe(true);
});

test('of two measurements of one point the chosen one stands, and the other is kept beside it', () => {
  const [here, there] = [measured(planned, 0, 11, 1), measured(planned, 0, 12, 2)];
  const [ours, theirs] = [withAllObservations(here, there), withAllObservations(there, here)];
  // The size is measured on both sides, so it isn't open to be filled and stays that of the
  // version passed first.
  expect([groups(ours)[0], groups(theirs)[0]]).toEqual([11, 12]);
  expect(ours.results[0]?.captures).toHaveLength(2);
});

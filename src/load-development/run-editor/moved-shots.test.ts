/*
 * Moves the three shots of a run's first test point elsewhere and checks where their group size,
 * notes and count of groups end up. `withMovedShots` returns a new run, and `groupLostWith` and
 * `groupLeftBy` call it themselves to compare or filter its results, so they can be asked before a
 * move is made. The cases share one run, `fired`, and build variants by spreading it, so none sees
 * another's moves. Sizes and notes are read as one entry for each test point, in plan order.
 */
import { expect, test } from 'vitest';
import type { DevelopmentRun } from '../model/records/run-types';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { typedShot } from '../model/testing/shot-fixture';
import { groupLeftBy, groupLostWith, withMovedShots } from './moved-shots';

const run: DevelopmentRun = createRun(createReadyPlan([ladder(['41', '41.4', '41.8'])]));
const [first, ...others] = run.results;
const shots = [2700, 2704, 2710].map((velocityFps, i) => typedShot(i + 1, velocityFps));
const measured = { groupSizeMm: 25, meanRadiusMm: 8, notes: 'Hard bolt' };
/** Fast by chance as one of them. */
const elsewhere = others.map((result, i) => (i === 1 ? { ...result, shots: [typedShot(1, 2704)] } : result));
/**
 * The count equals the number of shots: a group or note leaves only once `actualShotsFired` is
 * down to 0 and no shot is staying.
 */
const fired: DevelopmentRun = {
  ...run,
  results: [{ ...first!, shots, actualShotsFired: 3, ...measured }, ...elsewhere],
};
const written = ({ results }: typeof run) => results.map(({ notes }) => notes);
const sizes = ({ results }: typeof run) => results.map(({ groupSizeMm }) => groupSizeMm);

// In the first row the last shot goes to point-2. Point-3 also holds a 2704, but point-2 has one
// too, so that shot doesn't count as being elsewhere and the 25 mm follow. In the third row the
// last goes to point-3 while 2700 stands only at point-2: the group is no longer whole, and no
// test point gets it.
test.each([
  ['all to one point', ['point-2', 'point-2', 'point-2'], [null, 25, null], ''],
  ['all but one', ['point-2', 'point-2'], [25, null, null], ''],
  ['to different points', ['point-2', 'point-2', 'point-3'], [null, null, null], 'a group of 25 mm'],
  ['a mistake among them', [null, 'point-2', 'point-2'], [null, 25, null], ''],
  ['nowhere', [null, null, null], [null, null, null], 'a group of 25 mm'],
])('shots that are moved one by one take their group along: %s', (_, places, expected, lost) => {
  let current = fired;
  const gone = new Set<string>();
  places.forEach((place, i) => {
    const shot = shots[i]!;
    expect(groupLostWith(current, [shot], place, gone)).toBe(i === 2 ? lost : '');
    current = withMovedShots(current, [shot], place, new Set(gone));
    // Added only after its move: `mistaken` defaults to the shots taken back, so a shot already in
    // the set would pass for one never fired and not be taken off the count.
    gone.add(shot.id);
  });
  expect(sizes(current)).toEqual(expected);
});

test('a shot stands where it was put last, also where the clock was ahead when it was put there before', () => {
  const ahead = '2999-01-01T00:00:00.000Z';
  const placed = { ...shots[0]!, placedAt: ahead };
  const results = fired.results.map((result, i) => (i === 0 ? { ...result, shots: [placed] } : result));
  const moved = withMovedShots({ ...fired, results, updatedAt: ahead }, [placed], 'point-2', new Set());
  // Times in this ISO form sort as text. The copy's time is taken after the former `placedAt`, not
  // just from the clock, or it would lie before 2999.
  expect(moved.results[1]!.shots[0]!.placedAt! > ahead).toBe(true);
  expect(moved.updatedAt > ahead).toBe(true);
});

test('what was written of rounds goes with the last of them, and stays with any', () => {
  const results = fired.results.map((result, i) => (i === 1 ? { ...result, notes: 'Windy' } : result));
  const move = (to: string | null, some = shots) =>
    withMovedShots({ ...fired, results }, some, to, new Set());
  // What the target point had written comes first, then what arrives. With one shot staying, or
  // with null as the target, the notes keep their place.
  expect(written(move('point-2'))).toEqual(['', 'Windy\nHard bolt', '']);
  expect(written(move('point-2', shots.slice(1)))).toEqual(['Hard bolt', 'Windy', '']);
  expect(written(move(null))).toEqual(['Hard bolt', 'Windy', '']);
});

test('the mean of several groups stays one where it moves to', () => {
  const results = fired.results.map((result, i) => (i === 0 ? { ...result, groupsShot: 2 } : result));
  const moved = withMovedShots({ ...fired, results }, shots, 'point-2', new Set());
  // `groupsShot` travels with the sizes. Null marks the point it was cleared from; the third never
  // had one, hence undefined.
  expect(moved.results.map(({ groupsShot }) => groupsShot)).toEqual([null, 2, undefined]);
});

test('a group that finds another one where its shots go is asked about, also where both measure the same', () => {
  const results = fired.results.map((result, i) => (i === 1 ? { ...result, groupSizeMm: 25 } : result));
  // Two sizes of 25 mm before the move and one after: each kept size is struck off once, so the
  // second counts as lost. Comparing distinct values would find nothing missing.
  expect(groupLostWith({ ...fired, results }, shots, 'point-2', new Set())).toBe('a group of 25 mm');
});

test('a group stays where rounds without a velocity were fired', () => {
  // Five fired and three with a velocity: two rounds remain when the three leave, so the box isn't
  // empty.
  const results = fired.results.map((result, i) => (i === 0 ? { ...result, actualShotsFired: 5 } : result));
  expect(sizes(withMovedShots({ ...fired, results }, shots, 'point-2', new Set()))).toEqual([25, null, null]);
});

test('a group that was measured on its target stays there when a chronograph’s rounds move', () => {
  const reference = { velocitySource: 'chronograph_file', velocitySourceReference: 'session' } as const;
  const rounds = shots.map((shot, i) => ({ ...shot, ...reference, velocitySourceObservationId: `${i}` }));
  const results = fired.results.map((result, i) => (i === 0 ? { ...result, shots: rounds } : result));
  expect(sizes(withMovedShots({ ...fired, results }, rounds, 'point-2', new Set()))).toEqual([
    25,
    null,
    null,
  ]);
  expect(groupLostWith({ ...fired, results }, rounds, 'point-2', new Set())).toBe('');
});

test('of a box that held another charge, the group goes with a chronograph’s rounds, or its owner hears that it stays', () => {
  const reference = { velocitySource: 'chronograph_file', velocitySourceReference: 'session' } as const;
  const rounds = shots.map((shot, i) => ({ ...shot, ...reference, velocitySourceObservationId: `${i}` }));
  const [box, ...rest] = fired.results;
  // Planned with 41 gr but holding 41.4, so even a file's rounds take the typed group along once
  // all of them leave.
  const swapped = { ...fired, results: [{ ...box!, shots: rounds, heldGrains: 41.4 }, ...rest] };
  const moved = withMovedShots(swapped, rounds, 'point-2', new Set());
  expect([sizes(moved), moved.results[0]!.heldGrains]).toEqual([[null, 25, null], 41.4]);
  const leftBy = (...some: typeof rounds) => groupLeftBy(swapped, some, 'point-2', new Set());
  // With all three gone nothing is left to tell of. With only the first gone, two rounds stay and
  // so do the 25 mm.
  expect([leftBy(...rounds), leftBy(rounds[0]!)]).toEqual(['', 'a group of 25 mm']);
});

/*
 * Checks that the drawn firing order is complete, repeatable and fair, first on the bare places
 * and then on the rounds of a step. The draw follows from its arguments alone, so even the counted
 * frequencies come out the same each time the tests run.
 */
import { expect, test } from 'vitest';
import { ladder } from '../testing/plan-fixture';
import { drawnPasses, drawnRounds } from './drawn-order';

test('each pass has every point once, mixed anew, and whoever asks later gets the same', () => {
  const ids = ['a', 'b', 'c', 'd', 'e', 'f', 'g'];
  const passes = drawnPasses(ids, 5, 1);
  for (const places of passes) expect(places.toSorted()).toEqual([0, 1, 2, 3, 4, 5, 6]);
  expect(new Set(passes.map(String)).size).toBe(5);
  // Asking for fewer passes gives the beginning of the longer draw.
  expect(drawnPasses(ids, 3, 1)).toEqual(passes.slice(0, 3));
});

test('no point has a place of its own: over many plans, each comes first as often as the others', () => {
  const first = [0, 0, 0, 0];
  for (let plan = 0; plan < 4000; plan += 1) {
    // The changed last id makes each plan a new draw. Of 4000 plans, each of the four places
    // should come first about 1000 times.
    first[drawnPasses(['a', 'b', 'c', `d${plan}`], 1, 1)[0]![0]!]! += 1;
  }
  for (const count of first) expect(Math.abs(count - 1000)).toBeLessThan(120);
});

test('a repeat is drawn anew: otherwise the cold barrel would always meet the same point', () => {
  const ids = ['a', 'b', 'c', 'd', 'e'];
  const first = Array.from({ length: 40 }, (_, i) => drawnPasses(ids, 1, i + 1)[0]![0]);
  // Over 40 runs of the same points, each of the five has come first at least once.
  expect(new Set(first).size).toBe(5);
  expect(drawnPasses(ids, 4, 2)).toEqual(drawnPasses(ids, 4, 2));
});

test('a point of which fewer rounds are planned sits out the last passes', () => {
  const step = ladder(['41', '41.5', '42'], { firingOrder: 'randomized' });
  const testPoints = step.testPoints.map((point, i) => ({ ...point, shotsPlanned: i === 0 ? 1 : 3 }));
  const rounds = drawnRounds({ ...step, testPoints });
  // The point with 1 planned round is in pass 0 only, as 1 > 0 holds and 1 > 1 doesn't. That makes
  // 3 + 2 + 2 rounds.
  expect(testPoints.map((point) => rounds.filter((each) => each === point).length)).toEqual([1, 3, 3]);
  expect(rounds.slice(0, 3)).toContain(testPoints[0]);
  expect(drawnRounds({ ...step, firingOrder: 'round_robin' })).toEqual([]);
});

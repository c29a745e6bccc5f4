/*
 * Checks by distance and time how a finger's movement is taken: as a fine or a quick drag, as a
 * scroll, or as a bounce of the same touch.
 */
import { expect, test } from 'vitest';
import { type Finger, isBounce, isSwipe, shareOfMovement } from './finger';

const touched: Finger = { x: 100, y: 300, atMs: 1000 };
/**
 * Places the second sample relative to the first; a negative dy goes up.
 */
const later = (afterMs: number, dx: number, dy: number): Finger => ({
  x: touched.x + dx,
  y: touched.y + dy,
  atMs: touched.atMs + afterMs,
});

test('a mark follows a quick finger, and a slow one by a fifth', () => {
  // 12 across and 16 down make a distance of 20 in 16 ms, which is quick; a distance of 1 in the
  // same time is slow.
  expect(shareOfMovement(touched, later(16, 12, 16))).toBe(1);
  expect(shareOfMovement(touched, later(16, 1, 0))).toBe(0.2);
});

test.each([
  ['goes up at once', later(60, 5, -40), true],
  ['rests before it moves', later(300, 0, -40), false],
  ['trembles', later(60, 0, 8), false],
  ['goes to a mark farther up', later(60, 30, -40), false],
])('a finger that %s: scrolls %j', (_, now, scrolls) => {
  expect(isSwipe(touched, now)).toBe(scrolls);
});

// Both closeness and time count: a distance of 4 after 90 ms is a new touch, and so is the very
// same place after 400 ms.
test.each([
  ['bounces', later(90, 1, -2), true],
  ['marks the next hole', later(90, 4, 0), false],
  ['marks a second bullet in the same hole', later(400, 0, 0), false],
])('a finger that %s: counts as the same touch: %j', (_, next, isSame) => {
  expect(isBounce(touched, next)).toBe(isSame);
});

/*
 * Checks what the photo screen tells about its tools, with marks taken from reviews that were
 * built step by step.
 */
import { expect, test } from 'vitest';
import { marksOf } from './marks';
import type { ReviewStep } from './review/reduce';
import { CORNER_STEPS, REVIEW_STEPS, review } from './testing/photographed-sheet';
import { nextMark, nextMarkText, toolText } from './tools';

// The number is the shot's place in the list, counted from one.
test('the tool that moves a shot tells its number, not its id', () => {
  const shots = [{ id: 'shot-marker-1' }, { id: 'shot-marker-2' }];
  expect(toolText('move:shot-marker-2', shots)).toBe('MOVE SHOT 2');
  expect(toolText('fiducial:top-left', shots)).toBe('FIDUCIAL:TOP-LEFT');
});

test('the marks that a review needs have an order: the next one is at hand, and each hole is asked about', () => {
  const next = (...steps: readonly ReviewStep[]) => nextMark(marksOf(review(steps)));
  // These are the same objects as in REVIEW_STEPS, so the filter below can drop one by identity.
  const [topLeft, topRight, bottomRight, bottomLeft] = CORNER_STEPS as [
    ReviewStep,
    ReviewStep,
    ReviewStep,
    ReviewStep,
  ];
  expect(next()).toEqual({ tool: 'fiducial:top-left', isAtHand: false });
  // The order of the tools decides, not that of marking: top right comes before bottom right.
  expect(next(topLeft, bottomLeft)).toEqual({ tool: 'fiducial:top-right', isAtHand: true });
  expect(next(topLeft, bottomLeft, topRight, bottomRight)).toEqual({ tool: 'aim', isAtHand: true });
  // A shot's mark doesn't use up the shot tool, so one more hole stays next.
  expect(next(...REVIEW_STEPS)).toEqual({ tool: 'shot', isAtHand: false });
  // Whoever marked the holes first still hears of the corners.
  const holesFirst = REVIEW_STEPS.filter((step) => step !== topRight);
  expect(nextMarkText('none', marksOf(review(holesFirst)))).toMatch(/^Next: the triangle/);
});

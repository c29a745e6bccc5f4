/*
 * Checks how a step is normalized and how steps change places. One valid ladder serves as the
 * base, and each case spreads it with a single deviation, so that a refusal can only come from
 * that member. The expected messages fix both the limits and the wording of the errors.
 */
import { expect, test } from 'vitest';
import type { DevelopmentAnalysisRule, DevelopmentTestPoint } from '../records/plan-types';
import { charge, ladder } from '../testing/plan-fixture';
import { moveDevelopmentStep, normalizedStep } from './steps';

const step = ladder(['41', '41.5', '42']);

test('puts the points in order and leaves what was given as it is', () => {
  const [first, second, third] = step.testPoints;
  // The orders 2, 0, 1 disagree with the positions in the array, so the result shows that order
  // decides and not position.
  const shuffled = {
    ...step,
    testPoints: [
      { ...first!, order: 2 },
      { ...second!, order: 0 },
      { ...third!, order: 1, label: '', shotsPlanned: '7' as never },
    ],
  };
  const { testPoints } = normalizedStep(shuffled);
  expect(testPoints.map(({ id, order }) => [id, order])).toEqual([
    ['point-2', 0],
    ['point-3', 1],
    ['point-1', 2],
  ]);
  // The empty label is filled in after sorting: point-3 comes second and so becomes "Point 2",
  // whatever its ID says. A count typed as text becomes a number.
  expect(testPoints[1]).toMatchObject({ label: 'Point 2', shotsPlanned: 7 });
  // The points given must keep their own order, because normalizing works on copies.
  expect(shuffled.testPoints[0]!.order).toBe(2);
});

test('what a quantity means follows the variable of its step', () => {
  const depths = { ...ladder(['71.1'], { variable: 'coal_mm' }) };
  const points = [{ ...depths.testPoints[0]!, quantity: charge('71.1', 'mm') }];
  expect(normalizedStep({ ...depths, testPoints: points }).testPoints[0]!.quantity?.semantic).toBe('coal');
  // Text that can't be read as a number leaves the point without a quantity instead of throwing.
  const typed = { ...charge('42')!, enteredText: 'some' };
  const unread = { ...step, testPoints: [{ ...step.testPoints[0]!, quantity: typed }] };
  expect(normalizedStep(unread).testPoints[0]!.quantity).toBeNull();
});

/**
 * Changes the second point only, so that the first remains for it to collide with.
 */
const withPoint = (members: Partial<DevelopmentTestPoint>) => ({
  ...step,
  testPoints: [step.testPoints[0]!, { ...step.testPoints[1]!, ...members }],
});

const withRule = (members: Partial<Record<keyof DevelopmentAnalysisRule, unknown>>) => ({
  ...step,
  analysisRule: { ...step.analysisRule, ...members } as DevelopmentAnalysisRule,
});

// The padded ID is refused because IDs are compared after trimming. Numbers such as 13, 41, 51 and
// 1.01 lie just past their limits. A spread given as the text "30" is refused, although a shot
// count may be text.
test.each([
  [withPoint({ id: ' point-1 ' }), 'A development step cannot contain duplicate test-point IDs.'],
  [withPoint({ value: Number.POSITIVE_INFINITY }), 'Test-point values must be finite.'],
  [withPoint({ shotsPlanned: 0 }), 'Planned shot count must be a whole number from 1 to 200.'],
  [withPoint({ shotsPlanned: 2.5 }), 'Planned shot count must be a whole number from 1 to 200.'],
  [withPoint({ shotsPlanned: '' as never }), 'Planned shot count must be a whole number from 1 to 200.'],
  [withPoint({ unit: 'x'.repeat(41) }), 'Test-point unit must be 40 characters or fewer.'],
  [{ ...step, name: ' ' }, 'Step name is required.'],
  [{ ...step, variable: 'custom' as const }, 'Custom variable is required.'],
  [
    withRule({ adjacentPointCount: 13 }),
    'Adjacent analysis point count must be a whole number from 1 to 12.',
  ],
  [withRule({ maximumVerticalSpreadMm: '30' }), 'Maximum vertical spread must be a positive number.'],
  [withRule({ maximumCentroidSpreadMm: 0 }), 'Maximum centroid spread must be a positive number.'],
  [withRule({ minimumFunctionPassRate: 1.01 }), 'Minimum function pass rate must be from 0 to 1.'],
  [withRule({ minimumCompatibleRuns: 51 }), 'Minimum compatible runs must be a whole number from 1 to 50.'],
])('refuses a step: %#', (wrong, message) => {
  expect(() => normalizedStep(wrong)).toThrow(message);
});

test('what an analysis rule leaves out comes from the manual one', () => {
  // A null counts as left out, just like a member that isn't there.
  const given = { strategy: 'ocw_centroid_window', maximumCentroidSpreadMm: 9, adjacentPointCount: null };
  const { analysisRule } = normalizedStep({ ...step, analysisRule: given as never });
  expect(analysisRule).toEqual({
    ...step.analysisRule,
    strategy: 'ocw_centroid_window',
    maximumCentroidSpreadMm: 9,
  });
});

// The last three cases move nothing: a has no step before it, c has none after it, and x isn't in
// the list.
test.each([
  ['b', -1, 'bac'],
  ['b', 1, 'acb'],
  ['a', -1, 'abc'],
  ['c', 1, 'abc'],
  ['x', 1, 'abc'],
] as const)('moves %s by %i', (id, direction, order) => {
  // Character codes serve as orders, so the steps given as c, a, b sort to a, b, c before the
  // move.
  const steps = [...'cab'].map((name) => ({ ...step, id: name, order: name.charCodeAt(0) }));
  const moved = moveDevelopmentStep(steps, id, direction);
  expect(moved.map((each) => each.id).join('')).toBe(order);
  // Orders are renumbered from 0 even where no step has moved.
  expect(moved.map((each) => each.order)).toEqual([0, 1, 2]);
});

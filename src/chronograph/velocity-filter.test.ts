/*
 * Runs lists of velocities through robustVelocityFilter and compares both halves of the answer, in
 * order.
 */
import { expect, test } from 'vitest';
import { robustVelocityFilter } from './velocity-filter';

// In the stray row the median is 802 and the median distance 1, which would give a reach of about
// 5.2; 3% of 802, about 24, is wider and decides, and 900 still falls out. An implausible 250 is
// listed as rejected beside three plausible values, but beside four it is in neither list.
test.each([
  ['too few to compare', [800, 805, 810, 250], [800, 805, 810], [250]],
  ['implausible among many', [800, 805, 810, 815, 250], [800, 805, 810, 815], []],
  ['a stray', [800, 801, 900, 802, 803], [800, 801, 802, 803], [900]],
  ['all the same but one', [2700, 2700, 2700, 2700, 2900], [2700, 2700, 2700, 2700], [2900]],
  ['a slow round of an even load', [2770, 2772, 2771, 2754, 2771], [2770, 2772, 2771, 2754, 2771], []],
  ['one of three', [2671, 2668, 1372], [2671, 2668], [1372]],
  ['one of two', [2671, 1372], [2671, 1372], []],
  ['at the limits', [300, 5000, 299.9], [300, 5000], [299.9]],
  ['nothing', [], [], []],
])('sorts out %s', (_, velocities, accepted, rejected) => {
  expect(robustVelocityFilter(velocities)).toEqual({ accepted, rejected });
});

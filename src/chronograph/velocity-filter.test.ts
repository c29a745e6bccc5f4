import { expect, test } from 'vitest';
import { robustVelocityFilter } from './velocity-filter';

test.each([
  ['too few to compare', [800, 805, 810, 250], [800, 805, 810], [250]],
  ['implausible among many', [800, 805, 810, 815, 250], [800, 805, 810, 815], []],
  ['a stray', [800, 801, 900, 802, 803], [800, 801, 802, 803], [900]],
  ['all the same but one', [2700, 2700, 2700, 2700, 2900], [2700, 2700, 2700, 2700, 2900], []],
  ['at the limits', [300, 5000, 299.9], [300, 5000], [299.9]],
  ['nothing', [], [], []],
])('sorts out %s', (_, velocities, accepted, rejected) => {
  expect(robustVelocityFilter(velocities)).toEqual({ accepted, rejected });
});

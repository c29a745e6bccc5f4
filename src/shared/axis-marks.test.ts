import { expect, test } from 'vitest';
import { axisMarks } from './axis-marks';

test.each([
  [2731, 2789, [2740, 2750, 2760, 2770, 2780]],
  [7.1, 8.4, [7.2, 7.4, 7.6, 7.8, 8, 8.2, 8.4]],
  [-12.5, 12.5, [-10, -5, 0, 5, 10]],
  [0, 1000, [0, 200, 400, 600, 800, 1000]],
  [5, 5, [5]],
])('an axis from %s to %s is read by round numbers', (from, to, marks) => {
  expect(axisMarks(from, to)).toEqual(marks);
});

import { expect, test } from 'vitest';
import { namingUnit, withoutUnit } from './typed-unit';

test.each([
  ['2650 fps', 'fps', '2650'],
  ['2 650,5FPS', 'fps', '2 650,5'],
  ['-25°', 'deg', '-25'],
  ["3 o'clock", "o'clock", '3'],
  ['17 %', '%', '17'],
  ['2650', 'fps', '2650'],
  ['12 5', 'm', '12 5'],
  // A unit by itself is no number, and another one isn't this one.
  ['fps', 'fps', 'fps'],
  ['200 yd', 'm', '200 yd'],
  ['200 mm', 'm', '200 mm'],
  ['7 mm', undefined, '7 mm'],
])('of %j, a field in %s takes %j', (typed, unit, number) => {
  expect(withoutUnit(typed, unit)).toBe(number);
});

test('only another unit is told by the right one', () => {
  const told = (typed: string) => namingUnit('Distance must be a valid number.', typed, 'm');
  expect(told('200 yd')).toBe('Distance must be a number in m.');
  for (const typed of ['far', '2OO']) expect(told(typed)).toBe('Distance must be a valid number.');
});

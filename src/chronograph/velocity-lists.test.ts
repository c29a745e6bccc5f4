/*
 * Puts each typed list through the field's entered and note, then through typedVelocities, and
 * expects both ways to arrive at the same feet per second.
 */
import { expect, test } from 'vitest';
import { typedVelocities, VELOCITY_LIST } from './velocity-lists';

test.each([
  ['2434, 2454', 'fps', '2434, 2454', undefined],
  ['2,650, 2,655; 2,661', 'fps', '2650, 2655, 2661', 'Counts as 2650, 2655, 2661 fps.'],
  ['2650,2655 , 805', 'fps', '2650, 2655, 805', undefined],
  ['849,9 852 851,5', 'm/s', '2788.386, 2795.276, 2793.635', 'Counts as 849.9, 852, 851.5 m/s.'],
  ['849,9,852,851,5', 'm/s', '2788.386, 2795.276, 2793.635', 'Counts as 849.9, 852, 851.5 m/s.'],
  ['', 'm/s', '', undefined],
  ['742 m/s; 748', 'fps', '2434.383, 2454.068', 'Counts as 2434.4, 2454.1 fps.'],
  ['742, 748m/s', 'm/s', '2434.383, 2454.068', undefined],
  ['742 m/s, 74x', 'fps', '2434.383, 74x', 'Counts as 2434.4, 74x fps.'],
])('wherever “%s” is typed in %s, it is %s', (typed, unit, kept, note) => {
  // With nothing stored before, no piece can match an earlier one, so each number is converted
  // afresh.
  expect([VELOCITY_LIST.entered(typed, unit, ''), VELOCITY_LIST.note(typed, unit)]).toEqual([kept, note]);
  // typedVelocities is told no unit and takes a list without one as fps, so a list for an m/s
  // field has to name it.
  const read = typedVelocities(unit === 'm/s' && !typed.includes(unit) ? `${typed} m/s` : typed);
  // "74x" turns into NaN and an empty list into 0; both are dropped here, as typedVelocities
  // passes over them.
  expect(read).toEqual(kept.split(', ').map(Number).filter(Boolean));
});

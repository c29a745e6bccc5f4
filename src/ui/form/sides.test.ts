/*
 * Checks the sign that a sided field keeps before its number: how it is read, kept while typing,
 * and put back before a suggestion.
 */
import { expect, test } from 'vitest';
import { judgeField, mayBeBlank, numberField } from './fields';
import { sidedTextOf, toldWithSide, withSides, withTypedSize } from './sides';

const SIDES = ['HIGH', 'LOW'] as const;
const height = withSides(
  {
    ...mayBeBlank(numberField('height', 'Height', { min: 0 }), null),
    // Gets the size without its sign: -250 asks about 250 and suggests 25, which withSides turns
    // into -25.
    doubt: (cm: number | null) =>
      cm && cm > 100 ? { message: `${cm} cm?`, instead: String(cm / 10) } : undefined,
  },
  SIDES,
);

// In "-6 H" the named side replaces the minus; "left" begins neither name, so the number's own
// reader gets "6 left" and throws.
test.each<[text: string, value: number | null | string]>([
  ['+6', 6],
  ['-2,5', -2.5],
  ['0', 0],
  ['', null],
  // The side was chosen first.
  ['-', null],
  ['6', 'Choose HIGH or LOW.'],
  ['6 low', -6],
  ['L2,5', -2.5],
  ['½ low', -0.5],
  // What is typed goes before what was chosen.
  ['-6 H', 6],
  ['6 left', 'Height must be a valid number.'],
  ['-x', 'Height must be a valid number.'],
])('%j reads as %j', (text, value) => {
  if (typeof value === 'string') expect(() => height.read(text)).toThrow(value);
  else expect(height.read(text)).toBe(value);
});

test('a side stays while its number is typed anew', () => {
  expect(withTypedSize('-6', '7')).toBe('-7');
  expect(withTypedSize('-6', '')).toBe('-');
  // A zero has no sign to keep, so this 6 still needs its side chosen.
  expect(withTypedSize('0', '6')).toBe('6');
});

test('what was probably meant is on the same side', () => {
  expect(judgeField(height, '-250', {}, false)).toMatchObject({ message: '250 cm?', instead: '-25' });
  expect(toldWithSide('-25', SIDES)).toBe('25 LOW');
  expect([6, -6, 0].map(sidedTextOf)).toEqual(['+6', '-6', '0']);
});

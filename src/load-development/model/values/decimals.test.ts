/*
 * Pins down that decimals are handled exactly from typed text to ladder. It goes from reading a
 * text through quantities and comparisons to filling progressions, their error messages and the
 * ends offered instead of a missed one. Small helpers fill in the arguments that a table of cases
 * does not vary.
 */
import { expect, test } from 'vitest';
import {
  nearestCanonicalDecimalProgressionEnds,
  resolveCanonicalDecimalProgression,
} from './decimal-progression';
import { canonicalDecimalCompare, canonicalDecimalDifference, plainDecimal } from './decimals';
import {
  createCanonicalDevelopmentQuantity,
  developmentQuantityLabel,
  developmentQuantityNumber,
} from './quantity';

/**
 * Reads a text by way of a whole quantity, so these cases cover the path that entries take. A
 * refused text gives undefined here, not an error.
 */
const readAs = (enteredText: string) =>
  createCanonicalDevelopmentQuantity({ enteredText, unit: 'gr', variable: 'custom' })?.canonicalDecimal;

// A comma counts as the decimal sign, and zero loses its minus. The long case has far more digits
// than a number can hold, so it fails as soon as the text passes through one.
test.each([
  ['007.50', '7.5'],
  [' 1,5 ', '1.5'],
  ['+01.50', '1.5'],
  ['-.5', '-0.5'],
  ['12.', '12'],
  ['-0.00', '0'],
  ['100', '100'],
  ['12345678901234567890.000000000000000000010', '12345678901234567890.00000000000000000001'],
])('keeps %j as %s', (typed, canonical) => {
  expect(readAs(typed)).toBe(canonical);
});

// Exponents, grouped digits and digits other than 0 to 9 are refused instead of being interpreted:
// '1.234,5' could otherwise be read in two ways.
test.each(['', '.', '-', '1e3', '1 000', '1,2,3', '1.234,5', '0x1', '٣', '--1', 'NaN'])(
  'is no decimal: %j',
  (typed) => expect(readAs(typed)).toBeUndefined(),
);

test('a quantity keeps what was typed beside its exact value', () => {
  const entry = { enteredText: ' 42,30', unit: ' gr ', variable: 'powder_charge_grains' as const };
  const quantity = createCanonicalDevelopmentQuantity(entry);
  // The entered text loses the spaces around it, but keeps its comma and its last zero; only the
  // canonical value is normalised.
  expect(quantity).toEqual({
    canonicalDecimal: '42.3',
    enteredText: '42,30',
    unit: 'gr',
    semantic: 'powder_charge',
  });
  // The label shows what was typed, while the number comes from the exact value.
  expect(developmentQuantityLabel(quantity)).toBe('42,30 gr');
  expect(developmentQuantityNumber(quantity)).toBe(42.3);
  // Without a quantity the label falls back on the second argument, and the number is null.
  expect([developmentQuantityLabel(null, 7), developmentQuantityNumber(null)]).toEqual(['7', null]);
});

test.each([
  ['42.30', '42.3', 0, '0'],
  ['-0', '0', 0, '0'],
  ['42.3', '42.1', 1, '-0.2'],
  ['-5', '3', -1, '8'],
  ['0.1', '0.30000000000000000001', -1, '0.20000000000000000001'],
])('compares %s with %s without rounding', (a, b, order, difference) => {
  expect(canonicalDecimalCompare(a, b)).toBe(order);
  expect(canonicalDecimalDifference(a, b)).toBe(difference);
});

const fill = (
  startText: string,
  incrementText: string,
  endText: string,
  count?: number,
  maximumCount = 100,
) => resolveCanonicalDecimalProgression({ startText, incrementText, endText, count, maximumCount });

// Covers both directions, an end, a count, and both at once. The single points may leave the
// increment out or enter 0. The last row would end in 0.30000000000000004 if it were added up in
// floating point.
test.each([
  ['40', '0.3', '41.5', undefined, ['40', '40.3', '40.6', '40.9', '41.2', '41.5']],
  ['45', '-0,5', '43', undefined, ['45', '44.5', '44', '43.5', '43']],
  ['42', '0.1', '42', 1, ['42']],
  ['40.6', '', '', 1, ['40.6']],
  ['40,6', '0', '40.60', undefined, ['40.6']],
  ['0.1', '0.1', '', 3, ['0.1', '0.2', '0.3']],
])('fills from %s by %s to %j', (start, increment, end, count, values) => {
  expect(fill(start, increment, end, count)).toEqual({
    values,
    count: values.length,
    end: values.at(-1),
  });
});

// Each row gets as far as the check whose message it names, so the order of the checks matters
// too. From 40 by 0.1 to 50 there are 100 increments and thus 101 values, one too many. The last
// row stays below its own maximum of 200 and meets the fixed cap instead.
test.each([
  ['40', 'x', '41', undefined, 100, 'Progression start and increment must be ordinary decimal values.'],
  ['40', '0.0', '41', undefined, 100, 'Progression increment cannot be zero.'],
  ['40', '1', '41', undefined, 0, 'Progression maximum count is invalid.'],
  ['40', '1', 'x', undefined, 100, 'Progression end must be an ordinary decimal value.'],
  ['45', '-0.5', '46', undefined, 100, 'Progression increment points away from the requested end.'],
  [
    '40',
    '0.3',
    '41.6',
    undefined,
    100,
    'Progression end is not exactly reachable from start by this increment.',
  ],
  ['40', '0.1', '50', undefined, 100, 'Progression must contain between 1 and 100 points.'],
  ['40', '0.1', '', 31, 30, 'Progression must contain between 1 and 30 points.'],
  ['40', '0.1', '', undefined, 100, 'Progression must contain between 1 and 100 points.'],
  ['40', '1', '42', 4, 100, 'Progression end and number of points do not describe the same exact sequence.'],
  ['40', '1', '', 101, 200, 'Progression count must be a whole number from 1 to 100.'],
])('refuses %s by %s to %j', (start, increment, end, count, maximum, message) => {
  expect(() => fill(start, increment, end, count, maximum)).toThrow(message);
});

const nearest = (startText: string, incrementText: string, requestedEndText: string, maximumCount = 100) =>
  nearestCanonicalDecimalProgressionEnds({ startText, incrementText, requestedEndText, maximumCount });

test('offers the ends on both sides of one that is missed', () => {
  expect(nearest('40', '0.3', '41.6')).toEqual({
    below: { end: '41.5', count: 6 },
    above: { end: '41.8', count: 7 },
  });
  // With a falling ladder the end that takes more values is the lower one, so the counts are the
  // other way round than above.
  expect(nearest('40', '-0.3', '38.4')).toEqual({
    below: { end: '38.2', count: 7 },
    above: { end: '38.5', count: 6 },
  });
  // The end below needs just the 6 values allowed; the one above would be the seventh, so it is
  // not offered.
  expect(nearest('40', '0.3', '41.6', 6).above).toBeNull();
  expect(() => nearest('40', '0.3', '40')).toThrow('Progression end is already exactly reachable.');
});

// JavaScript itself writes numbers below 0.000001 and from 1e21 on with an exponent; the second to
// fourth rows check that it is written out. The first row shows that nothing is rounded away, and
// NaN passes through as text.
test.each([
  [0.1 + 0.2, '0.30000000000000004'],
  [-1.25e-7, '-0.000000125'],
  [7e-15, '0.000000000000007'],
  [1.5e21, '1500000000000000000000'],
  [-0, '0'],
  [Number.NaN, 'NaN'],
])('%d stands in plain digits as %s', (value, digits) => {
  expect(plainDecimal(value)).toBe(digits);
});

/*
 * Checks how a number typed with a unit, a fraction or an angle becomes the text a field goes on
 * with. Tables run the conversions, first between units of one measure, then from angles and
 * clicks; the tests after them compare what the user is told. Expected results are texts, so a
 * kept plus sign and the rounding count too.
 */
import { expect, test } from 'vitest';
import { MIL_PER_MOA } from '../../shared/units';
import { inUnit, namingUnit, unitNote, withAngleRead } from './typed-unit';

// The field's own unit is tried first, so "65°" stays 65 in °C. "–8 °C" in °F is -8 / (5/9) + 32 =
// 17.6. A comma before yards may mean thousands and stops the conversion, while grams take it as a
// decimal: 1.555 g rounds to 24 gr.
test.each([
  ['2650 fps', 'fps', '2650'],
  ['2 650,5FPS', 'fps', '2 650,5'],
  ['-25°', 'deg', '-25'],
  ['−8', '°C', '-8'],
  ['–8 °C', '°F', '17.6'],
  ["3 o'clock", "o'clock", '3'],
  ['17 %', '%', '17'],
  ['2650', 'fps', '2650'],
  ['12 5', 'm', '12 5'],
  // Another unit of the same measure can only mean one thing.
  ['24 in', 'mm', '609.6'],
  ['24”', 'mm', '609.6'],
  ['24 in.', 'mm', '609.6'],
  ['49,5 mm', 'in', '1.9488'],
  ['+2 in', 'cm', '+5.08'],
  ['800 m/s', 'fps', '2624.7'],
  ['800 m / s', 'fps', '2624.7'],
  ['2650 fps', 'm/s', '807.72'],
  ['100 yd', 'm', '91.44'],
  ['9.1 g', 'gr', '140.43'],
  ['2,75 Gramm', 'gr', '42.44'],
  ['2750 mg', 'gr', '42.44'],
  ['65 F', '°C', '18.33'],
  ['-10 °C', '°F', '14'],
  ['65°', '°C', '65'],
  ['29.92 inHg', 'hPa', '1013.21'],
  ['780 mb', 'hPa', '780'],
  ['585 mmHg', 'hPa', '779.93'],
  ['101,325 kPa', 'hPa', '1013.25'],
  ['10 mph', 'km/h', '16.09'],
  ['1 mil', 'MOA', '3.438'],
  // Scales and rulers are read in fractions.
  ['42 1/2', 'gr', '42.5'],
  ['42½ gr', 'gr', '42.5'],
  ['41 and a half', 'gr', '41.5'],
  ['41 and a half grains', 'gr', '41.5'],
  ['41 en ’n half', 'gr', '41.5'],
  ['41 and three quarters', 'gr', '41.75'],
  ['-2 3/8', 'in', '-2.375'],
  ['2 1/2 in', 'mm', '63.5'],
  ['3/4', 'in', '0.75'],
  ['+½ in', 'mm', '+12.7'],
  ['42 3/2', 'gr', '42 3/2'],
  // A unit by itself is no number, and one of something else says nothing here.
  ['fps', 'fps', 'fps'],
  ['200 yd', 'fps', '200 yd'],
  ['5 mil', 'mm', '5 mil'],
  ['7 mm', undefined, '7 mm'],
  // A thousand to some, and a decimal to others.
  ['1,200 yd', 'm', '1,200 yd'],
  ['1,555 g', 'gr', '24'],
  ['2,180 in', 'mm', '55.372'],
  ['1,250 mil', 'MOA', '4.297'],
])('of %j, a field in %s takes %j', (typed, unit, number) => {
  expect(inUnit(typed, unit)).toBe(number);
});

// A mil spans a thousandth of the distance: 0.2 * 960 / 1000 = 0.192 m. Without an angle or a
// distance the text comes back as typed.
test.each([
  ['0,2 mil', 960, '0.192 m'],
  ['+2 moa', 100, '+0.0582 m'],
  ['0.5 MOA', 960, '0.1396 m'],
  ['-0.3 mrad', 1000, '-0.3 m'],
  ['20', 960, '20'],
  ['20 cm', 960, '20 cm'],
  ['0.2 mil', undefined, '0.2 mil'],
])('%j in a reticle is, on a target at %s m, %j', (typed, distanceM, length) => {
  expect(withAngleRead(typed, { targetDistanceM: distanceM })).toBe(length);
});

// Clicks are read as an angle only where distance and click size are both known: 5 * 0.1 * 600 /
// 1000 = 0.3 m.
test.each([
  ['5 clicks', 0.1, '0.3 m'],
  ['-1 click', MIL_PER_MOA / 4, '-0.0436 m'],
  ['0.2 mil', 0.1, '0.12 m'],
])('%j of a turret with clicks of %s mil are, on a target at 600 m, %j', (typed, clickMil, length) => {
  expect(withAngleRead(typed, { targetDistanceM: 600, clickMil })).toBe(length);
});

test.each([
  ['12 moa', 'moa', 0.25, 48],
  ['12 MOA', 'mil', 0.1, 35],
  ['-1,2 mil', 'mil', 0.1, -12],
  ['3.5 mrad', 'moa', 0.25, 48],
])('%j on a turret that is marked in %s, %s a click, counts as clicks', (typed, unit, value, clicks) => {
  // Click sizes are passed in mil, so one marked in MOA is converted first. 12 MOA is about 3.49
  // mil, which at 0.1 a click rounds to 35.
  const clickMil = value * (unit === 'moa' ? MIL_PER_MOA : 1);
  expect(withAngleRead(typed, { clickMil })).toBe(`${clicks} clicks`);
  expect(unitNote(typed, 'clicks', { clickMil })).toBe(`Counts as ${clicks} clicks.`);
  expect(unitNote('48 clicks', 'clicks', { clickMil })).toBeUndefined();
});

test('whoever typed another unit sees what it counts as', () => {
  expect(unitNote('24 in', 'mm')).toBe('Counts as 609.6 mm.');
  expect(unitNote('42 1/2', 'gr')).toBe('Counts as 42.5 gr.');
  // Mil and mm share no measure, so nothing is converted and no note appears.
  for (const typed of ['609.6 mm', '609.6', '24 mil']) expect(unitNote(typed, 'mm')).toBeUndefined();
});

test('what is unclear is told by its unit', () => {
  const told = (typed: string) => namingUnit('Distance must be a valid number.', typed, 'm');
  expect(told('200 fps')).toBe('Distance must be a number in m.');
  expect(told('1,200 yd')).toBe('Is it 1200 yd or 1.2 yd? Type it without the comma.');
  // "OO" is letters, and no known unit is written so.
  for (const typed of ['far', '2OO']) expect(told(typed)).toBe('Distance must be a valid number.');
  expect(namingUnit('Dial must be a valid number.', 'a bit', 'clicks')).toBe(
    'Dial must be a valid number. Enter clicks, such as 48, or an angle, such as 12 MOA.',
  );
});

test('a number whose comma is plain keeps what is asked of it', () => {
  // Inches take a comma as the decimal one, so 2.18 is read and the question about thousands never
  // replaces the message.
  expect(namingUnit('That is long. Is it right?', '2,180 in', 'mm')).toBe('That is long. Is it right?');
});

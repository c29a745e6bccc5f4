/*
 * Two tables of sample notes, one test each, pin which wordings count as a warning and which
 * don't.
 */
import { expect, test } from 'vitest';
import { tellsOfPressure } from './pressure-signs';

// “No” denies just a sign right behind it or a few listed words on, so “No wind. Ejector mark”
// still warns.
test.each([
  'slight bolt lift, stop here',
  'heavy bolt lift, ejector marks, pressure! too hot',
  'Hard bolt',
  'bolt a bit sticky on the last two',
  'Good group, primers flat',
  'Pierced primer',
  'No wind. Ejector mark on two cases',
  'no flyers, hard to open',
  'Pressure',
  'Druckzeichen am Boden',
  'Hülse klemmt',
  'one case got stuck',
])('“%s” tells of pressure', (note) => {
  expect(tellsOfPressure(note)).toBe(true);
});

// “Stuck” is dropped where a die follows before the next full stop or semicolon, “high pressure”
// where a number does.
test.each([
  'one case crushed',
  'case stuck in the die',
  'No bolt lift or ejector marks',
  'no signs of pressure, primers fine',
  'Bolt lift still easy',
  'Watch for pressure signs',
  'Stop at the first pressure signs',
  'Barrel got too hot, waited',
  'Pressure 1013 hPa, 24 °C',
  'high pressure 1032 hPa',
  'Flat light, no mirage',
])('“%s” doesn’t', (note) => {
  expect(tellsOfPressure(note)).toBe(false);
});

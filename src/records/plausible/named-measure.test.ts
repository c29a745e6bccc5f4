/*
 * Checks which other unit is suggested when a named measure is implausible in the unit beside it,
 * and that plausible, unknown or unreadable input raises no doubt.
 */
import { expect, test } from 'vitest';
import { namedMeasureDoubt } from './named-measure';

// A bump of 2 mm is read as thousandths: 2 × 0.0254 gives the 0.0508 mm offered.
test.each([
  ['Shoulder bump', '0.002', 'mm', '0.0508'],
  ['Shoulder bump', '0.05', 'in', '0.001969'],
  ['Bump', '2', 'mm', '0.0508'],
  ['Bump', '2', 'thou', undefined],
  ['Neck tension', '0.002', 'in', undefined],
  ['Neck tension', '0,002', 'mm', '0.0508'],
  ['Trim to', '1.91', 'mm', '48.51'],
  ['Trim length', '48.5', '"', '1.909'],
  ['Trim length', '48.5', 'mm', undefined],
  ['COAL', '71.2', 'inches', '2.803'],
  ['COAL', '2.8', 'in', undefined],
  ['COAL', '2.8', '', undefined],
  ['Coal scuttle', 'red', 'in', undefined],
  ['Die position', '2.8', 'mm', undefined],
  ['Barrel length', '26', 'mm', '660.4'],
  ['Projectile weight', '11,7', 'gr', '180.6'],
  ['Projectile weight', '180', 'g', '11.66'],
  ['Projectile weight', '11,7', 'g', undefined],
  ['COAL', '71.2', 'gr', undefined],
])('a %s of %s %s may be meant as %s', (name, value, unit, instead) => {
  const doubt = namedMeasureDoubt(name, value, unit);
  expect(doubt?.instead).toBe(instead);
  // Without an offer the message must be empty too, so no doubt may be raised at all.
  expect(doubt?.message ?? '').toMatch(
    instead ? /(Millimetres|Inches|Thousandths of an inch|Grams|Grains)\?$/ : /^$/,
  );
});

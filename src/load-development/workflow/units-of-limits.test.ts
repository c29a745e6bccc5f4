/*
 * Holds charges entered in grains and grams against maxima in either unit, through the number
 * check, the check that throws and the two that read weights out of words. Rounded pairs of one
 * printed line must pass in both directions, while real differences still stop.
 */
import { expect, test } from 'vitest';
import { isAboveMaximum } from '../../records/charges/known-charge';
import { chargeAbove } from '../../records/charges/numbers/charge-words';
import { assertStillPublished } from '../model/plans/published-limits';
import { weightAboveMaximum } from '../model/plans/same-charge';
import { charge, ladder } from '../model/testing/plan-fixture';
import { chargeOfGrains, grainsOf } from '../model/values/quantity';

const limited = (maximum: ReturnType<typeof charge>, start: ReturnType<typeof charge> = null) => ({
  revisionNumber: 1,
  safetyEnvelope: { publishedStartCharge: start, publishedMaxCharge: maximum },
});

/** Printed lines give both, each rounded by itself. */
test.each([
  ['53.1', '3.44'],
  ['41.5', '2.69'],
  ['44', '2.85'],
  ['24.1', '1.56'],
])('%s gr and %s g of one line are the same charge', (grains, grams) => {
  // Rounding goes either way: 3.44 g is about 53.09 gr, a hair under 53.1, while 2.69 g is about
  // 41.51 gr, a hair over 41.5.
  const both = [charge(grains)!, charge(grams, 'g')!];
  for (const loaded of both) {
    for (const maximum of both) {
      // The same maximum after a trip through grains, which must not tip the comparison.
      const heard = chargeOfGrains(grainsOf(maximum));
      expect(isAboveMaximum(grainsOf(loaded), grainsOf(maximum))).toBe(false);
      for (const most of [maximum, heard]) {
        expect(() => assertStillPublished([loaded], limited(most))).not.toThrow();
        const point = { ...ladder(['1']).testPoints[0]!, label: `${loaded.enteredText} ${loaded.unit}` };
        const limits = limited(most).safetyEnvelope;
        expect(weightAboveMaximum({ point, by: 'value', powder: '', limits })).toBeUndefined();
        expect(chargeAbove(point.label, grainsOf(most))).toBeUndefined();
      }
    }
  }
});

// 40 gr is about 2.59 g: 2.8 g lies above it, 2.5 g between start and maximum, and 2.3 g below the
// start of 2.4 g.
test('a charge in grams is held to a maximum that another plan gives in grains', () => {
  const limits = limited(charge('40'), charge('2.4', 'g'));
  expect(() => assertStillPublished([charge('2.8', 'g')!], limits)).toThrow('2.8 g exceeds');
  expect(() => assertStillPublished([charge('2.5', 'g')!], limits)).not.toThrow();
  expect(() => assertStillPublished([charge('2.3', 'g')!], limits)).toThrow('2.3 g is below');
});

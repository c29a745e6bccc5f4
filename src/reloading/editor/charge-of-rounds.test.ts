/*
 * Checks two questions about the charge entered for rounds: chargeDoubt must offer the charge that
 * was likely meant as text, and otherPowderDoubt must word its question by whether a charge is
 * left.
 */
import { expect, test } from 'vitest';
import { chargeDoubt, otherPowderDoubt } from './charge-of-rounds';

// 42.5 g is about 655.88 gr, so the first row undoes that conversion.
test.each([
  ['typed with “g” for grains', 655.88, '42.5'],
  ['without its point', 430, '43'],
  ['with its point one place on', 4.3, '43'],
])('a batch’s charge %s is offered as what was meant', (_, grains, instead) => {
  expect(chargeDoubt(grains, { ofLoad: 43 }, null)?.instead).toBe(instead);
});

test.each([
  [0, 'Its load has Varget. Did these rounds get another powder, and nobody knows how much?'],
  [41, 'Its load has Varget. Did these rounds get another powder?'],
])(
  'whoever names another powder for %d gr reads what becomes of a charge that is left out',
  (grains, asked) => {
    const ofLoad = { powder: 'Varget', ofLoad: 43 };
    expect(otherPowderDoubt('N 150', grains, ofLoad, { powder: 'N 150', ofLoad: 0 })?.message).toBe(asked);
  },
);

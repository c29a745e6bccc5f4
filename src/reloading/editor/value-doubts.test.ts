import { expect, test } from 'vitest';
import { chargeDoubt } from './value-doubts';

test.each([
  ['typed with “g” for grains', 655.88, '42.5'],
  ['without its point', 430, '43'],
  ['with its point one place on', 4.3, '43'],
])('a batch’s charge %s is offered as what was meant', (_, grains, instead) => {
  expect(chargeDoubt(grains, { ofLoad: 43 }, null)?.instead).toBe(instead);
});

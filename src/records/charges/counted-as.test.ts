/*
 * Checks the message that tells what rounds count as, and how strongly it stands out as their
 * charge nears the published maximum.
 */
import { expect, test } from 'vitest';
import { countedAs } from './counted-as';
import { NOT_KNOWN } from './held-rounds';
import { knownCharge } from './known-charge';

const RECIPE = {
  rifleId: 'rifle-1',
  cartridge: '.308 Winchester',
  bullet: 'Norvik Match',
  bulletWeightGrains: 168,
  powder: 'Torrente 40',
  powderChargeGrains: 41.4,
};
const BOOK = [{ ...RECIPE, planId: 'p', plan: 'Winter', mostGrains: 41.5 }];

test('what rounds count as names their parts and their limit, and stands out more the less is left up to that', () => {
  const counted = (grains: number, publishedCharges = BOOK) =>
    countedAs({}, knownCharge(RECIPE, publishedCharges), grains);
  expect(counted(41.4)).toMatchObject({
    message:
      'These rounds count as 41.4 gr Torrente 40 behind 168 gr Norvik Match, whatever is written here. 41.5 gr is the most that is published.',
    stress: 'strong',
  });
  // The share of 41.5 gr decides: 38 is about 0.92 and stays plain, 40.5 about 0.98 is clear, and
  // 42 is past the 0.99 from which it is strong.
  expect([38, 40.5, 42].map((grains) => counted(grains)?.stress)).toEqual([undefined, 'clear', 'strong']);
  expect(counted(41.4, [])?.message).toMatch(/No published maximum is known for that\.$/);
  // One part whose charge is not known silences the whole message, even beside a known 41.4.
  expect(countedAs({}, knownCharge(RECIPE, BOOK), 41.4, NOT_KNOWN)).toBeUndefined();
});

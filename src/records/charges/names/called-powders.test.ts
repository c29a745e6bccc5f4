/*
 * Runs each name through three readers that must agree on it: the doubt about a name, the check of
 * a lot and the search for other powders.
 */
import { expect, test } from 'vitest';
import { knownCharge, type Recipe } from '../known-charge';
import type { PublishedCharge } from '../published/published-charges';
import { nameDoubt } from '../words';
import { otherPowdersCalled } from './called-powders';
import { isCalledLikeOther } from './lot-of-other';

const RECIPE: Recipe = {
  rifleId: 'rifle-1',
  cartridge: '6.5 Creedmoor',
  bullet: 'Fielding Match',
  bulletWeightGrains: 140,
  powder: 'Viking 22',
  powderChargeGrains: 44,
};
/**
 * Viking 22 and Vestal 22 share initial and number, so “V22” must raise no doubt, while “N7” fits
 * Norrkrut 7 alone. The recipe's 44 gr lies under the own 45 and above the other three.
 */
const MOST = { 'Viking 22': 45, 'Norrkrut 7': 41, 'Vestal 22': 40, 'Sollen 34': 40 };
const PUBLISHED = Object.entries(MOST).map(
  ([powder, mostGrains]): PublishedCharge => ({
    ...RECIPE,
    planId: powder,
    plan: 'Winter',
    powder,
    mostGrains,
  }),
);

test.each([
  ['N7', 'N7'],
  ['n 7, new tin', 'n 7'],
  ['N7 lot 3', 'N7'],
  ['S 34', 'S 34'],
  ['Norr', 'Norr'],
  ['V22', undefined],
  ['V 22', undefined],
  ['N8', undefined],
  ['N70', undefined],
  ['North', undefined],
  ['G7 0.243', undefined],
])('a batch, lot or value of Viking 22 that is called “%s” names another powder: %s', (name, other) => {
  const powders = Object.keys(MOST);
  // Where no other powder is meant, `other` is undefined, and the message must be undefined too.
  expect(nameDoubt(name, knownCharge(RECIPE, PUBLISHED))?.message).toEqual(
    other && expect.stringContaining(`“${other}” is written here, and with that no more than`),
  );
  expect(isCalledLikeOther(name, RECIPE.powder, powders)).toBe(other !== undefined);
  expect(otherPowdersCalled(name, [RECIPE.powder], powders)).toEqual(other ? [other] : []);
});

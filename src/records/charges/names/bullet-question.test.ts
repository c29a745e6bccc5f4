/*
 * Checks what an owner's answer about two bullet names does to the maximum that a charge is held
 * to. “The same” passes through a whole normalized account and must bring in the other name's
 * lower maximum, while “another” goes straight into the doubt and must end the question. Both
 * tests set 45 gr against a published 43.5.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../../document/normalize';
import { besideLoadDoubt, maximumNotice } from '../charge-doubts';
import { knownCharge, knownInAccount } from '../known-charge';
import { asOtherBullet, asSameBullet } from './bullet-question';

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };
const ROUNDS = {
  rifleId: 'rifle-1',
  cartridge: '.308 Winchester',
  bullet: 'Fielding Match',
  bulletWeightGrains: 168,
  powder: 'Kestrel N 140',
};

test.each(['Harding Zephyr', 'SP', '77', 'Z', '弾'])(
  'whoever says that “%s” is the bullet of a lower maximum is held to that',
  (bullet) => {
    const own = { ...ROUNDS, bullet };
    // 45 gr stays under the 46 published for the own name; 43.5 is published for the other name
    // alone, so the notice hangs on the kept answer.
    const document = normalizeData({
      rifles: [{ ...TIMES, id: 'rifle-1', name: 'Longbow', caliber: ROUNDS.cartridge }],
      loads: [{ ...own, ...TIMES, id: 'load-1', name: 'Match', powderChargeGrains: 45 }],
      publishedCharges: [
        { ...ROUNDS, planId: 'plan-1', plan: 'Ladder', mostGrains: 43.5 },
        { ...own, planId: 'plan-2', plan: 'Own', mostGrains: 46 },
      ],
      confirmedChanges: asSameBullet(own, ROUNDS)?.keeps,
    });
    const known = knownInAccount(document.loads[0]!, document);
    expect(maximumNotice(45, known)).toContain('exceeds the published maximum of 43.5 gr');
  },
);

test('whoever has said that theirs is another bullet is asked to compare the charge, and not once more for the bullet', () => {
  const own = { ...ROUNDS, bullet: 'Harding Zephyr', powderChargeGrains: 45 };
  const known = knownCharge(own, [{ ...ROUNDS, planId: 'plan-1', plan: 'Ladder', mostGrains: 43.5 }]);
  const labelsAfter = (answers: readonly string[]) =>
    besideLoadDoubt(45, { ...known, ofLoad: 0, answers })?.answers?.map(({ label }) => label);
  expect(labelsAfter([])).toEqual(['IT IS THE SAME BULLET']);
  // asOtherBullet keeps the same question without “ No, the same.” behind it, which is read as two
  // bullets.
  expect(labelsAfter(asOtherBullet(own, ROUNDS).keeps)).toBeUndefined();
});

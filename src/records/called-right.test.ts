import { expect, test } from 'vitest';
import { createDefaultData } from '../document/defaults';
import { answerTo, isCalledRight, joinAnswers, withConfirmed, withUnconfirmed } from './called-right';
import { asOtherBullet, asSameBullet } from './charges/names/bullet-question';
import { powderQuestion } from './charges/names/powder-question';
import type { Bullet } from './parts/bullet-names';

test('a charge that was kept answers for no other one that its number ends with', () => {
  const told = (charge: string) => `${charge} gr is far less than the 44 gr of this load.`;
  const answers = [answerTo(`Flat primers at 12 gr. ${told('12')} Is it right?`, 'l1')];
  expect(['12', '2'].map((charge) => isCalledRight(told(charge), 'l1', answers))).toEqual([true, false]);
});

test('an answer that was taken back stays so beside a phone that still has it, until it is given again', () => {
  const known = withConfirmed(['a', 'b'])(createDefaultData());
  const wrong = withUnconfirmed(['a'])(known);
  const answers = [known, wrong].map(({ confirmedChanges }) => confirmedChanges) as [string[], string[]];
  const [theirs, ours] = answers;
  const met = [joinAnswers(ours, theirs), joinAnswers(theirs, ours)];
  for (const joined of met) expect(['a', 'b'].map((said) => joined.includes(said))).toEqual([false, true]);

  const again = withConfirmed(['a'])(wrong).confirmedChanges;
  for (const joined of [joinAnswers(again, ours), joinAnswers(ours, again)]) expect(joined).toContain('a');
});

const JERV = powderQuestion('Jerv 3', [{ powder: 'Jerv 2' }]).answers.map(({ keeps }) => keeps);
const [ZEPHYR, MATCH] = ['Zephyr', 'Match'].map((bullet) => ({ bullet, bulletWeightGrains: 105 })) as [
  Bullet,
  Bullet,
];

test.each([
  ['powders', JERV],
  ['bullets', [asSameBullet(ZEPHYR, MATCH)!.keeps, asOtherBullet(MATCH, ZEPHYR).keeps]],
])(
  'of two answers about the same %s the later one counts, also beside a phone that has only the first',
  (_, both) => {
    for (const [first = [], later = []] of [both, [...both].reverse()]) {
      const before = withConfirmed(first.map((each) => answerTo(each, '22.1')))(createDefaultData());
      const after = withConfirmed(later)(before).confirmedChanges;
      const met = joinAnswers(before.confirmedChanges, after);
      expect(met.filter((each) => each.includes('another'))).toEqual(later);
    }
  },
);

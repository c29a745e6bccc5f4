import { expect, test } from 'vitest';
import { createDefaultData } from '../document/defaults';
import { answerTo, isCalledRight, joinAnswers, withConfirmed, withUnconfirmed } from './called-right';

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

import { expect, test } from 'vitest';
import { answerTo, isCalledRight } from './called-right';

test('a charge that was kept answers for no other one that its number ends with', () => {
  const told = (charge: string) => `${charge} gr is far less than the 44 gr of this load.`;
  const answers = [answerTo(`Flat primers at 12 gr. ${told('12')} Is it right?`, 'l1')];
  expect(['12', '2'].map((charge) => isCalledRight(told(charge), 'l1', answers))).toEqual([true, false]);
});

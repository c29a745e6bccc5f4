import { expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import { roundsDoubt } from './apply-doubts';

test.each([
  ['another charge', [43.5], '“43.5 gr” is written in the file, and Match load has 41 gr.'],
  ['a weaker one', [140, 39], '“39 gr” is written in the file, and Match load has 41 gr.'],
  [
    'a ladder through its own',
    [40, 41, 42, 43, 140],
    '“42 gr, 43 gr” is written in the file, and Match load has 41 gr.',
  ],
  ['the load’s own charge and a weaker one', [40, 41], undefined],
  ['the load’s own charge and bullet', [41, 140], undefined],
  ['nothing', [], undefined],
])('a file that tells of %s is held against its load', (_, writtenGrains, message) => {
  const facts = { firedOn: '', bulletWeightGrains: null, writtenGrains };
  const load = { ...exampleLoad, bulletWeightGrains: 140, powderChargeGrains: 41 };
  expect(roundsDoubt({ facts }, load)?.message).toBe(message);
});

/*
 * Holds `mayTellOfPowder` to notes that must count as telling of more, less or other powder, and
 * to everyday ones that must not.
 */
import { expect, test } from 'vitest';
import { mayTellOfPowder } from './noted-amounts';

/**
 * The bullet weighs 140 grains, so "140 gr match" below counts as its weight and not as a charge.
 */
const tells = (words: string) => mayTellOfPowder(words, 'Kestrel N 150', 140);

// Each inner array is spread into `notes`, and its first note fills the title.
test.each([
  [
    'drei Korn mehr',
    'a heaped scoop each',
    '0.3 heavy',
    'forty-six eight',
    '44 pt 5',
    'one more than the max',
  ],
  ['scale in grams, 3.05', 'ran out, last two are Harrier', '43 gr of Harrier works too', '2 grains te veel'],
  [
    '1,5 gr höher',
    'noch 2 drauf',
    'um anderthalb erhöhen',
    'a touch hotter',
    'die letzten aus der anderen Dose',
  ],
])('“%s” and its like may tell of other powder than stands beside them', (...notes) => {
  // Comparing the missed notes themselves makes a failure show which they are.
  expect(notes.filter((words) => !tells(words))).toEqual([]);
});

test('how rounds were made and how they shoot tells of no powder', () => {
  const notes = [
    ...['alles gut', 'schön', '20 thou off', 'Neck sized only', 'annealed, new brass', 'once fired'],
    ...[
      '50 rounds, 140 gr match, lot 7',
      'group 12 mm at 100 m',
      'CBTO 56.9 mm',
      'for Saturday',
      'SD 8, 3 firings',
    ],
  ];
  expect(notes.filter(tells)).toEqual([]);
});

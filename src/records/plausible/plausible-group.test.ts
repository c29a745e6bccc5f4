/*
 * Checks when a group size is taken for a slip, judged by its distance or by the groups beside it,
 * then which number is offered and whether the typed one still counts as sound.
 */
import { expect, test } from 'vitest';
import { type GroupBeside, groupDoubt } from './plausible-group';

// At 100 m, 3 to 150 mm pass by themselves, so 3.4 is doubted only because the others, near 2.25,
// are too small. At 300 m, 175 is in range, but over four times the usual 17.
test.each<[string, number | null, GroupBeside, string | null, string?]>([
  ['centimetres', 1.7, {}, 'Centimetres?', '17'],
  ['centimetres among centimetres', 1.8, { others: [1.7, 1.4] }, 'Centimetres?', '18'],
  ['a large one among centimetres', 3.4, { others: [2.8, 2.1, 1.8, 2.4] }, 'Centimetres?', '34'],
  ['centimetres among millimetres', 3, { others: [28, 21, 18, 24] }, 'Centimetres?', '30'],
  ['a large one of centimetres', 4.2, { others: [28, 21, 18, 24] }, 'Centimetres?', '42'],
  ['a thing of inches alone', 0.12, {}, 'Inches?', '3.05'],
  ['a lost point', 175, {}, 'Is a point missing?', '17.5'],
  ['a lost point far out', 175, { distanceM: 300, others: [17, 14, 20] }, 'Is a point missing?', '17.5'],
  ['two lost digits', 1750, { distanceM: 100 }, 'Is a point missing?', '17.5'],
  ['a good group', 8, { others: [17, 14, 30] }, null],
  ['one at 25 m', 1.7, { distanceM: 25 }, null],
  ['one at 1000 m', 400, { distanceM: 1000 }, null],
  ['nothing', null, {}, null],
])(
  'a group’s size is asked about where it was meant in another unit: %s',
  (_, mm, beside, question, instead) => {
    const doubt = groupDoubt(mm, beside);
    expect(doubt?.message ?? null).toEqual(question && expect.stringContaining(question));
    // A row without a last entry requires that no number is offered.
    expect(doubt?.instead).toBe(instead);
  },
);

// 4.2 can be shot, though it is under a quarter of the median 19.5; 1.7 is below the least, 3.
test.each([
  ['the best of a ladder', 4.2, [23.8, 12.3, 17.8, 21.1, 17.9, 30.2], true],
  ['one that no rifle shoots', 1.7, [23.8, 12.3, 17.8], undefined],
  ['one among centimetres', 3.4, [2.8, 2.1, 1.8, 2.4], undefined],
])('only a size that rifles shoot is kept by the main button: %s', (_, mm, others, isSound) => {
  expect(groupDoubt(mm, { others })).toMatchObject({ instead: String(mm * 10) });
  expect(groupDoubt(mm, { others })?.isSound).toBe(isSound);
});

import { expect, test } from 'vitest';
import { spanMeant } from './day-span';

test.each([
  ['2022', '2022-01-01', '2022-12-31'],
  ["'22", '2022-01-01', '2022-12-31'],
  ['3/23', '2023-03-01', '2023-03-31'],
  ['02.2024', '2024-02-01', '2024-02-29'],
  ['2022-04', '2022-04-01', '2022-04-30'],
  ['April 2022', '2022-04-01', '2022-04-30'],
  ["mrt '93", '1993-03-01', '1993-03-31'],
  ['mid-May 2022', '2022-05-01', '2022-05-31'],
  ['ca. 2022', '2022-01-01', '2022-12-31'],
  ['summer of 2022', '2021-12-01', '2023-02-28'],
  ['jui 1995', '1995-06-01', '1995-07-31'], // Two French months begin so.
  // South of the equator, spring is in September, and summer begins before the year does.
  ["spring '22", '2022-03-01', '2022-11-30'],
  ['Sommer 2022', '2021-12-01', '2023-02-28'],
])('%j is a day from %s to %s', (typed, ...span) => {
  expect(spanMeant(typed)).toEqual(span);
});

test.each([
  '12/11', // Nobody knows which of them is the year, or whether there is one.
  '13/2022',
  'lot 2022',
  'before 2022',
  'last summer',
  '2022-04-01',
  '0830',
  '12-4831',
  '22',
  '',
])('%j tells no such time', (typed) => {
  expect(spanMeant(typed)).toBeNull();
});

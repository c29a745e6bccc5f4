import { expect, test } from 'vitest';
import { hasWords, searchable, searchedWords } from './search';

const RIFLE = [
  'Match rifle',
  'Tikka · T3x TAC A1 · .308 Win',
  'S/N QX-4471',
  'N 150 powder, VVN140, 6,5 mm rod, Köln',
  '7.5×55 Swiss, chef-d’œuvre de l’été, 350–450 m',
  'Lot H 9, 30-06, 2026-12-21, 115 rounds',
];

test.each([
  ['', true],
  ['tikka 308', true],
  ['308 Tikka', true],
  ['.308 TIKKA', true],
  ['win match', true],
  ['qx4471', true],
  ['QX-4471', true],
  ['4471', true],
  ['n150', true],
  ['N-150', true],
  ['N 140', true],
  ['6.5mm', true],
  ['6,5', true],
  ['koln', true],
  ['t3x tac', true],
  ['N. 150', true],
  ['7.5x55', true],
  ['7,5×55', true],
  ['7.5 x 55', true],
  ["d'oeuvre", true],
  ['ŒUVRE', true],
  ["l'été", true],
  ['l’ete', true],
  ['350-450', true],
  ['h 9', true],
  ['30 06', true],
  ['2026-12', true],
  ['11', true],
  ['7.5x54', false],
  ['h 12', false],
  ['h 30', false],
  ['12', false],
  ['21', false],
  ['tikka 300', false],
  ['tikka remington', false],
])('%j finds the rifle: %s', (typed, isFound) => {
  expect(hasWords(searchable(RIFLE), searchedWords(typed))).toBe(isFound);
});

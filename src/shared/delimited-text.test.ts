import { expect, test } from 'vitest';
import { delimitedCells, filledLines } from './delimited-text';

test.each([
  ['a; b ;', ['a', 'b', '']],
  ['"a;b";c', ['a;b', 'c']],
  ['"say ""hi""";x', ['say "hi"', 'x']],
  ['"open;to the end', ['open;to the end']],
  ['', ['']],
])('reads the cells of %j', (line, cells) => {
  expect(delimitedCells(line, ';')).toEqual(cells);
});

test('passes over what holds no text', () => {
  expect(filledLines('\uFEFFa\r\n\r\n  \n b\n')).toEqual(['a', ' b']);
});

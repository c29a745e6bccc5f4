import { expect, test } from 'vitest';
import { delimitedCells, filledLines, writtenCell } from './delimited-text';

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

test.each([
  ['a line break in quotes', 'a,"b ""c""\r\n\r\nd",e\nf', ['a,"b ""c""\n\nd",e', 'f']],
  ['inches', '24" barrel,1\n26" barrel,2', ['24" barrel,1', '26" barrel,2']],
  ['a quote that nothing closes', 'a,"b\nc\nd', ['a,"b', 'c', 'd']],
  ['a quote behind one that nothing closes', 'x",y,"z\na",b,"c\nd', ['x",y,"z', 'a",b,"c', 'd']],
])('takes %s for what it is', (_, text, lines) => {
  expect(filledLines(text)).toEqual(lines);
});

test.each([
  ['=HYPERLINK("x")', '"\'=HYPERLINK(""x"")"'],
  [' -5 clicks', "' -5 clicks"],
  ['two\nlines', '"two\nlines"'],
  [-12.25, '-12.25'],
  [-0, '0'],
  ['half \ud83d, whole 🎯', '"half , whole 🎯"'],
  [null, ''],
])('writes %j so that a spreadsheet reads it back', (value, cell) => {
  expect(writtenCell(value)).toBe(cell);
});

/*
 * Checks which blanks lineCount charges for: those between words, not the last on a line.
 */
import { expect, test } from 'vitest';
import { lineCount, lineWidthMm } from './text-lines';

test('a blank behind the last word of a line takes no room', () => {
  const lettering = { sizePt: 8 };
  // The extra 0.01 mm absorbs rounding.
  const room = lineWidthMm('Federal brass', lettering) + 0.01;
  expect(lineCount('Federal brass ', room, lettering)).toBe(1);
  expect(lineCount('Federal brass Federal brass', room, lettering)).toBe(2);
  expect(lineCount('Federal brass x', room, lettering)).toBe(2);
});

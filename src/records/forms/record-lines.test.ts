import { expect, test } from 'vitest';
import { mayBeBlank, numberField } from '../../ui/form/fields';
import { linesOf, membersOfTexts, textsOfRecord } from './record-lines';

test.each([
  [undefined, 0, '0'],
  [undefined, undefined, ''],
  [0, 0, ''],
  [0, 2.5, '2.5'],
])('where nothing typed means %s, %s is shown and saved again', (blank, shoulderBump, shown) => {
  const { line } = linesOf<{ shoulderBump: number | undefined }>((line) => line);
  const lines = [line('shoulderBump', mayBeBlank(numberField('bump', 'Shoulder bump'), blank))];
  const texts = textsOfRecord(lines, { shoulderBump });
  expect(texts).toEqual({ bump: shown });
  expect(membersOfTexts(lines, texts)).toEqual({ shoulderBump });
});

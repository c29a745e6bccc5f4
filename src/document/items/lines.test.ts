/*
 * Joins an earlier and a later text that grew from one base through meetTexts, then joins the
 * result with either input again and expects no further change.
 */
import { expect, test } from 'vitest';
import { meetTexts } from './lines';

// Each row is a title, base, earlier, later and expected text, with | for a line break. The middle
// two can't be swapped: of two corrections to one line, the earlier stands first, as in 41|40.
test.each([
  ['one puts the lines in another order', 'a|b', 'a|b', 'b|a', 'b|a'],
  ['both add where one corrects', 'Load|42|Dry', 'Load|41|Dry', 'Load|42|Dry|Cold', 'Load|41|Dry|Cold'],
  ['both correct the same line', 'Load|42|Dry', 'Load|41|Dry', 'Load|40|Dry', 'Load|41|40|Dry'],
  ['a correction stays where it belongs', 'A|41|B|42', 'A|41|B|42|Dry', 'A|41|B|41', 'A|41|B|41|Dry'],
  ['both add the same', 'a', 'a|b', 'a|b|c', 'a|b|c'],
  ['the same stands under two headings', 'A|41', 'A|41|Windy', 'A|41|B|41', 'A|41|Windy|B|41'],
  ['blank lines part what was added', 'a||b', 'a||b||c', 'x||a||b', 'x||a||b||c'],
  ['one empties it while the other adds', 'a|b', '', 'a|b|c', 'c'],
])('notes of two people meet: %s', (_, ...texts) => {
  const [base, earlier, later, met] = texts.map((text) => text.replaceAll('|', '\n'));
  expect(meetTexts(base!, earlier!, later!)).toBe(met);
  // What has met already stays as it is.
  expect(meetTexts(base!, met!, later!)).toBe(met);
  expect(meetTexts(base!, earlier!, met!)).toBe(met);
});

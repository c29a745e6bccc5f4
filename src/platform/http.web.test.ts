/*
 * Reads a text of 400,004 UTF-16 units back from its blob and expects it unchanged.
 */
import { expect, test } from 'vitest';
import { textBlob } from './http.web';

test('a long text arrives whole, with no character cut in two', async () => {
  // The first emoji fills positions 199,999 and 200,000, so a cut at 200,000 would split it.
  const text = `${'a'.repeat(199_999)}🎯${'é'.repeat(200_001)}🎯`;
  expect(await (await textBlob(text)).text()).toBe(text);
});

import { expect, test } from 'vitest';
import { textBody, wholeTextBody } from './text-body.web';

test('a long text arrives whole, with no character cut in two', async () => {
  const parts = ['a'.repeat(199_999), '🎯', 'é'.repeat(200_001), '🎯', '', 'end'];
  const text = parts.join('');
  expect(await (await wholeTextBody(text)).text()).toBe(text);
  expect(await (await textBody(parts)).text()).toBe(text);
});

import { expect, test } from 'vitest';
import { toBase64 } from './base64';

test('a file of any length is written as others write it', () => {
  const bytes = Uint8Array.from({ length: 100_001 }, (_, i) => i);
  expect(toBase64(bytes)).toBe(Buffer.from(bytes).toString('base64'));
});

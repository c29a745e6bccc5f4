/*
 * Checks how a file address is split into decoded names, and which addresses are refused.
 */
import { expect, test } from 'vitest';
import { filePath } from './file-address';

test.each([
  ['file:///documents/targets/a%20b.pdf', ['documents', 'targets', 'a b.pdf']],
  ['file:///cache/50% off.txt', ['cache', '50% off.txt']],
  ['file:///documents//targets/', ['documents', 'targets']],
])('finds the file behind %s', (address, path) => {
  expect(filePath(address)).toEqual(path);
});

// `%2e%2e` and `%2f` turn into dots and slashes only when decoded, so names must be judged after
// that. `documentsand` shows that the folder's name has to match whole.
test.each([
  'file:///documents/../databases/quenlark.db',
  'file:///documents/%2e%2e/databases/quenlark.db',
  'file:///documents/a%2f..%2f..%2fdatabases',
  'file:///documents/..\\databases',
  'file:///databases/quenlark.db',
  'file:///documentsand/more',
  'https://example.org/documents/a',
  '',
])('refuses %j, which is outside the two folders', (address) => {
  expect(() => filePath(address)).toThrow('not one of the app');
});

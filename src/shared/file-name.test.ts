import { expect, test } from 'vitest';
import { fileEnding, safeFileName } from './file-name';

test.each([
  ['Range day (2).pdf', 'Range-day-2-.pdf'],
  ['../../settings.json', '..-..-settings.json'],
  ['..', 'file'],
  ['é/', 'file'],
  [`${'a'.repeat(200)}.pdf`, 'a'.repeat(120)],
])('names a file that came as %j', (name, safe) => {
  expect(safeFileName(name)).toBe(safe);
});

test.each([
  ['IMG_2041.JPEG', 'jpg'],
  ['file:///cache/range%20day.webp?width=300#top', 'webp'],
  ['file:///cache/1a2b3c', 'bin'],
  ['', 'bin'],
])('tells the kind of %j', (name, ending) => {
  expect(fileEnding(name, 'bin')).toBe(ending);
});

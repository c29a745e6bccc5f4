import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';

test('no pattern that is put together of texts names letters by `\\p`: the phone’s engine ends the app there', () => {
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' });
  const named = files
    .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$/.test(file))
    .filter((file) => readFileSync(join('src', file), 'utf8').includes('\\\\p{'));
  expect(named).toEqual([]);
});

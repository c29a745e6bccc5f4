import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { expect, test } from 'vitest';

/** Each folder may import those before it. */
const ORDER = [
  'shared',
  'platform',
  'ui',
  'document',
  'core',
  'paper',
  'records',
  'ballistics',
  'targets',
  'calibration',
  'chronograph',
  'solution',
  'reloading',
  'voice',
  'account',
  'cabinet',
  'load-development',
  'app',
  'testing',
];

/** The two tables that name every subject: what the document holds, and who describes it. */
const TABLES = ['document/local-data.ts', 'document/parts.ts'];

const files = readdirSync(__dirname, { recursive: true, encoding: 'utf8' })
  .map((file) => file.replaceAll('\\', '/'))
  .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$|\/testing\//.test(file) && file.includes('/'));

const folderOf = (file: string) => file.split('/')[0]!;

test('folders import one another in one direction only', () => {
  const unplaced = new Set(files.map(folderOf).filter((folder) => !ORDER.includes(folder)));
  expect([...unplaced], 'A new folder needs its place in ORDER.').toEqual([]);
  const backwards = files.flatMap((file) => {
    if (TABLES.includes(file)) return [];
    const allowed = ORDER.slice(0, ORDER.indexOf(folderOf(file)) + 1);
    const imports = readFileSync(join(__dirname, file), 'utf8').matchAll(/from '(\.[^']+)'/g);
    return [...imports]
      .map(([, path = '']) => relative(__dirname, join(__dirname, dirname(file), path)).replaceAll('\\', '/'))
      .filter((path) => !path.startsWith('..') && !allowed.includes(folderOf(path)))
      .map((path) => `${file} imports ${path}`);
  });
  expect(backwards).toEqual([]);
});

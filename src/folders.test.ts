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
  'reloading',
  'calibration',
  'chronograph',
  'solution',
  'voice',
  'cabinet',
  'account',
  'load-development',
  'app',
  'testing',
];

/** The rooms of the range-day calibration. Each may import those before it. */
const CALIBRATION = [
  'ledger',
  'document-parts.ts',
  'profiles',
  'range-day',
  'shots',
  'proposals',
  'calibration.ts',
  'screens',
].map((room) => `calibration/${room}`);

/** The same for the largest subject. */
const LOAD_DEVELOPMENT = [
  'model/values',
  'model/records',
  'model/plans',
  'model/runs',
  'model/evidence',
  'model/analysis',
  'model/accepted-load',
  'kinds',
  'archive',
  'store/tables',
  'store/queue',
  'store/saves',
  'store/plan-commits',
  'store/sync',
  'store/restore',
  'store',
  'templates',
  'plan-editor',
  'run-editor',
  'documents/targets',
  'capture',
  'intake',
  'documents',
  'audit',
  'commands',
  'sync',
  'restore',
  'workflow',
  'workbench',
  'load-development.ts',
  'screens',
].map((room) => `load-development/${room}`);

/** The two tables that name every subject: what the document holds, and who describes it. */
const TABLES = ['document/local-data.ts', 'document/parts.ts'];

const files = readdirSync(__dirname, { recursive: true, encoding: 'utf8' })
  .map((file) => file.replaceAll('\\', '/'))
  .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$|\/testing\//.test(file) && file.includes('/'));

/** A file's place in the order. The innermost folder counts: "store/sync" before "store". */
function placeIn(order: readonly string[], file: string): number {
  const folders = order.filter((folder) => `${file}/`.startsWith(`${folder}/`));
  return order.indexOf(folders.sort((a, b) => b.length - a.length)[0] ?? '');
}

function importsOf(file: string): string[] {
  const paths = readFileSync(join(__dirname, file), 'utf8').matchAll(/from '(\.[^']+)'/g);
  return [...paths].map(([, path = '']) =>
    relative(__dirname, join(__dirname, dirname(file), path)).replaceAll('\\', '/'),
  );
}

test.each([
  ['the house', '', ORDER],
  ['the calibration', 'calibration/', CALIBRATION],
  ['load development', 'load-development/', LOAD_DEVELOPMENT],
])('folders of %s import one another in one direction only', (_, part, order) => {
  const own = files.filter((file) => file.startsWith(part));
  const unplaced = own.filter((file) => placeIn(order, file) < 0);
  expect(unplaced, 'A new folder needs its place in the order.').toEqual([]);
  const backwards = own
    .filter((file) => !TABLES.includes(file))
    .flatMap((file) =>
      importsOf(file)
        .filter((path) => placeIn(order, path) > placeIn(order, file))
        .map((path) => `${file} imports ${path}`),
    );
  expect(backwards).toEqual([]);
});

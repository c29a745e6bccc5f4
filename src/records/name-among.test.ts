/*
 * Checks when a load's name gets its charge appended, by naming each load of one list among all
 * the others.
 */
import { expect, test } from 'vitest';
import { nameAmong } from './name-among';
import type { LoadProfile } from './record-types';

test('loads are called by their charge, too, where their name tells another one or isn’t theirs alone', () => {
  const loads = [
    ['Match 175', 'r1', 43.5],
    ['Match 175', 'r1', 43.8],
    ['Match 175', 'r1', 0],
    ['Match 175', 'r2', 43.8],
    ['Hunter', 'r1', 42],
    ['Varmint · Winter ladder', 'r1', 41],
    ['Varmint', 'r1', 41.5],
    ['Varmint · 40 gr', 'r1', 40],
    ['Elk 40 gr', 'r1', 41.5],
    ['140', 'r1', 42.1],
    ['140 (imported)', 'r3', 41.4],
    ['140 (imported 2)', 'r4', 42.6],
  ].map(([name, rifleId, powderChargeGrains], i) => ({ id: `${i}`, name, rifleId, powderChargeGrains }));
  const all = loads as unknown as LoadProfile[];
  // The same name under another rifle stays bare, as does a charge of 0 or one the name already
  // ends with. “Varmint · Winter ladder” shares “Varmint” up to the dot, so both get theirs.
  // Imported loads count as namesakes across rifles.
  expect(all.map((load) => nameAmong('load', load, { loads: all }))).toEqual([
    'Match 175 (43.5\u00a0gr)',
    'Match 175 (43.8\u00a0gr)',
    'Match 175',
    'Match 175',
    'Hunter',
    'Varmint · Winter ladder (41\u00a0gr)',
    'Varmint (41.5\u00a0gr)',
    'Varmint · 40 gr',
    'Elk 40 gr (41.5\u00a0gr)',
    '140 (42.1\u00a0gr)',
    '140 (imported) (41.4\u00a0gr)',
    '140 (imported 2) (42.6\u00a0gr)',
  ]);
});

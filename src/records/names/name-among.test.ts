/*
 * Calls nameAmong for each load of a small list and compares what stands in brackets behind the
 * names. The first test covers the charge, the second what is added when name and charge are both
 * equal, and the third the rifle. Only the third passes rifles, so the others can never show one.
 */
import { expect, test } from 'vitest';
import type { LoadProfile, RifleProfile } from '../record-types';
import { nameAmong } from './name-among';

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
  // The load with charge 0 has nothing to tell, and the one of r2 has no namesake on its own
  // rifle, so both stay plain. “Varmint · 40 gr” ends with its own charge already, while “Elk 40
  // gr” holds 41.5 and has to say so. The imported loads count as namesakes of “140” although
  // their rifles differ.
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

test.each<[string, object, string[]]>([
  ['velocity', { muzzleVelocityFps: 2600 }, ['45 gr · 2700 fps', '45 gr · 2600 fps']],
  ['coefficient', { bcG7: 0.25 }, ['45 gr · G7 0.243', '45 gr · G7 0.250']],
  [
    'day on which they were added',
    { createdAt: '2026-05-02' },
    ['45 gr · added 2026-05-01', '45 gr · added 2026-05-02'],
  ],
])('loads of one name and charge are told apart by their %s', (_, change, told) => {
  // Rifle, name and 45 gr are the same in both, so the charge is shown but can't separate them:
  // the one member that each row changes has to follow it.
  const load = {
    ...{ id: 'one', name: 'Round load 168', rifleId: 'r1', powderChargeGrains: 45 },
    ...{ muzzleVelocityFps: 2700, bcG7: 0.243, createdAt: '2026-05-01' },
  };
  const loads = [load, { ...load, id: 'other', ...change }] as unknown as LoadProfile[];
  const names = loads.map((each) => nameAmong('load', each, { loads }).replaceAll('\u00a0', ' '));
  expect(names).toEqual(told.map((each) => `Round load 168 (${each})`));
});

test('a load that is named without its rifle beside it says that where another rifle has one of its name', () => {
  const rifles = ['Sako', 'Mauser'].map((name) => ({ id: name, name })) as RifleProfile[];
  const loads = [
    ['Match', 'Sako', 44],
    ['Match', 'Mauser', 47],
    ['Match', 'Mauser', 48],
    ['Hunter', 'Mauser', 46],
  ].map(([name, rifleId, powderChargeGrains], i) => ({ id: `${i}`, name, rifleId, powderChargeGrains }));
  const all = loads as unknown as LoadProfile[];
  // The Sako has one Match, so its rifle is enough; the Mauser has two and needs the charge as
  // well. No other rifle has a Hunter.
  expect(all.map((load) => nameAmong('load', load, { loads: all, rifles }))).toEqual([
    'Match (Sako)',
    'Match (Mauser · 47\u00a0gr)',
    'Match (Mauser · 48\u00a0gr)',
    'Hunter',
  ]);
});

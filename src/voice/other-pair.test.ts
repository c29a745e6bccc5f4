/*
 * Checks which other rifle or load a command names while the first pair is in use, and that
 * ordinary talk of distance and wind names none.
 */
import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../document/defaults';
import { otherPairNamed } from './other-pair';

/**
 * The loads called "600" and "10" are there to be mistaken for a distance or a wind speed. "Spare"
 * has two loads, so naming that rifle alone settles no load, while "Range Creedmoor" has one,
 * which comes with it.
 */
const document = {
  ...createDefaultData(),
  rifles: [
    { ...exampleRifle, name: 'Match 308', caliber: '.308 Winchester' },
    { ...exampleRifle, id: 'rifle-2', name: 'Range Creedmoor', caliber: '6.5 Creedmoor' },
    { ...exampleRifle, id: 'rifle-3', name: 'Spare' },
  ],
  loads: [
    { ...exampleLoad, cartridge: '.308 Winchester', name: '175 match' },
    { ...exampleLoad, id: 'load-2', name: '168 plinker' },
    { ...exampleLoad, id: 'load-3', rifleId: 'rifle-2', name: '140 match' },
    { ...exampleLoad, id: 'load-4', rifleId: 'rifle-3', name: '600' },
    { ...exampleLoad, id: 'load-5', rifleId: 'rifle-3', name: '10' },
  ],
  activeRifleId: exampleRifle.id,
  activeLoadId: exampleLoad.id,
};

test.each<[said: string, name?: string, loadId?: string]>([
  ['600 metres'],
  ['600 metres with the 308, wind 10 km/h from 3'],
  ['600 metres with 10 km/h wind from 3'],
  ['600 metres on the range, with the 175 match'],
  ['168 plinker, 600 metres', '168 plinker', 'load-2'],
  ['600 metres with the one sixty eight', '168 plinker', 'load-2'],
  ['600 metres with the Creedmoor', 'Range Creedmoor', 'load-3'],
  ['600 metres using the 6.5', 'Range Creedmoor', 'load-3'],
  ['Skiet 600 meter met die Creedmoor', 'Range Creedmoor', 'load-3'],
  ['Spare, 600 metres', 'Spare'],
])('"%s" names %s', (said, name, loadId) => {
  const other = otherPairNamed(said, document);
  // Rows without a name expect undefined twice, which is what the optional chaining gives when no
  // pair is found.
  expect([other?.name, other?.load?.id]).toEqual([name, loadId]);
});

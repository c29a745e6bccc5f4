/*
 * Checks which load a note on rounds points to when it is written under the Sauer load. Each note
 * goes through loadsNamedInstead with one made-up account, and only the first load returned
 * counts, so the cases cover the order as well as the match.
 */
import { expect, test } from 'vitest';
import type { LocalData } from '../../document/local-data';
import type { LoadProfile } from '../record-types';
import { loadsNamedInstead } from './whose-rounds';

const RIFLES = [
  { id: 'sauer', name: 'Sauer 100', caliber: '.308 Winchester' },
  { id: 'creed', name: 'Creed', caliber: '6.5 Creedmoor' },
  { id: 'match', name: 'Match rifle', caliber: '.30-06 Springfield' },
];
const load = (id: string, rifleId: string, name: string, bullet: string, bulletWeightGrains = 140) =>
  ({ id, rifleId, name, bullet, bulletWeightGrains, powder: 'Kestrel 40', brass: 'Lapua' }) as LoadProfile;
const LOADS = [
  load('own', 'sauer', 'Declan 168', 'Norrby HPBT'),
  load('hunting', 'sauer', 'Hunting', 'Norrby SP'),
  load('elr', 'creed', 'Paper', 'Vela 140 ELR'),
  load('varmint', 'creed', 'Foxes 120', 'Vela 120 Varmint', 120),
  load('long', 'match', 'Springfield 200', 'Norrby 200', 200),
].map((each) => ({ ...each, cartridge: RIFLES.find(({ id }) => id === each.rifleId)!.caliber }));
/**
 * The last load used for the Creed is the varmint one, so a note that names just that rifle or its
 * cartridge gives it first. "140 ELR for the Creedmoor" fits the other bullet, which moves that
 * load ahead.
 */
const ACCOUNT = { rifles: RIFLES, loads: LOADS, lastLoads: { creed: 'varmint' } } as unknown as LocalData;

test.each([
  ['Creed 13 Jan', 'varmint'],
  ['Vela 140 ELR for Creed', 'elr'],
  ['140 ELR for the Creedmoor', 'elr'],
  ['6.5 creedmoor', 'varmint'],
  ['foxes 120, January', 'varmint'],
  ['30-06', 'long'],
  // What says nothing of another rifle, or of this one, too.
  ['for the match on Saturday', undefined],
  ['hunting, 13 Jan', undefined],
  ['Lapua brass', undefined],
  ['Declan 168, not for the Creed', undefined],
  ['Sauer and Creed', undefined],
  ['308 from the Creedmoor bench', undefined],
  ['A', undefined],
])('“%s” names the rounds of %s', (words, id) => {
  // An empty result reads as undefined here.
  expect(loadsNamedInstead(words, LOADS[0]!, ACCOUNT)[0]?.id).toBe(id);
});

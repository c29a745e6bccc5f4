import { expect, test } from 'vitest';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import { normalizeData } from '../document/normalize';
import { misfitsOfRifle, withRifle } from './active-pair';
import type { LoadProfile, RifleProfile } from './record-types';

const tikka = { id: 'r1', name: 'Tikka', caliber: '6.5 Creedmoor' } as RifleProfile;
const match = { id: 'l1', name: 'Match', rifleId: 'r1', cartridge: '6.5 CM' } as LoadProfile;
const trashed = { ...match, cartridge: '', trashedAt: '2026-05-01T08:00:00.000Z' };

test.each<[rifle: RifleProfile, loads: LoadProfile[], title: string | undefined, wayOut?: string]>([
  [{ ...tikka, caliber: 'Unknown caliber' }, [match], 'Tikka has no caliber yet', 'enter its caliber.'],
  [tikka, [{ ...match, cartridge: ' ' }], 'Match has no cartridge yet', "takes over the rifle's chambering."],
  [tikka, [{ ...match, cartridge: '.308 Win' }], 'Match does not fit Tikka', 'say so there.'],
  [tikka, [match], undefined],
  [tikka, [trashed, { ...match, rifleId: 'r2' }], undefined],
])('what keeps %j from being shot with %j', (rifle, loads, title, wayOut) => {
  const [misfit] = misfitsOfRifle({ rifles: [rifle], loads }, 'r1');
  expect(misfit?.title).toBe(title);
  if (wayOut) expect(misfit?.message).toContain(wayOut);
});

test('each load that a rifle’s new cartridge has put out of use is named, and a missing caliber once', () => {
  const loads = ['Match', 'Hunt'].map((name) => ({ ...match, id: name, name }));
  const toMend = (caliber: string) =>
    misfitsOfRifle({ rifles: [{ ...tikka, caliber }], loads }, 'r1').map((misfit) => misfit.toMend.id);
  expect(toMend('.308 Win')).toEqual(['Match', 'Hunt']);
  expect(toMend('Unknown caliber')).toEqual(['r1']);
});

test.each<[loads: LoadProfile[], last: string, inUse: string]>([
  [[match], '', 'l1'],
  [[match, { ...match, id: 'l2', cartridge: '.308 Win' }, { ...match, id: 'l3', rifleId: 'r2' }], '', 'l1'],
  [[match, { ...match, id: 'l2' }], '', ''],
  [[match, { ...match, id: 'l2' }], 'l2', 'l2'],
  [[match, { ...match, id: 'l2' }, { ...trashed, id: 'l4' }], 'l4', ''],
  [[{ ...match, cartridge: '.308 Win' }], 'l1', ''],
])(
  'with a rifle comes the load that it had last, or else its only one that fits: %j',
  (loads, last, inUse) => {
    const document = {
      rifles: [tikka],
      loads,
      activeRifleId: 'r2',
      activeLoadId: 'l3',
      lastLoads: { r1: last },
    } as unknown as LocalData;
    expect(withRifle(document, 'r1')).toMatchObject({ activeRifleId: 'r1', activeLoadId: inUse });
  },
);

test('whoever goes to another rifle and back goes on with the load that was in use', () => {
  const rifles = ['r1', 'r2'].map((id) => ({ ...tikka, id }));
  const loads = ['l1', 'l2', 'l3', 'l4'].map((id, i) => ({ ...match, id, rifleId: i < 2 ? 'r1' : 'r2' }));
  const inUse = (document: object) => normalizeData(document);
  const begun = inUse({ ...createDefaultData(), rifles, loads, activeRifleId: 'r1', activeLoadId: 'l2' });
  const there = inUse({ ...withRifle(begun, 'r2'), activeLoadId: 'l3' });
  const back = inUse(withRifle(there, 'r1'));
  expect(back.activeLoadId).toBe('l2');
  expect(withRifle(back, 'r2').activeLoadId).toBe('l3');
});

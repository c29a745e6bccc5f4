import { expect, test } from 'vitest';
import type { LocalData } from '../document/local-data';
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

test.each<[loads: LoadProfile[], inUse: string]>([
  [[match], 'l1'],
  [[match, { ...match, id: 'l2', cartridge: '.308 Win' }, { ...match, id: 'l3', rifleId: 'r2' }], 'l1'],
  [[match, { ...match, id: 'l2' }], ''],
  [[{ ...match, cartridge: '.308 Win' }], ''],
])('with a rifle comes its only load that fits: %j', (loads, inUse) => {
  const document = {
    rifles: [tikka],
    loads,
    activeRifleId: 'r2',
    activeLoadId: 'l3',
  } as unknown as LocalData;
  expect(withRifle(document, 'r1')).toMatchObject({ activeRifleId: 'r1', activeLoadId: inUse });
});

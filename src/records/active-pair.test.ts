import { expect, test } from 'vitest';
import { misfitOfRifle } from './active-pair';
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
  const misfit = misfitOfRifle({ rifles: [rifle], loads }, 'r1');
  expect(misfit?.title).toBe(title);
  if (wayOut) expect(misfit?.message).toContain(wayOut);
});

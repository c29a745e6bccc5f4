import { expect, test } from 'vitest';
import type { ChronographSession } from './chronograph-session';
import { rifles } from './document-parts';
import { formerBarrelDoubt } from './former-values';
import { velocityGap } from './provenance';
import type { LoadProfile, RifleProfile } from './record-types';
import { normalizeRifles } from './repair/rifle';

const [rifle] = normalizeRifles([
  { id: 'r', caliber: 'Karoo 6', barrelLengthMm: 610, updatedAt: '2026-05-01T00:00:00.000Z' },
]) as [RifleProfile];

const withBarrel = (before: RifleProfile, componentId: string, updatedAt: string, barrelLengthMm = 610) => {
  const componentAttachments = [{ role: 'barrel', componentId, attachedAt: updatedAt }];
  return rifles.edited!([before], [{ ...before, barrelLengthMm, componentAttachments, updatedAt }])[0]!;
};
const measured = (createdAt: string, members: object = {}) =>
  [{ id: 's', loadId: 'l', meanFps: 2700, createdAt, ...members }] as unknown as ChronographSession[];

test('a velocity is that of the barrel that it was measured with', () => {
  const first = withBarrel(rifle, 'first', '2026-05-02T12:00:00.000Z');
  const second = withBarrel(first, 'second', '2026-05-10T12:00:00.000Z');
  const again = withBarrel(second, 'first', '2026-05-20T12:00:00.000Z');
  const shorter = withBarrel(again, 'first', '2026-05-25T12:00:00.000Z', 510);
  const OTHER = 'measured with another barrel';
  const gapOf = (sessions: ChronographSession[]) =>
    [first, second, again, shorter].map((each) =>
      velocityGap({ loadId: 'l', muzzleVelocityFps: 2700 }, sessions, each),
    );
  expect(gapOf(measured('2026-05-01T12:00:00.000Z'))).toEqual([undefined, OTHER, undefined, OTHER]);
  expect(gapOf(measured('2026-05-15T12:00:00.000Z')).slice(1)).toEqual([undefined, OTHER, OTHER]);
  // Imported later than it was shot.
  const late = measured('2026-05-15T12:00:00.000Z', { facts: { firedOn: '2026-05-08' } });
  expect(gapOf(late).slice(1)).toEqual([OTHER, undefined, OTHER]);
  expect(gapOf([])).toEqual(Array(4).fill('never measured'));
});

test('whoever chooses another barrel of the same length hears that its velocities have to be measured', () => {
  const first = withBarrel(rifle, 'first', '2026-05-02T12:00:00.000Z');
  const second = withBarrel(first, 'second', '2026-05-10T12:00:00.000Z');
  const load = { rifleId: 'r', cartridge: 'Karoo 6', muzzleVelocityFps: 2700 } as LoadProfile;
  expect(formerBarrelDoubt(second, first, [load])?.message).toMatch(/another barrel .* measure again/);
  expect(formerBarrelDoubt(first, rifle, [load])).toBeUndefined();
});

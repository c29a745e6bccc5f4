import { expect, test } from 'vitest';
import type { ChronographSession } from './chronograph-session';
import { loads } from './document-parts';
import { formerVelocityDoubt } from './former-values';
import { resolveLoadProfileProvenance, velocityGap } from './provenance';
import type { LoadProfile } from './record-types';
import { normalizeLoads } from './repair/load';

const [measured] = normalizeLoads(
  [
    {
      id: 'l',
      rifleId: 'r',
      bullet: 'Fielding Match',
      bulletWeightGrains: 140,
      powder: 'Harrier Lot 1',
      powderChargeGrains: 41.4,
      muzzleVelocityFps: 2720,
      createdAt: '2026-05-01T12:00:00.000Z',
      updatedAt: '2026-05-01T12:00:00.000Z',
    },
  ],
  [],
) as [LoadProfile];

const sessions = [
  {
    id: 's',
    loadId: 'l',
    source: 'csv',
    fileName: 'july.csv',
    meanFps: 2720,
    createdAt: '2026-05-01T13:00:00.000Z',
    appliedVelocity: { appliedFps: 2720, appliedAt: '' },
  },
] as unknown as ChronographSession[];

test('a velocity belongs to the charge that it was measured with, however small the steps away from it', () => {
  let load = measured;
  let day = 1;
  const question = /^2720 fps was the velocity with 41\.4 gr Harrier Lot 1\./;
  const said = (change: Partial<LoadProfile>) => {
    const doubt = formerVelocityDoubt(2720, { ...load, ...change }, load)?.message;
    day++;
    const updatedAt = `2026-05-0${day}T12:00:00.000Z`;
    [load] = loads.edited!([load], [{ ...load, ...change, updatedAt }]) as [LoadProfile];
    const { badge } = resolveLoadProfileProvenance(load, sessions, undefined).muzzleVelocity;
    return { doubt, badge, gap: velocityGap(load, sessions, undefined) };
  };
  const own = { doubt: undefined, badge: 'MEASURED / APPLIED · CSV IMPORT · july.csv', gap: undefined };
  const other = {
    doubt: undefined,
    badge: 'MEASURED WITH 41.4 gr Harrier Lot 1 · CSV IMPORT · july.csv',
    gap: 'measured with another recipe',
  };
  expect(said({ powder: 'Harrier Lot 7' })).toEqual(own);
  expect(said({ powderChargeGrains: 41.7 })).toEqual(own);
  expect(said({ powderChargeGrains: 42 })).toEqual({ ...other, doubt: expect.stringMatching(question) });
  // Whoever has kept it isn't asked again.
  expect(said({ notes: 'Flat' })).toEqual(other);
  expect(said({ powder: 'Kestrel' }).doubt).toMatch(question);
  expect(said({ powder: 'Harrier', powderChargeGrains: 41.5 })).toEqual(own);
});

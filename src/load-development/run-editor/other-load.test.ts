/*
 * Checks when a chronograph session counts as fired with another load than the run's. Each row
 * pairs a saved load with what its session says, and `isOfOtherLoad` weighs bullet and powder
 * first; charge matters only once the session's mean was applied as the load's velocity.
 */
import { expect, test } from 'vitest';
import type { LoadProfile } from '../../records/record-types';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { charge, projectile } from '../model/testing/plan-fixture';
import { isOfOtherLoad } from './other-load';

const bullet = { bullet: projectile.model, bulletWeightGrains: projectile.weightGrains };
const HANDLOAD = { ...bullet, powder: 'N 140', powderChargeGrains: 41.2 };
/**
 * An empty powder and a charge of 0 mean unknown, so neither is compared.
 */
const FACTORY = { ...HANDLOAD, powder: '', powderChargeGrains: 0 };
const APPLIED = { appliedVelocity: { previousFps: 0, appliedFps: 2541 } };

// 39 gr differs from both charges of the run, yet tells against the load only with `APPLIED`. The
// nickname passes because a load known to have the run's bullet is also compared with itself.
test.each<[string, Partial<LoadProfile>, object, isOfProjectile: boolean, isOther: boolean]>([
  ['the load that is developed', HANDLOAD, {}, true, false],
  ['the same with another charge', { ...HANDLOAD, powderChargeGrains: 39 }, {}, true, false],
  [
    'a load whose velocity they are, of another charge',
    { ...HANDLOAD, powderChargeGrains: 39 },
    APPLIED,
    true,
    true,
  ],
  ['a load whose velocity they are, of a charge of the run', HANDLOAD, APPLIED, true, false],
  ['a load with another powder', { ...HANDLOAD, powder: 'N 150' }, {}, true, true],
  ['a load with another bullet', { ...FACTORY, bullet: 'Heron', bulletWeightGrains: 123 }, {}, false, true],
  ['a load of which nothing else is known', FACTORY, {}, false, false],
  ['the same once it has their velocity', FACTORY, APPLIED, false, true],
  ['the developed bullet under a nickname', { ...HANDLOAD, bullet: 'My blue ones' }, {}, true, false],
])('rounds of %s', (_, load, said, isOfProjectile, isOther) => {
  // One matching charge is enough: 41.2 is among these.
  const rounds = ['40.8', '41.2'].map((grains) => ({ powder: 'Kestrel N 140', charge: charge(grains) }));
  const session = { id: 'session', loadId: 'load', ...said } as unknown as ChronographSession;
  const loaded = { projectile, rounds };
  expect(isOfOtherLoad(session, load as LoadProfile, loaded, isOfProjectile)).toBe(isOther);
});

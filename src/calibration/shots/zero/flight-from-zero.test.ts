/*
 * Checks which zero an earlier shot is counted from once the scope was put on, zeroed anew or
 * knocked. Two tests hand formerZero a single shot and a hand-made document, with the order of
 * events given in minutes. The last one fires whole groups through a shooter and asks
 * learnedMisses what is left to correct.
 */
import { expect, test } from 'vitest';
import { exampleRifle } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import { at, load, shot } from '../../testing/ledger-fixture';
import { createShooter } from '../../testing/outing';
import { learnedMisses } from '../learned/learned-miss';
import { formerZero } from './flight-from-zero';
import { withWordOnZero } from './word-on-zero';

/**
 * The component id is the same for each rifle made here, so two of them hold one scope at
 * different times.
 */
const withScope = (id: string, minute: number) => ({
  ...exampleRifle,
  id,
  componentAttachments: [{ componentId: 'scope', role: 'scope', attachedAt: at(minute) }],
});

test('a shot counts from where its scope was put on last, and not from a zero that was said before', () => {
  const rifle = withScope(exampleRifle.id, 15);
  const word = { rifleId: rifle.id, loadId: load.id, zeroDistanceM: 100, isNew: true };
  // The replaced word of minute 5 is older than the shot at 20, but the scope came on at 15, in
  // between, so that word can't vouch for this zero.
  const zeroings = [{ ...word, at: at(30), replaced: [{ ...word, at: at(5) }] }];
  const fired = shot('shot', 400, { usedAt: at(20) });
  const ofScope = { ...fired, snapshot: { ...fired.snapshot, rifle } };
  const document = { ...createDefaultData(), rifles: [withScope('other', 10), rifle], zeroings };
  expect(formerZero(document, ofScope)).toMatchObject({
    at: expect.stringContaining(at(15)),
    isSure: false,
  });
});

test.each([
  ['another rifle', [], true],
  ['another rifle with that scope, but not surely', withScope('other', 30).componentAttachments, false],
])('the first zero of a rifle’s only load is known beside %s', (_, componentAttachments, isSure) => {
  const rifle = withScope(exampleRifle.id, 15);
  // Said at 40, after the shot at 20, this new zeroing ends the first zero; that one is then sure
  // without a word, unless the scope may be shared.
  const word = { rifleId: rifle.id, loadId: load.id, zeroDistanceM: 100, isNew: true, at: at(40) };
  const fired = shot('shot', 400, { usedAt: at(20) });
  const ofScope = { ...fired, snapshot: { ...fired.snapshot, rifle } };
  const rifles = [{ ...rifle, id: 'other', componentAttachments }, rifle];
  const document = { ...createDefaultData(), rifles, loads: [load], zeroings: [word] };
  expect(formerZero(document, ofScope)).toMatchObject({ isSure });
});

test('a scope that was knocked after a far group had hit, and zeroed since, asks nothing more of that distance', () => {
  let minute = -60;
  // Each call is a minute later than the last, starting 59 minutes ago, so results keep the order
  // in which they were entered.
  const now = () => new Date(Date.now() + ++minute * 60_000).toISOString();
  const shooter = createShooter({ now, conditions: { windSpeedKmh: 0 } });
  shooter.load = { ...shooter.load, muzzleVelocityTemperatureC: 15 };
  for (const [distanceM, impactVertical] of [
    [100, '0'],
    [700, '0'],
    [100, '2.5 high'],
  ] as const)
    shooter.enterResult(shooter.fire(distanceM), { impactVertical, shotCount: '8' });
  const { rifle, load, ledger: calibration } = shooter;
  const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
  // The word comes after all three groups: the hit at 700 still counts from the zero before the
  // knock, where the load had hit too.
  const zeroed = withWordOnZero(document, shooter.calculate(100).solution, true);
  expect(learnedMisses(zeroed, shooter.calculate(700).solution)).toEqual([]);
});

import { expect, test } from 'vitest';
import { exampleLoad } from '../ballistics/testing/firing-solution-examples';
import { quietMiss } from '../calibration/shots/learned/learned-miss';
import { withWordOnZero } from '../calibration/shots/zero/word-on-zero';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import { type SeenByGroup, seenByGroup } from './seen-by-group';

/** A shooter with one load, and what the app knows of both. */
function atRange() {
  const load = { ...exampleLoad, bcG7: 0.172, muzzleVelocityFps: 2820, verified: false };
  const conditions = { temperatureC: 20, windSpeedKmh: 0 };
  const shooter = createShooter({ conditions, load });
  let { zeroings } = createDefaultData();
  const document = () => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger, zeroings },
    ...{ activeRifleId: shooter.rifle.id, activeLoadId: shooter.load.id },
  });
  const solve = (distanceM: number) => shooter.calculate(distanceM).solution;
  return {
    shooter,
    conditions,
    shoot: (distanceM: number, impactVertical: string, shotCount = '3') =>
      shooter.enterResult(shooter.fire(distanceM), { impactVertical, impactHorizontal: '0', shotCount }),
    zero() {
      const since = shooter.now();
      zeroings = withWordOnZero(document(), solve(shooter.rifle.zeroDistanceM), true, { since }).zeroings;
    },
    seen: (distanceM: number) => seenByGroup(document(), solve(distanceM)),
    quiet: (distanceM: number) => quietMiss(document(), solve(distanceM))?.why,
  };
}

test('a group tells of the clicks for such air, about as far as it was shot', () => {
  const { conditions, shoot, seen } = atRange();
  shoot(300, '0', '1');
  expect(seen(300)).toBeUndefined();
  shoot(300, '0');
  expect([200, 300, 350, 600].map(seen)).toEqual(['hit', 'hit', 'hit', undefined]);
  conditions.temperatureC = -10;
  expect(seen(300)).toBeUndefined();
});

test.each<[impactsCm: string[], SeenByGroup]>([
  [['-5.1'], 'low'],
  [['+4.6'], 'high'],
  [['-5.1', '0'], 'hit'],
  // By then, the clicks go by these groups.
  [['-6.5', '-6.5'], 'hit'],
])('after groups at %j cm, the last one says of the clicks: %s', (impactsCm, said) => {
  const { shoot, zero, seen } = atRange();
  zero();
  for (const cm of impactsCm) shoot(300, cm);
  expect(seen(350)).toBe(said);
});

test('once a load has the velocity that its hits ask for, that is no box’s farther out either, in such air', () => {
  const { shooter, conditions, shoot, zero, seen } = atRange();
  zero();
  shoot(500, '-16');
  shooter.load = { ...shooter.load, muzzleVelocityFps: 2730 };
  expect([500, 700].map(seen)).toEqual(['hit', 'nearer']);
  conditions.temperatureC = -10;
  expect(seen(700)).toBeUndefined();
});

test('clicks that go by groups go by no box’s velocity, in whichever air', () => {
  const { conditions, shoot, zero, seen } = atRange();
  zero();
  for (const cm of ['-28', '-28']) shoot(500, cm);
  expect([600, 900].map(seen)).toEqual(['hit', 'nearer']);
  conditions.temperatureC = 38;
  expect(seen(600)).toBe('hit');
});

test.each<[string, hits: [distanceM: number, impactCm: string, shotCount: string][], askedAtM: number]>([
  [
    'one shot at that distance',
    [
      [400, '0', '3'],
      [700, '+25', '1'],
    ],
    700,
  ],
  [
    'a miss at the zero that may still hold',
    [
      [500, '-10', '3'],
      [100, '+3.5', '5'],
    ],
    350,
  ],
])('clicks that go high by %s are not said to go low', (_, hits, askedAtM) => {
  const { shoot, zero, seen } = atRange();
  zero();
  for (const hit of hits) shoot(...hit);
  expect(seen(askedAtM)).toBe('high');
});

test('a group that hit low still says so once the scope was zeroed again', () => {
  const { shoot, zero, seen } = atRange();
  zero();
  shoot(300, '-5.1');
  shoot(100, '+5', '3');
  zero();
  expect(seen(350)).toBe('low');
});

test('a group that is no chance, and asks for no clicks by itself, is told where it was shot', () => {
  const { shoot, zero, quiet } = atRange();
  zero();
  shoot(300, '-5.1');
  expect(quiet(300)).toMatch(/^One such group asks for no other clicks yet/);
});

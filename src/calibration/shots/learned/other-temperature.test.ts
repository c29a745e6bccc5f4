import { expect, test } from 'vitest';
import { clickRadians } from '../../../ballistics/angles';
import type { Environment } from '../../../ballistics/environment/environment';
import { createDefaultData } from '../../../document/defaults';
import { createShooter, impactCm } from '../../testing/outing';
import { missText } from '../shot-texts';
import { quietMiss } from './learned-miss';
import { repeatedMiss } from './repeated-miss';
import { leastToDial } from './told-miss';

/** Usual powder, in fps for each degree Celsius. */
const FASTER = 1.6;
const MEASURED_AT_C = 10;

/** Her velocity is right where it was measured: the powder alone makes it another one elsewhere. */
function shotAt(temperaturesC: readonly number[], distancesM: readonly number[]) {
  const conditions: Partial<Environment> = { windSpeedKmh: 0 };
  const shooter = createShooter({ conditions });
  const loadAt = (temperatureC: number) => ({
    ...shooter.load,
    muzzleVelocityFps: shooter.load.muzzleVelocityFps + FASTER * (temperatureC - MEASURED_AT_C),
  });
  for (const temperatureC of temperaturesC) {
    conditions.temperatureC = temperatureC;
    for (const distanceM of distancesM) {
      const shot = shooter.fire(distanceM);
      const dialRad = shot.actualInitialDial.elevationClicks * clickRadians(shot.actualInitialDial);
      const cm = impactCm(dialRad, loadAt(temperatureC), shot.snapshot.environment);
      shooter.enterResult(shot, { impactVertical: `${cm < 0 ? '' : '+'}${cm.toFixed(1)}` });
    }
  }
  /** How far the clicks to dial are from what hits. */
  return (temperatureC: number, distanceM: number) => {
    conditions.temperatureC = temperatureC;
    const { solution } = shooter.calculate(distanceM);
    const miss = repeatedMiss(shooter.ledger, solution, shooter.load);
    const neededCm = impactCm(0, loadAt(temperatureC), solution.inputs.environment);
    const needed = Math.atan(-neededCm / distanceM / 100) / clickRadians(solution.inputs);
    const dialled = miss?.neededClicks ? leastToDial(miss.neededClicks, miss.side) : solution.elevationClicks;
    const document = {
      ...createDefaultData(),
      ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
    };
    return { document, solution, miss, offClicks: Math.abs(dialled - needed) };
  };
}

test('a group that hit high in the heat asks for other clicks there, and for none in the cold', () => {
  const at = shotAt([34], [900]);
  expect(at(34, 900)).toMatchObject({ miss: { side: 'high' } });
  expect(at(34, 900).offClicks).toBeLessThan(1);
  for (const distanceM of [200, 300, 600, 900]) expect(at(5, distanceM).miss).toBeNull();
});

test.each([
  [34, 5, /hit .* high at 900 m and 34 °C\. Warm powder is faster, and shoots higher: today, that asks/],
  [-14, 20, /hit .* low at 900 m and -14 °C\. Cold powder is slower, and shoots lower: today, that asks/],
])('of a group at %i °C, the page says at %i °C why it asks for nothing', (thenC, nowC, told) => {
  const at = shotAt([thenC], [900]);
  for (const distanceM of [700, 900]) {
    const { document, solution } = at(nowC, distanceM);
    const quiet = quietMiss(document, solution)!;
    expect(`${missText(quiet, true)} ${quiet.why}`).toMatch(told);
  }
});

test.each([
  [15, 'moa', 0.25],
  [15, 'mil', 0.1],
  [10, 'moa', 0.25],
] as const)(
  'a group at %i °C and a velocity measured then ask for the same in any air: %s',
  (thenC, clickUnit, clickValue) => {
    const conditions: Partial<Environment> = { windSpeedKmh: 0, temperatureC: thenC };
    const shooter = createShooter({ conditions });
    const turret = { clickUnit, clickValue, manualClickUnit: clickUnit, manualClickValue: clickValue };
    shooter.rifle = { ...shooter.rifle, ...turret };
    const believed = { ...shooter.load, muzzleVelocityFps: 2870 };
    const measured = { ...believed, muzzleVelocityFps: 2770 };
    shooter.load = believed;
    const shot = shooter.fire(700);
    const dialRad = shot.actualInitialDial.elevationClicks * clickRadians(shot.actualInitialDial);
    const cm = impactCm(dialRad, measured, shot.snapshot.environment, shooter.rifle);
    shooter.enterResult(shot, { impactVertical: cm.toFixed(1) });
    for (const temperatureC of [-10, 5, 20, 35]) {
      conditions.temperatureC = temperatureC;
      shooter.load = measured;
      const { elevationClicks } = shooter.calculate(700).solution;
      shooter.load = believed;
      const miss = repeatedMiss(shooter.ledger, shooter.calculate(700).solution, believed)!;
      expect(Math.abs(leastToDial(miss.neededClicks!, miss.side) - elevationClicks)).toBeLessThanOrEqual(1);
      expect(miss.warmerC).toBeCloseTo(thenC - temperatureC);
    }
  },
);

test('groups of hot and cold days tell how much warmth the load takes up', () => {
  const at = shotAt([34, -12], [500, 900]);
  for (const temperatureC of [-12, 34]) {
    for (const distanceM of [500, 700, 900]) expect(at(temperatureC, distanceM).offClicks).toBeLessThan(2);
  }
  // Between them, the calculated clicks are right.
  for (const distanceM of [500, 700, 900]) expect(at(11, distanceM).offClicks).toBeLessThan(1);
});

/*
 * Checks how misses of hot and cold days carry over to other temperatures. shotAt simulates a load
 * whose velocity changes with the powder's warmth, while the shooter calculates with the fixed
 * velocity of her record. It enters the resulting impacts, and returns a function that compares
 * the clicks to dial at some temperature and distance with those that would hit there.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../ballistics/angles';
import type { Environment } from '../../ballistics/environment/environment';
import { createDefaultData } from '../../document/defaults';
import { createShooter, impactCm } from '../testing/outing';
import { quietMiss } from './learned-miss';
import { repeatedMiss } from './repeated-miss';
import { missText } from './shot-texts';
import { leastToDial } from './told-miss';

/** Usual powder, in fps for each degree Celsius. */
const FASTER = 1.6;
/**
 * Here the simulated and the recorded velocity agree. At 34 °C, the load is 24 × 1.6 = 38.4 fps
 * faster.
 */
const MEASURED_AT_C = 10;

/** Her velocity is right where it was measured: the powder alone makes it another one elsewhere. */
function shotAt(temperaturesC: readonly number[], distancesM: readonly number[]) {
  // Shared by all shots and calculations below: the temperature has to be set in it before each of
  // them. Without wind, only the height matters.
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
      // The dial comes from the recorded velocity, the flight from that of the warm or cold
      // powder; the difference is the miss.
      const cm = impactCm(dialRad, loadAt(temperatureC), shot.snapshot.environment);
      // A negative number brings its own sign, the others need a plus.
      shooter.enterResult(shot, { impactVertical: `${cm < 0 ? '' : '+'}${cm.toFixed(1)}` });
    }
  }
  /** How far the clicks to dial are from what hits. */
  return (temperatureC: number, distanceM: number) => {
    conditions.temperatureC = temperatureC;
    const { solution } = shooter.calculate(distanceM);
    const miss = repeatedMiss(shooter.ledger, solution, shooter.load);
    const neededCm = impactCm(0, loadAt(temperatureC), solution.inputs.environment);
    // With nothing dialled, the impact is the whole drop. If that were 900 cm at 900 m, the angle
    // would be about 0.01 rad, or 100 clicks of 0.1 mil.
    const needed = Math.atan(-neededCm / distanceM / 100) / clickRadians(solution.inputs);
    // Without a miss that names clicks, the calculated ones are what would be dialled.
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
  // At 5 °C, the group shot at 34 °C must not change the clicks, whatever the distance.
  for (const distanceM of [200, 300, 600, 900]) expect(at(5, distanceM).miss).toBeNull();
});

test.each([
  [34, 5, /hit .* high at 900 m and 34 °C\. Warm powder is faster, and shoots higher: today, that asks/],
  [-14, 20, /hit .* low at 900 m and -14 °C\. Cold powder is slower, and shoots lower: today, that asks/],
])('of a group at %i °C, the page says at %i °C why it asks for nothing', (thenC, nowC, told) => {
  const { document, solution } = shotAt([thenC], [900])(nowC, 900);
  const quiet = quietMiss(document, solution)!;
  // The pattern spans both texts: missText tells the hit, and why tells the powder's part in it.
  expect(`${missText(quiet, true)} ${quiet.why}`).toMatch(told);
});

test('groups of hot and cold days tell how much warmth the load takes up', () => {
  const at = shotAt([34, -12], [500, 900]);
  for (const temperatureC of [-12, 34]) {
    // Nothing was shot at 700 m, so its clicks have to come from the groups at 500 and 900 m.
    for (const distanceM of [500, 700, 900]) expect(at(temperatureC, distanceM).offClicks).toBeLessThan(2);
  }
  // Between them, the calculated clicks are right.
  for (const distanceM of [500, 700, 900]) expect(at(11, distanceM).offClicks).toBeLessThan(1);
});

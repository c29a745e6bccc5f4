/*
 * Checks the velocity predictor against a second, independent way of flying the same round, then
 * checks that its one flight past many gates agrees with single flights, and lastly what it
 * returns at the limits of its input. All tests start from one shared round and override what they
 * need.
 */
import { expect, test } from 'vitest';
import { humidAtmosphere } from './atmosphere';
import { standardG7DragModel } from './drag';
import { predictStandardG7VelocityFps, standardG7VelocityPredictor } from './velocity-predictor';

const atmosphere = { temperatureC: 24, stationPressureHpa: 900, relativeHumidityPercent: 17 };
const round = { bcG7: 0.25, muzzleVelocityFps: 2700, atmosphere };

/** The flight in time instead of distance, in steps so small that the plainest method will do. */
function tinyStepVelocityFps(distanceM: number): number {
  const { densityRatio, speedOfSoundMps } = humidAtmosphere(atmosphere);
  // At 823 m/s this is about 1.6 mm of flight, so the first point at or past the distance is close
  // enough to read the speed there.
  const stepS = 2e-6;
  let [x, u, w] = [0, round.muzzleVelocityFps * 0.3048, 0];
  for (;;) {
    const speed = Math.hypot(u, w);
    if (x >= distanceM) return speed / 0.3048;
    const drag = standardG7DragModel.accelerationMps2({
      mach: speed / speedOfSoundMps,
      airRelativeSpeedMps: speed,
      densityRatio,
      bcG7: round.bcG7,
    });
    x += u * stepS;
    // Both parts are set at once, as each needs the old u and w; drag is shared out by their part
    // of the speed.
    [u, w] = [u - ((drag * u) / speed) * stepS, w - (9.80665 + (drag * w) / speed) * stepS];
  }
}

// Less than one 0.5 m step, a whole number of steps, and a last step cut to 0.2 m.
test.each([0.3, 100, 1000.2])('the speed left at %d m', (distanceM) => {
  expect(
    Math.abs(predictStandardG7VelocityFps({ ...round, distanceM }) - tinyStepVelocityFps(distanceM)),
  ).toBeLessThan(0.01);
});

test('one flight past several gates reads what a flight to each gate reads', () => {
  // The repeated 40 needs a step of length zero, 40.2 goes on from the last whole step, and 31
  // lies behind, so the flight starts again from the muzzle.
  const distancesM = [12.3, 40, 40, 40.2, 77.5, 31, 100];
  expect(standardG7VelocityPredictor.predictVelocitiesFps?.({ ...round, distancesM })).toEqual(
    distancesM.map((distanceM) => predictStandardG7VelocityFps({ ...round, distanceM })),
  );
});

test.each([
  ['distance 0', { distanceM: 0, atmosphere: { ...atmosphere, stationPressureHpa: 0 } }, 2700],
  ['no air', { atmosphere: { ...atmosphere, stationPressureHpa: 0 } }, Number.NaN],
  ['a coefficient that stops the bullet', { bcG7: 1e-4 }, Number.NaN],
  ['no coefficient', { bcG7: 0 }, Number.NaN],
  ['no muzzle velocity', { muzzleVelocityFps: Number.NaN }, Number.NaN],
  ['a negative distance', { distanceM: -1 }, Number.NaN],
])('%s', (_, change, velocityFps) => {
  // The change is spread last, so it can replace the 100 m too. toBe also matches NaN with NaN.
  expect(predictStandardG7VelocityFps({ ...round, distanceM: 100, ...change })).toBe(velocityFps);
});

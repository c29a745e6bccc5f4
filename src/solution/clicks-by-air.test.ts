/*
 * Enters groups with a simulated shooter, then compares the clicks that dialledUp gives with those
 * of the bare solution while air, distance, velocity or charge change in small steps. The first
 * test walks through each series in order and looks for clicks that climb back or corrections that
 * jump. The second expects no correction at all after groups of which just the cold one is off.
 */
import { expect, test } from 'vitest';
import type { Environment } from '../ballistics/environment/environment';
import { createShooter } from '../calibration/testing/outing';
import { sidedTextOf } from '../ui/form/sides';
import { dialledUp } from './testing/dialled';

const TENTHS = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
const METRES_PER_FOOT = 0.3048;
const VELOCITY_MS = 829;
const CHARGE_GRAINS = 41.5;

interface Now extends Partial<Environment> {
  distanceM?: number;
  velocityMs?: number;
  chargeGrains?: number;
}

/** Somebody shot groups of five at 8 °C, so high at each distance, and calculates anew on the same day. */
function afterGroups(pressureHpa: number, highCm: Readonly<Record<number, number>>) {
  const then = { temperatureC: 8, pressureHpa, windSpeedKmh: 0 };
  // A copy, since later calls overwrite conditions while then must keep the air in which the
  // groups were shot.
  const conditions: Partial<Environment> = { ...then };
  const shooter = createShooter({ conditions });
  shooter.rifle = { ...shooter.rifle, ...TENTHS };
  const loadOf = (ms: number, powderChargeGrains: number) => ({
    ...shooter.load,
    ...{ bcG7: 0.277, muzzleVelocityFps: ms / METRES_PER_FOOT, powderChargeGrains },
  });
  // Set before the first shot, so that the groups belong to this load: 829 m/s / 0.3048 gives
  // about 2720 fps.
  shooter.load = loadOf(VELOCITY_MS, CHARGE_GRAINS);
  for (const [distanceM, cm] of Object.entries(highCm)) {
    const impactVertical = sidedTextOf(`${cm}`);
    shooter.enterResult(shooter.fire(Number(distanceM)), { impactVertical, shotCount: '5' });
  }
  // Taken once after the last group and put on each solution, so that the changes of a series
  // differ in their conditions and not in their time.
  const calculatedAt = shooter.now();
  const farthestM = Math.max(...Object.keys(highCm).map(Number));
  return ({ distanceM = farthestM, velocityMs = VELOCITY_MS, chargeGrains = CHARGE_GRAINS, ...air }: Now) => {
    // Going back to then first clears what the call before has set: after a step with 900 hPa, one
    // that names only a temperature has the pressure of the groups again.
    Object.assign(conditions, then, air);
    shooter.load = loadOf(velocityMs, chargeGrains);
    const { solution } = shooter.calculate(distanceM);
    const clicks = dialledUp(shooter, { ...solution, calculatedAt });
    return { clicks, added: clicks - solution.elevationClicks };
  };
}

/**
 * Both ends are included, and step may be negative: 1030 to 800 by -10 gives 23 steps and so 24
 * values. Rounding keeps a fraction such as 0.1 from costing the last one.
 */
const steps = (first: number, last: number, step: number): number[] =>
  Array.from({ length: Math.round((last - first) / step) + 1 }, (_, index) => first + index * step);

/** Each goes on to what never asks for more clicks. */
const CHANGES: Readonly<Record<string, readonly Now[]>> = {
  'warmer air': steps(-12, 30, 1).map((temperatureC) => ({ temperatureC })),
  'warmer air, the load being slower than it was said to be': steps(-12, 30, 1).map((temperatureC) => ({
    temperatureC,
    velocityMs: 815,
  })),
  'thinner air': steps(1030, 800, -10).map((pressureHpa) => ({ pressureHpa })),
  'a nearer target': steps(1200, 200, -20).map((distanceM) => ({ distanceM, velocityMs: 815 })),
  'a faster load': steps(800, 850, 2).map((velocityMs) => ({ velocityMs, temperatureC: 14 })),
  'more powder': steps(0, 2, 0.1).map((more) => ({
    chargeGrains: CHARGE_GRAINS + more,
    velocityMs: VELOCITY_MS + 20 * more,
  })),
};

test.each([
  [960, { 1000: 26.6 }],
  [960, { 600: 0, 800: 18.2, 1000: 26.6 }],
  [960, { 500: -10.9, 750: -40.4 }],
  [1013, { 700: 16, 950: 49 }],
] as const)(
  'after groups at %i hPa, [m: cm high] %j, clicks follow air, distance and velocity',
  (hpa, highCm) => {
    const at = afterGroups(hpa, highCm);
    for (const [what, changes] of Object.entries(CHANGES)) {
      const dialled = changes.map((now) => ({ ...at(now), told: `${what}: ${JSON.stringify(now)}` }));
      for (const [index, { clicks, added, told }] of dialled.entries()) {
        // The clicks are held against the lowest of all earlier ones, so a slow climb of one click
        // at a time fails too. For the first change the list is empty, Math.min gives Infinity,
        // and it passes.
        const before = dialled.slice(0, index);
        // Less than a click is no miss: that one comes and goes.
        expect(clicks, told).toBeLessThanOrEqual(Math.min(...before.map((each) => each.clicks)) + 1);
        // Here the neighbour just before counts: the correction may drift far over a series, but
        // not by more than two clicks in one step. The first is compared with itself.
        expect(Math.abs(added - (before.at(-1)?.added ?? added)), told).toBeLessThanOrEqual(2);
      }
    }
  },
);

test('a group in the cold that may be chance where it was shot asks for no clicks at any other distance', () => {
  const conditions: Partial<Environment> = { windSpeedKmh: 0, pressureHpa: 1013 };
  const shooter = createShooter({ conditions });
  shooter.rifle = { ...shooter.rifle, ...TENTHS };
  shooter.load = { ...shooter.load, bcG7: 0.243, muzzleVelocityFps: 2641 };
  for (const [distanceM, temperatureC, impactVertical] of [
    [100, 15, '0'],
    [500, 15, '0'],
    [500, 31, '0'],
    [300, -2, '-3'],
  ] as const) {
    Object.assign(conditions, { temperatureC });
    shooter.enterResult(shooter.fire(distanceM), { impactVertical, shotCount: '5' });
  }
  // Asked both in the air of the cold group and 13 degrees below it, where no group was shot.
  for (const temperatureC of [-15, -2]) {
    Object.assign(conditions, { temperatureC });
    const solutions = [300, 400, 500, 700].map((distanceM) => shooter.calculate(distanceM).solution);
    const calculated = solutions.map(({ elevationClicks }) => elevationClicks);
    expect(solutions.map((solution) => dialledUp(shooter, solution))).toEqual(calculated);
  }
});

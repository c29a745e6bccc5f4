/*
 * Simulates a shooter whose powder gets faster with warmth, while the load's recorded velocity is
 * right at one temperature only. Impacts are computed from that true velocity and entered as
 * results, then the clicks advised in some other air are compared with those that would really
 * hit. The weather lives in one object that is changed in place, so it has to be set before a shot
 * is fired or a solution calculated. Other tests look at the wording: which air a miss is told
 * with, and why it asks for nothing today.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { clickRadians } from '../../../ballistics/angles';
import type { Environment } from '../../../ballistics/environment/environment';
import { createDefaultData } from '../../../document/defaults';
import { nowIso } from '../../../shared/times';
import { createShooter, impactCm } from '../../testing/outing';
import { missText } from '../result-texts';
import { withWordOnZero } from '../zero/word-on-zero';
import { learnedMisses, quietMiss } from './learned-miss';
import { repeatedMiss } from './repeated-miss';
import { leastToDial } from './told-miss';

// One test below fakes the date; restoring it here also works when that test fails.
afterEach(() => void vi.useRealTimers());

/** Usual powder, in fps for each degree Celsius. */
const USUAL_FASTER = 1.6;

/**
 * What is left out falls back to usual powder, a velocity measured at 10 °C and 1013 hPa in any
 * warmth.
 */
interface Given {
  faster?: number;
  measuredAtC?: number;
  /** Cold days are those in the mountains. */
  pressureAt?: (temperatureC: number) => number;
  now?: () => string;
}

/** Her velocity is right where it was measured: the powder alone makes it another one elsewhere. */
function shotAt(
  temperaturesC: readonly number[],
  distancesM: readonly number[],
  { faster = USUAL_FASTER, measuredAtC = 10, pressureAt = () => 1013, now }: Given = {},
) {
  const conditions: Partial<Environment> = { windSpeedKmh: 0 };
  const shooter = createShooter({ conditions, now });
  // The shooter was given this same object, so changing it in place changes the weather of its
  // next shot or calculation.
  const standIn = (temperatureC: number) =>
    Object.assign(conditions, { temperatureC, pressureHpa: pressureAt(temperatureC) });
  // With the defaults, 34 °C is 24 degrees above the measurement, so the load really flies 38.4
  // fps faster than recorded.
  const loadAt = (temperatureC: number) => ({
    ...shooter.load,
    muzzleVelocityFps: shooter.load.muzzleVelocityFps + faster * (temperatureC - measuredAtC),
  });
  for (const temperatureC of temperaturesC) {
    standIn(temperatureC);
    for (const distanceM of distancesM) {
      const shot = shooter.fire(distanceM);
      const dialRad = shot.actualInitialDial.elevationClicks * clickRadians(shot.actualInitialDial);
      // The dial is the one the shooter got from the recorded velocity, but the flight is that of
      // the true one: the difference is the miss.
      const cm = impactCm(dialRad, loadAt(temperatureC), shot.snapshot.environment);
      // A negative number brings its own sign, so only zero and heights above the aim need the
      // plus.
      shooter.enterResult(shot, { impactVertical: `${cm < 0 ? '' : '+'}${cm.toFixed(1)}` });
    }
  }
  /** How far the clicks to dial are from what hits. */
  return (temperatureC: number, distanceM: number) => {
    // The air has to be set first, since both the calculation and the true flight below are taken
    // from it.
    standIn(temperatureC);
    const { solution } = shooter.calculate(distanceM);
    const miss = repeatedMiss(shooter.ledger, solution, shooter.load);
    const neededCm = impactCm(0, loadAt(temperatureC), solution.inputs.environment);
    // The centimetres are divided by the distance and by 100 to give a slope: a drop of 500 cm at
    // 500 m is 0.01 rad, or 100 clicks of 0.1 mil. The result isn't rounded, so even perfect
    // advice may be off by part of a click.
    const needed = Math.atan(-neededCm / distanceM / 100) / clickRadians(solution.inputs);
    // Where no miss asks for clicks, the shooter dials the calculated ones, and those are judged
    // instead.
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
  // At 5 °C the true velocity is 8 fps below the recorded one, so the high group of the hot day
  // must not lower any clicks there.
  for (const distanceM of [200, 300, 600, 900]) expect(at(5, distanceM).miss).toBeNull();
});

test.each([
  [34, 5, /hit .* high at 900 m and 34 °C\. Warm powder is faster, and shoots higher: today, that asks/],
  [-14, 20, /hit .* low at 900 m and -14 °C\. Cold powder is slower, and shoots lower: today, that asks/],
])('of a group at %i °C, the page says at %i °C why it asks for nothing', (thenC, nowC, told) => {
  const at = shotAt([thenC], [900]);
  // The reason must be given both at the group's own distance and at one where nothing was shot.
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
    // The recorded velocity is 110 fps too high, so the group hits low. The clicks learned from it
    // must match those calculated with the velocity that was really there.
    const believed = { ...shooter.load, muzzleVelocityFps: 2870 };
    const measured = { ...believed, muzzleVelocityFps: 2760 };
    shooter.load = believed;
    const shot = shooter.fire(700);
    const dialRad = shot.actualInitialDial.elevationClicks * clickRadians(shot.actualInitialDial);
    const cm = impactCm(dialRad, measured, shot.snapshot.environment, shooter.rifle);
    shooter.enterResult(shot, { impactVertical: cm.toFixed(1) });
    for (const temperatureC of [-10, 5, 20, 35]) {
      conditions.temperatureC = temperatureC;
      // The calculation uses whichever load the shooter holds, so the measured one is put in for
      // the reference clicks and the believed one put back before the miss is asked for.
      shooter.load = measured;
      const { elevationClicks } = shooter.calculate(700).solution;
      shooter.load = believed;
      const miss = repeatedMiss(shooter.ledger, shooter.calculate(700).solution, believed)!;
      expect(Math.abs(leastToDial(miss.neededClicks!, miss.side) - elevationClicks)).toBeLessThanOrEqual(1);
      // Positive where the group was shot in warmer air than now: 15 °C then and -10 °C now make
      // 25.
      expect(miss.warmerC).toBeCloseTo(thenC - temperatureC);
    }
  },
);

test('groups of hot and cold days tell how much warmth the load takes up', () => {
  // Nothing is shot at 700 m, so the clicks there have to follow from the groups at 500 and 900 m.
  const at = shotAt([34, -12], [500, 900]);
  for (const temperatureC of [-12, 34]) {
    for (const distanceM of [500, 700, 900]) expect(at(temperatureC, distanceM).offClicks).toBeLessThan(2);
  }
  // Between them, the calculated clicks are right.
  for (const distanceM of [500, 700, 900]) expect(at(11, distanceM).offClicks).toBeLessThan(1);
});

const inMountains = (temperatureC: number): number => (temperatureC < 5 ? 815 : 1013);

/** Both on one day. */
function createClockOfToday(): () => string {
  // The count goes up before it is used, so the first time is 59 minutes ago and each later one is
  // a minute after the last. Results thus keep their order though they lie close together.
  const startMs = Date.now() - 3_600_000;
  let minutes = 0;
  return () => new Date(startMs + ++minutes * 60_000).toISOString();
}

test.each([
  [0.9, [22, -5]],
  [1.6, [22, -5]],
  [3.6, [22, -5]],
  [0.9, [-5, 22, 22, 22]],
  [1.6, [-5, 22, 22, 22]],
  [3.6, [-5, 22, 22, 22]],
])(
  'with powder of %d fps for each degree, groups at %j °C leave the clicks of each air as it has shown them',
  (faster, temperaturesC) => {
    // Each row runs four times: with equal or mountain pressure, and with the shooter's usual
    // clock or all within one hour. The velocity is right at 22 °C, so the miss comes from the
    // cold: at 3.6 fps for each degree, 27 degrees cost 97 fps. Three warm groups after the cold
    // one must not wear its clicks away.
    for (const pressureAt of [undefined, inMountains]) {
      for (const now of [undefined, createClockOfToday()]) {
        const at = shotAt(temperaturesC, [823], { faster, measuredAtC: 22, pressureAt, now });
        for (const temperatureC of [-5, 22]) expect(at(temperatureC, 823).offClicks).toBeLessThan(1);
      }
    }
  },
);

test('clicks of a freezing mountain day name its air where other clicks are right, also after another zeroing', () => {
  const at = shotAt([-5], [823], { pressureAt: inMountains });
  const toldAt = (temperatureC: number, isZeroedSince: boolean) => {
    const { document, solution } = at(temperatureC, 823);
    const now = isZeroedSince ? withWordOnZero(document, solution, true) : document;
    // The miss may be told either as one that asks for clicks or as a quiet one, so both are
    // gathered.
    const told = [...learnedMisses(now, solution), quietMiss(now, solution)].filter((miss) => miss !== null);
    return told.map((miss) => missText(miss)).join();
  };
  for (const isZeroedSince of [false, true]) {
    // The group's air is named only where today's differs from it; in the same air the distance is
    // enough.
    expect(toldAt(22, isZeroedSince)).toMatch(/ at 823 m, -5 °C and 815 hPa\.$/);
    expect(toldAt(-5, isZeroedSince)).toMatch(/ at 823 m\.$/);
  }
});

test('a hit of a warm day is no small difference from the clicks of a freezing one', () => {
  // The velocity was measured at 22 °C, so this group hits about where it was aimed, and only the
  // change of air sets its clicks apart from those of -5 °C.
  const at = shotAt([22], [823], { measuredAtC: 22, pressureAt: inMountains });
  const { document, solution } = at(-5, 823);
  const quiet = quietMiss(document, solution)!;
  expect(`${missText(quiet)} ${quiet.why}`).toMatch(
    / at 823 m, 22 °C and 1013 hPa\. The air of now asks for other clicks\.$/,
  );
});

test('groups of a warm valley and of freezing mountains on one day ask for what each air needs', () => {
  // Only the date is faked, so real timers go on running. The shooter's clock reads that date,
  // which keeps both groups on one day.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-02T10:00:00.000Z') });
  // Only exactly -8 °C has mountain pressure: the checks at -5 and 5 °C below are made in the
  // valley's 985 hPa, in which no cold group was shot.
  const pressureAt = (temperatureC: number) => (temperatureC === -8 ? 854 : 985);
  const at = shotAt([25, -8], [600, 800], { faster: 3, measuredAtC: 25, pressureAt, now: nowIso });
  for (const temperatureC of [-8, -5, 5, 25]) expect(at(temperatureC, 800).offClicks).toBeLessThan(1);
});

test.each([
  ['the velocity of then', 2700],
  ['a slower one that was typed since', 2660],
])('the air of groups is told as it was, whatever today is like, with %s', (_, muzzleVelocityFps) => {
  // 58 °F.
  const thenC = 130 / 9;
  // 58 °F is (58 - 32) × 5 / 9 = 14.444… °C, a value that doesn't come out even, and the text has
  // to give it as 14.44.
  const conditions = { windSpeedKmh: 0, temperatureC: thenC };
  const shooter = createShooter({ conditions });
  shooter.load = { ...shooter.load, muzzleVelocityTemperatureC: thenC };
  for (const [distanceM, impactVertical] of [
    [100, '0'],
    [300, '-10'],
    [400, '-13'],
  ] as const)
    shooter.enterResult(shooter.fire(distanceM), { impactVertical, shotCount: '5' });
  // Typing a velocity anew drops the temperature it was measured at, so the load itself no longer
  // tells the warmth of then: it has to come from the groups.
  shooter.load = { ...shooter.load, muzzleVelocityFps, muzzleVelocityTemperatureC: undefined };
  const { rifle, load, ledger: calibration } = shooter;
  const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
  // The document stays the same throughout; only today's air changes, so the warmth told for the
  // groups must not move with it.
  for (const temperatureC of [0, -10, -20]) {
    conditions.temperatureC = temperatureC;
    const [miss] = learnedMisses(document, shooter.calculate(400).solution);
    expect(miss!.warmerC).toBeCloseTo(thenC - temperatureC);
    expect(missText(miss!)).toContain(' 14.44 °C');
  }
});

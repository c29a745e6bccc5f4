/*
 * Shoots groups with one velocity on record, changes the record, and checks what those groups
 * still ask for. askedSince does the work for most cases: it fires a shot at each distance in
 * summer air, enters the impact that the true flight would make, then swaps in the later load and
 * solves again in the later air. What learnedMisses finds for elevation is returned beside the
 * clicks that the true later flight needs. The shots have to come before the swap, since the old
 * velocity is read from their snapshots. The last cases call velocitiesThen directly, with a stub
 * for the chronograph.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../../ballistics/angles';
import { createDefaultEnvironment } from '../../../ballistics/environment/environment';
import { calculateBallistics } from '../../../ballistics/firing-solution';
import { createDefaultData } from '../../../document/defaults';
import type { LoadProfile } from '../../../records/record-types';
import { sidedTextOf } from '../../../ui/form/sides';
import { createShooter, rifle as exampleRifle, impactCm } from '../../testing/outing';
import { learnedMisses } from './learned-miss';
import { velocitiesThen } from './velocity-then';

const MIL = { clickUnit: 'mil', clickValue: 0.1 } as const;
const rifle = { ...exampleRifle, ...MIL, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
const DISTANCES_M = [700, 750, 800, 900];

/** How a load flies, or is said to: metres a second, and its G7. */
type Flight = readonly [ms: number, bcG7?: number];
const fpsOf = (ms: number) => ms / 0.3048;
/**
 * A flight without a G7 gets 0.305, so [838] and [838, 0.305] are the same. 838 m/s is stored as
 * about 2749 fps.
 */
const flying = (load: LoadProfile, [ms, bcG7 = 0.305]: Flight): LoadProfile => ({
  ...load,
  ...{ bcG7, muzzleVelocityFps: fpsOf(ms) },
});

const SUMMER = { temperatureC: 30, pressureHpa: 990, windSpeedKmh: 0 };
const WINTER = { temperatureC: 8, pressureHpa: 1005, windSpeedKmh: 0 };
const FROST = { ...WINTER, temperatureC: -5 };

/** Somebody calculates in another air or with another velocity than on the first of May, when they shot a group at each distance. */
interface Later {
  said: Flight;
  day: string;
  air: typeof SUMMER;
  /** What chronographs have measured, and on which days. */
  sessions?: Readonly<Record<string, number>>;
  /** How warm it was when each velocity of the load was measured. */
  measuredAtC?: number;
}

/** What groups of a hot day ask for since, beside what the load truly needs. */
function askedSince(
  said: Flight,
  truth: Flight,
  later: Later,
  truthLater: Flight,
): { asked: readonly (number | string)[]; needed: number }[] {
  const shooter = createShooter({ conditions: SUMMER });
  shooter.rifle = rifle;
  const load = { ...shooter.load, muzzleVelocityTemperatureC: later.measuredAtC };
  // The shooter dials by what is believed, while the impact below comes from the truth: if both
  // are the same, what is left is less than a click of rounding.
  shooter.load = flying(load, said);
  for (const distanceM of DISTANCES_M) {
    const shot = shooter.fire(distanceM);
    const dialRad = shot.actualInitialDial.elevationClicks * clickRadians(MIL);
    const cm = impactCm(dialRad, flying(load, truth), shot.snapshot.environment, rifle);
    shooter.enterResult(shot, { impactVertical: sidedTextOf(cm.toFixed(1)) });
  }
  // From here on the record says the later velocity, while the ledger keeps shots fired with the
  // earlier one.
  const loadNow = flying(load, later.said);
  const chronographSessions = Object.entries(later.sessions ?? {}).map(([firedOn, ms]) => ({
    ...{ id: firedOn, loadId: load.id, meanFps: fpsOf(ms) },
    ...{ createdAt: `${firedOn}T12:00:00.000Z`, facts: { firedOn } },
  })) as never;
  const document = {
    ...createDefaultData(),
    ...{ rifles: [rifle], loads: [loadNow], calibration: shooter.ledger, chronographSessions },
  };
  return DISTANCES_M.map((targetDistanceM) => {
    const environment = { ...createDefaultEnvironment(), ...later.air, targetDistanceM };
    const solved = calculateBallistics(rifle, loadNow, environment);
    // The day matters as much as the air: it is compared with the day of the shot and with those
    // of the sessions.
    const solution = { ...solved, calculatedAt: `${later.day}T14:00:00.000Z` };
    const miss = learnedMisses(document, solution).find(({ turret }) => turret === 'elevation');
    const needed = calculateBallistics(rifle, flying(load, truthLater), environment).elevationClicks;
    // A miss without a range of clicks still leaves its side here, so an empty list means that no
    // elevation miss was found at all.
    return { asked: miss ? (miss.neededClicks ?? [miss.side]) : [], needed };
  });
}

const BOTH = { '2026-05-01': 838, '2026-12-01': 826 };

// From 838 to 826 m/s is about 39 fps over 22 °C, or 1.8 fps a degree, and to 815 in the frost
// about 75 fps over 35 °C, or 2.2. The cases in summer air change the velocity with no change of
// air, so there warmth can't account for the difference.
test.each<[string, Later]>([
  ['in the cold, as measured', { said: [826], day: '2026-12-01', air: WINTER, sessions: BOTH }],
  [
    'in the frost, as measured',
    { said: [815], day: '2026-12-01', air: FROST, sessions: { ...BOTH, '2026-12-01': 815 } },
  ],
  ['in the cold, as somebody has typed', { said: [826], day: '2026-12-01', air: WINTER }],
  [
    'out of a new barrel that was shot in',
    { said: [850], day: '2026-05-20', air: SUMMER, sessions: { '2026-05-01': 838, '2026-05-20': 850 } },
  ],
  [
    'of another lot, measured on the same day',
    { said: [818], day: '2026-05-01', air: SUMMER, sessions: { '2026-04-30': 838, '2026-05-01': 818 } },
  ],
  [
    'of another lot, both measured on colder days',
    { said: [812], day: '2026-05-20', air: SUMMER, measuredAtC: 22 },
  ],
])('groups that hit say nothing against the clicks for another velocity %s', (_, later) => {
  const asked = askedSince([838], [838], later, later.said).flatMap((each) => each.asked);
  expect(asked).toEqual([]);
});

test('what was shot with a guessed velocity counts with the one that was measured next, though another lot is in use by now', () => {
  // Nothing measured the 838 that was typed, so knownThen takes the first measurement after the
  // shots, 826, which is what they flew with. That explains their misses, and the 806 of the new
  // lot is left alone.
  const sessions = { '2026-05-02': 826, '2026-05-03': 806 };
  const later = { said: [806], day: '2026-05-03', air: SUMMER, sessions } as const;
  expect(askedSince([838], [826], later, later.said).flatMap((each) => each.asked)).toEqual([]);
});

// In the first case the velocity is put right to 818 but the G7 stays at 0.2736 instead of 0.305,
// so the new solution is off and the groups have to say so. In the second, 826 is still on record
// though the air is that of 838 again.
test.each<[string, Flight, Flight, Later]>([
  [
    'a wrong velocity was corrected, beside a G7 that made up for it',
    [840, 0.2736],
    [818],
    { said: [818, 0.2736], day: '2026-05-01', air: SUMMER },
  ],
  [
    'it is summer again, and the record tells of winter',
    [838],
    [838],
    { said: [826], day: '2027-05-01', air: SUMMER, sessions: BOTH },
  ],
])('in air like that of its day, a group tells its clicks: %s', (_, said, truth, later) => {
  for (const { asked, needed } of askedSince(said, truth, later, truth)) {
    const [least, most] = asked as readonly number[];
    expect(most).toBe(least);
    // An empty answer fails here too: undefined minus a number is NaN, which is not within one
    // click.
    expect(Math.abs(least! - needed)).toBeLessThanOrEqual(1);
  }
});

// The velocity dates from 15 April. A former barrel in use until the 20th was the one it was
// measured with, so today's 2662 stands alone; one that was gone by the 10th leaves 2749 possible
// as well.
test.each([
  ['the former barrel', '2026-04-20T08:00:00.000Z', [2662]],
  ['this barrel', '2026-04-10T08:00:00.000Z', [2662, 2749]],
])('a shot may have had the velocity of another day, if that was measured with %s', (_, until, expected) => {
  const shooter = createShooter({ conditions: { temperatureC: 15 } });
  const measured = { muzzleVelocityTemperatureC: 15, velocityAt: '2026-04-15T08:00:00.000Z' };
  shooter.load = { ...shooter.load, ...measured, muzzleVelocityFps: 2749 };
  const former = { part: '', published: '', barrelLengthMm: 600, until };
  shooter.rifle = { ...rifle, barrelLengthMm: 660, formerBarrels: [former] };
  const shot = shooter.fire(800);
  // This replaces the load after the shot and leaves the old object as it was, so the snapshot
  // still says 2749.
  shooter.load = { ...shooter.load, muzzleVelocityFps: 2662 };
  const solution = { ...shooter.calculate(800).solution, calculatedAt: '2026-05-02T14:00:00.000Z' };
  // With no session to ask, the load's own record has to tell how warm it was at the measurement.
  const noSession = { isMeasuredAbout: () => false, measuredAtC: () => null, measuredSince: () => undefined };
  expect(velocitiesThen(solution, shooter.load, shot, noSession)).toEqual(expected);
});

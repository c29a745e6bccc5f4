/*
 * Checks what a zero set at 600 yards does to the elevation clicks once the air differs from that
 * in which it was set. Nearly every test starts from afterGroup, which fires one group with a
 * simulated shooter and wraps rifle, load and ledger in a document; zeroAirOf then reads from that
 * document the air that belongs to the zero. Some tests go through calculateSolution, as the app
 * would, while others hand the air to calculateBallistics themselves and follow it into freshness,
 * shot entry or zeroing advice. The order of time stamps decides several cases, so the clock is
 * faked and moves only when it is told to.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clickRadians } from '../ballistics/angles';
import { createDefaultEnvironment, type Environment } from '../ballistics/environment/environment';
import { calculateBallistics } from '../ballistics/firing-solution';
import { howToZero, missingAtZero } from '../ballistics/missing-at-zero';
import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import { createEmptyCalibrationLedger } from '../calibration/ledger/ledger';
import { enteredHit } from '../calibration/shots/entry/entered-hit';
import { asFiredWithNamed } from '../calibration/shots/entry/fired-with';
import { OF_ITS_LOAD } from '../calibration/shots/entry/other-rounds';
import { zeroQuestion } from '../calibration/shots/entry/zero-question';
import { withWordOnZero } from '../calibration/shots/zero/word-on-zero';
import { zeroAirOf } from '../calibration/shots/zero/zero-air';
import { MEASURED } from '../calibration/testing/measured-entries';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import type { RifleProfile } from '../records/record-types';
import { nowIso } from '../shared/times';
import { sidedTextOf } from '../ui/form/sides';
import { type CalculatePorts, calculateSolution } from './calculate';
import { assessSolutionFreshness } from './freshness';
import { dialledUp } from './testing/dialled';

/**
 * Distances are kept in metres: 600 × 0.9144 = 548.64, and 1000 × 0.9144 = 914.4.
 */
const YARDS_600 = 548.64;
const YARDS_1000 = 914.4;
/**
 * The two airs differ in warmth and pressure but not in humidity. The hill air is hotter and at
 * lower pressure, hence thinner, so a bullet drops less in it on the way to the same target.
 */
const WHEN_ZEROED = { temperatureC: 15, pressureHpa: 1013.25, humidityPct: 50 };
const IN_THE_HILLS = { temperatureC: 32.2, pressureHpa: 846.6, humidityPct: 50 };

// Only Date is faked. Timers and promises stay real, so awaiting calculateSolution needs nobody to
// advance a timer.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T08:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/**
 * Moves the clock on by a minute before reading it, so each stamp is later than the one before and
 * no two events tie.
 */
function now(): string {
  vi.setSystemTime(Date.now() + 60_000);
  return nowIso();
}

/**
 * What separates the cases: where the group was shot, whether its air was measured, and how the
 * rifle's own time stamps lie relative to the shot.
 */
interface Outing {
  shotAtM: number;
  isAirMeasured?: boolean;
  /** Whether the rifle was zeroed just before. */
  isJustZeroed?: boolean;
  /** Or only entered in the app. */
  isJustEntered?: boolean;
}

/** What is known of a rifle that is zeroed at 600 yards, once a group was shot with it. */
function afterGroup({ shotAtM, isAirMeasured = true, isJustZeroed, isJustEntered }: Outing): LocalData {
  // The coefficient given here equals the shooter's true one below, so the air is what the cases
  // vary, and not an error in the load.
  const load = { ...exampleLoad, bulletWeightGrains: 175, muzzleVelocityFps: 2656, bcG7: 0.243 };
  // Listing the temperature among the examples marks it as a value that nobody measured, though
  // the number itself stays 15.
  const unmeasured = { examples: isAirMeasured ? [] : (['temperatureC'] as const), outdated: [] };
  const shooter = createShooter({ load, trueBcG7: 0.243, conditions: WHEN_ZEROED, unmeasured, now });
  // Taken before the shot is fired, so a rifle stamped with it was zeroed or entered first and
  // shot with afterwards.
  const at = now();
  // The rifle has to be replaced before firing, since the shot is to be made with the 600-yard
  // zero. A rifle just entered gets the same moment as createdAt and updatedAt; one just zeroed
  // gets only a new updatedAt.
  shooter.rifle = {
    ...exampleRifle,
    ...{ zeroDistanceM: YARDS_600, sightHeightMm: 45.72 },
    ...((isJustZeroed || isJustEntered) && { updatedAt: at }),
    ...(isJustEntered && { createdAt: at }),
  };
  shooter.enterResult(shooter.fire(shotAtM), { shotCount: '10' });
  return {
    ...createDefaultData(),
    rifles: [shooter.rifle],
    loads: [load],
    activeRifleId: shooter.rifle.id,
    activeLoadId: load.id,
    calibration: shooter.ledger,
  };
}

/**
 * Runs the whole calculation against a document held in memory. An edit replaces the local
 * variable, so latest() returns the edited document while the caller's object stays as it was.
 */
async function clicksOf(document: LocalData, environment: Partial<Environment>): Promise<number> {
  const documents = {
    latest: () => document,
    update(edit: (current: LocalData) => LocalData) {
      document = edit(document);
    },
  };
  const ports = { documents, dialogs: {}, report() {} } as unknown as CalculatePorts;
  const solution = await calculateSolution(ports, {
    environment: { ...document.environment, ...environment },
    announce: false,
  });
  // The solution gives a count and a direction apart; joined into one signed number, 5 clicks DOWN
  // become -5.
  return solution!.elevationClicks * (solution!.elevationDirection === 'DOWN' ? -1 : 1);
}

// The last two columns are the clicks in the hills at 600 and at 1000 yards. If the zero keeps its
// own air, the thin air calls for 5 clicks down at 600 yards; if it counts in today's air, that
// distance needs 0. Both views differ by the same 75 clicks between the distances: from -5 to 70,
// or from 0 to 75.
test.each<[what: string, outing: Outing, there: number, farther: number]>([
  ['that was hit keeps its air', { shotAtM: YARDS_600 }, -5, 70],
  ['has the air of what was shot while it was set', { shotAtM: 300, isJustZeroed: true }, -5, 70],
  ['counts in today’s air after shots of another day', { shotAtM: 300 }, 0, 75],
  ['counts in today’s air once it was entered and shot with', { shotAtM: 300, isJustEntered: true }, 0, 75],
  [
    'counts in today’s air where nobody measured that of its hit',
    { shotAtM: YARDS_600, isAirMeasured: false },
    0,
    75,
  ],
])('a far zero %s', async (_, outing, there, farther) => {
  const document = afterGroup(outing);
  // In the air of the zero itself, 600 yards must come to 0 clicks in every case, whichever air
  // the zero is taken to have.
  expect([
    await clicksOf(document, { ...WHEN_ZEROED, targetDistanceM: YARDS_600 }),
    await clicksOf(document, { ...IN_THE_HILLS, targetDistanceM: YARDS_600 }),
    await clicksOf(document, { ...IN_THE_HILLS, targetDistanceM: YARDS_1000 }),
  ]).toEqual([0, there, farther]);
});

test('clicks are those of before once another air of their far zero is known', async () => {
  const document = afterGroup({ shotAtM: YARDS_600 });
  const [rifle, load] = [document.rifles[0]!, document.loads[0]!];
  const environment = { ...document.environment, ...IN_THE_HILLS, targetDistanceM: YARDS_1000 };
  // The solution is calculated without any air for the zero, while the freshness check is told the
  // known one. That is the state of clicks worked out before the group was entered.
  const reasonsOf = (rifleThen: RifleProfile) =>
    assessSolutionFreshness(
      calculateBallistics(rifleThen, load, environment),
      rifleThen,
      load,
      environment,
      undefined,
      zeroAirOf(document, rifle, load),
    ).reasons;
  expect(reasonsOf(rifle)).toEqual(['air of the zero changed']);
  // With a zero at 100 m the same difference in air gives no reason to call the clicks old.
  expect(reasonsOf({ ...rifle, zeroDistanceM: 100 })).toEqual([]);
});

test('a scope that is zeroed anew has the air of that day, though what was shot then was solved for the former one', () => {
  const document = afterGroup({ shotAtM: YARDS_600 });
  const [rifle, load] = [document.rifles[0]!, document.loads[0]!];
  const environment = { ...document.environment, ...IN_THE_HILLS, targetDistanceM: YARDS_600 };
  const zeroAtmosphere = zeroAirOf(document, rifle, load);
  // Solved with the air of the old zero, as a shot would be that was fired before the scope was
  // set again.
  const solution = calculateBallistics(rifle, load, environment, { zeroAtmosphere });
  const [first] = document.calibration.shotEvents;
  const snapshot = { ...first!.snapshot, environment, calculation: solution };
  // The copied event needs its own id and a later usedAt to count as a second, newer shot.
  const shotEvents = [...document.calibration.shotEvents, { ...first!, id: 'next', usedAt: now(), snapshot }];
  const shot = { ...document, calibration: { ...document.calibration, shotEvents } };
  // Shooting in the hills alone changes nothing: the zero still has its 15 °C. Only the word that
  // the scope was set moves it to 32.2 °C.
  expect(zeroAirOf(shot, rifle, load)?.temperatureC).toBe(WHEN_ZEROED.temperatureC);
  // Puts a minute between the shot and the word on the zero, so the word is the later of the two.
  now();
  expect(zeroAirOf(withWordOnZero(shot, solution, true), rifle, load)?.temperatureC).toBe(
    IN_THE_HILLS.temperatureC,
  );
});

test('a shot that goes to another load keeps the air of its zero', () => {
  const document = afterGroup({ shotAtM: YARDS_600 });
  const [rifle, load] = [document.rifles[0]!, document.loads[0]!];
  const fired = { ...load, id: 'fired', name: 'Saturday 168' };
  const [shot] = document.calibration.shotEvents;
  const zeroAtmosphere = zeroAirOf(document, rifle, load);
  const calculation = calculateBallistics(rifle, load, shot!.snapshot.environment, { zeroAtmosphere });
  // Gives the shot a calculation that carries the air of its zero, so there is something to keep
  // when the load changes.
  const shotEvents = [{ ...shot!, snapshot: { ...shot!.snapshot, calculation } }];
  const moved = asFiredWithNamed(
    { ...document, loads: [load, fired], calibration: { ...document.calibration, shotEvents } },
    shot!.id,
    { ...OF_ITS_LOAD, areOthers: 'yes', otherRounds: fired.name },
  );
  // The move has to recalculate for the load named 'fired' and still pass on the same air, marked
  // as preserved.
  const inputs = { zeroAtmosphere: { source: 'preserved_zero', ...zeroAtmosphere } };
  expect(moved).toMatchObject({ shot: { snapshot: { calculation: { loadId: 'fired', inputs } } } });
});

// Both orders must end alike. With the hills first, the far group enters a ledger that holds no
// group from the zero distance yet; in the other order that group is already there.
test.each([
  ['before', [IN_THE_HILLS, WHEN_ZEROED]],
  ['after', [WHEN_ZEROED, IN_THE_HILLS]],
])(
  'a group far out that was solved %s the air of its zero was known asks for no clicks that this air makes',
  (_, airs) => {
    const { rifles, loads } = afterGroup({ shotAtM: YARDS_600 });
    const [rifle, load] = [rifles[0]!, loads[0]!];
    // Taken from a separate outing, because the ledger below starts empty and can't tell the air
    // of the zero at first.
    const zeroAtmosphere = { ...zeroAirOf(afterGroup({ shotAtM: YARDS_600 }), rifle, load)! };
    let ledger = createEmptyCalibrationLedger();
    const solvedIn = (air: Partial<Environment>) => {
      const environment = {
        ...createDefaultEnvironment(),
        ...air,
        windSpeedKmh: 0,
        targetDistanceM: YARDS_1000,
      };
      return calculateBallistics(rifle, load, environment, { zeroAtmosphere });
    };
    // Each shooter takes over the ledger that the one before left, so the second shot is solved
    // with knowledge of the first.
    for (const air of airs) {
      const unmeasured = { examples: [], outdated: [] };
      const conditions = { ...air, windSpeedKmh: 0 };
      const shooter = createShooter({ load, ledger, conditions, unmeasured, now });
      shooter.rifle = rifle;
      // The air is told by identity, so the table must hold the constants themselves and not
      // copies of them.
      const shot = shooter.fire(air === WHEN_ZEROED ? YARDS_600 : YARDS_1000);
      const dialledRad = shot.actualInitialDial.elevationClicks * clickRadians(rifle);
      // What was dialled beyond the angle needed in this air makes the group land high by as much.
      // At the zero distance it is simply centred.
      const highRad = air === WHEN_ZEROED ? 0 : dialledRad - solvedIn(air).elevationRadSigned;
      // Turns the angle into centimetres on the target: 0.0001 rad too high at 914.4 m gives 9.1
      // cm.
      const highCm = Math.tan(highRad) * shot.target.distanceM * 100;
      shooter.enterResult(shot, { impactVertical: sidedTextOf(highCm.toFixed(1)), shotCount: '10' });
      ledger = shooter.ledger;
    }
    const solution = solvedIn(IN_THE_HILLS);
    // The results must add nothing to the calculated clicks. A difference would mean that the
    // change of air was learned as a miss of the rifle.
    expect(dialledUp({ rifle, load, ledger }, solution)).toBe(solution.elevationClicks);
  },
);

// The clicks needed to centre the group decide the advice, not those it was fired with: fired at
// -5 and centred at 3, the scope is turned to 3 UP and its scales set to 0.
test.each([
  [-5, 3, /turn it to 3 UP \/ 0 and set/],
  [0, 0, /^Leave the scope as it is: with its scales at 0, it hits there/],
])(
  'whoever zeroes a far zero anew does so in the air of now: fired with %d clicks, and centred by %d',
  (elevationClicks, centredClicks, told) => {
    const document = afterGroup({ shotAtM: YARDS_600 });
    const [rifle, load] = [document.rifles[0]!, document.loads[0]!];
    const environment = { ...document.environment, ...IN_THE_HILLS, targetDistanceM: YARDS_600 };
    const zeroAtmosphere = zeroAirOf(document, rifle, load);
    const calculation = calculateBallistics(rifle, load, environment, { zeroAtmosphere });
    const shot = { snapshot: { calculation, rifle }, actualInitialDial: { elevationClicks, windClicks: 0 } };
    // The wind equals the calculated windage, so only the elevation is left to correct.
    const centredRad = { elevation: centredClicks * clickRadians(rifle), wind: calculation.windageRadSigned };
    expect(howToZero(missingAtZero(shot, centredRad, { shotCount: 10 }, rifle)!)).toMatch(told);
  },
);

test('a group that is centred at a far zero in other air speaks for no other distance', () => {
  const document = afterGroup({ shotAtM: YARDS_600 });
  const [rifle, load] = [document.rifles[0]!, document.loads[0]!];
  const environment = { ...document.environment, ...IN_THE_HILLS, targetDistanceM: YARDS_600 };
  const zeroAtmosphere = zeroAirOf(document, rifle, load);
  const [shot] = document.calibration.shotEvents;
  const calculation = calculateBallistics(rifle, load, environment, { zeroAtmosphere });
  const inTheHills = { ...shot!, snapshot: { ...shot!.snapshot, environment, calculation } };
  // An impact of 0 means that the group sits where it was aimed, which at a zero in its own air
  // could raise the question of zeroing.
  const hit = enteredHit(inTheHills, { ...MEASURED, impactVertical: '0', shotCount: '10' });
  expect(zeroQuestion(document, inTheHills, hit)).toBeNull();
});

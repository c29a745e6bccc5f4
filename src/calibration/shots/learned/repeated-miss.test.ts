/*
 * Checks when an earlier miss in height is told again, and which clicks it asks for at the
 * distance and in the air of now. The usual path is that createShooter gives a rifle, a load and a
 * ledger, a fired shot is stored there, enterResult adds its group, and repeatedMiss judges a new
 * solution against that ledger, where null means that there is nothing to tell. Results pile up in
 * the order in which they are entered, and the order counts, since a later hit can silence an
 * earlier miss. Heights are entered in centimetres, with a plus for high, or as minutes of angle
 * low in the third argument of enterResult, where a negative number is a high hit.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../../ballistics/angles';
import { createDefaultEnvironment, type Environment } from '../../../ballistics/environment/environment';
import type { Unmeasured } from '../../../ballistics/environment/provenance';
import { calculateBallistics } from '../../../ballistics/firing-solution';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import type { LoadProfile } from '../../../records/record-types';
import { sidedTextOf } from '../../../ui/form/sides';
import { learnedInto } from '../../profiles/fitted-by-now';
import { createShooter, impactCm } from '../../testing/outing';
import { fireSolution } from '../entry/fire';
import type { ResultEntries } from '../entry/result-entries';
import { learnedText, missText } from '../result-texts';
import { repeatedMiss } from './repeated-miss';

/** A shooter whose group went off at 500 m. */
function afterResult(entries: Partial<ResultEntries>) {
  const shooter = createShooter();
  shooter.enterResult(shooter.fire(500), entries);
  // Ledger and load are read when this is called, not when the shooter is set up, so results
  // entered and loads edited in between count. An empty `zeroedAt` stands for no later zeroing.
  const missAt = (distanceM: number, zeroedAt = '') =>
    repeatedMiss(shooter.ledger, shooter.calculate(distanceM).solution, shooter.load, { zeroedAt });
  const edit = (change: Partial<typeof shooter.load>) => {
    // A new object takes the place of the load instead of being changed itself, so whatever still
    // refers to the load that was fired keeps its values.
    shooter.load = { ...shooter.load, ...change };
  };
  return { shooter, missAt, edit };
}
/**
 * At 500 m, this is 0.4 mrad or about 1.4 MOA, which the tests below take as clearly more than
 * chance.
 */
const HIGH = { impactVertical: '+20' };

test('clicks that missed are told with those that such a group needs in the air of today', () => {
  const { shooter, missAt } = afterResult(HIGH);
  // The sentence names two distances' worth of clicks: 45 UP is what was dialled at 500 m, and 39
  // UP is what is needed at 490 m, where the solution is asked for. The wording is matched to its
  // end, so nothing may follow it.
  expect(learnedText(missAt(490)!)).toMatch(
    /^On 1 May.*, 45 UP hit 20 cm high at 500 m\. 39 UP would centre such a group now\.$/,
  );
  // Gives how many clicks fewer than calculated are asked for in air of that pressure. The
  // calculated clicks change with the air themselves, so only the difference can be compared
  // between thin and thick air.
  const neededIn = (pressureHpa: number) => {
    const { rifle, load, ledger } = shooter;
    const environment = { ...createDefaultEnvironment(), targetDistanceM: 500, pressureHpa };
    const solution = calculateBallistics(rifle, load, environment);
    return solution.elevationClicks - repeatedMiss(ledger, solution, load)!.neededClicks![0];
  };
  // 20 cm at 500 m are 5.5 clicks of a quarter, whatever the air.
  for (const pressureHpa of [750, 1040]) expect(Math.abs(neededIn(pressureHpa) - 5.5)).toBeLessThan(1);
});

// Both groups hit the centre with the same dial and differ only in their number of shots: eight
// are enough to hold on to 18 UP, while three pull the calculated clicks only part of the way, to
// 17 UP.
test.each([
  ['3', '18 UP hit the centre at 300 m. 3 shots tell that only partly: for now, that makes 17 UP.'],
  ['8', '18 UP hit the centre at 300 m. 18 UP would centre such a group now.'],
])(
  'clicks by which a group of %s hit the centre are contradicted by no sentence on it',
  (shotCount, told) => {
    // Without wind, no crosswind lifts or lowers the group, so the difference between the dial and
    // the calculated clicks is left to the load and its zero.
    const shooter = createShooter({
      load: { ...exampleLoad, bcG7: 0.25, muzzleVelocityFps: 2625 },
      conditions: { windSpeedKmh: 0 },
    });
    shooter.rifle = { ...shooter.rifle, clickUnit: 'mil', clickValue: 0.1 };
    const { solution, rifle, load } = shooter.calculate(300);
    // The shot is put together by hand, as its dial has to be 18 whatever the solution asks for. A
    // dial taken from the solution could not show a hit with other clicks than the calculated
    // ones.
    shooter.take(
      fireSolution(shooter.ledger, {
        ...{ rifle, load, solution, staleReasons: [], usedAt: shooter.now() },
        ...{ elevationDial: '18', windDial: '0', currentTargetId: 'QNT-000000000000' },
      }),
    );
    shooter.enterResult(shooter.ledger.shotEvents.at(-1)!, { impactVertical: '0', shotCount });
    const miss = repeatedMiss(shooter.ledger, solution, load, { isVelocityOpen: true });
    expect(learnedText(miss!)).toContain(told);
  },
);

test('what a group asked for here holds on, though a later one elsewhere may tell that the scope was moved since', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  // 11 cm at 200 m are 0.55 mrad, or about 7.6 clicks of a quarter, while the 23 cm at 800 m below
  // are only 0.29 mrad, or about 4 clicks. The later group is thus high by a smaller angle, which
  // may look like a scope that was moved.
  shooter.enterResult(shooter.fire(200), { impactVertical: '+11', shotCount: '3' });
  shooter.enterResult(shooter.fire(800), { impactVertical: '+23', shotCount: '5' });
  const { solution, load } = shooter.calculate(200);
  // Of the 8 UP dialled, 7.6 were too many, so about the whole correction of the first group has
  // to survive the second one for 1 UP to come out.
  expect(learnedText(repeatedMiss(shooter.ledger, solution, load)!)).toMatch(
    /8 UP hit 11 cm high at 200 m\. In the air of now, all your results together ask for 1 UP\.$/,
  );
});

test('a group is told however far it went off: the scope may come from another rifle', () => {
  // 16 MOA.
  expect(afterResult({ impactVertical: '+230' }).missAt(500)).toMatchObject({ side: 'high' });
});

test('air that nobody had entered for a shot is no other air than that of now', () => {
  // Gives by how many clicks the advice of now differs from the correction that was seen on the
  // day. Only the pressure is replaced, by 1015 hPa, so the difference comes of how the pressure
  // of the shot is treated.
  const neededWith = (unmeasured: Unmeasured) => {
    const shooter = createShooter({ unmeasured });
    const shot = shooter.fire(600);
    shooter.enterResult(shot, { impactVertical: '-50' });
    const { rifle, load, ledger } = shooter;
    const environment = { ...shot.snapshot.environment, pressureHpa: 1015 };
    const { neededClicks } = repeatedMiss(ledger, calculateBallistics(rifle, load, environment), load)!;
    return neededClicks![0] - ledger.dopeObservations[0]!.observedCorrection!.elevation.clicks;
  };
  // Where the pressure was only an example value, the group's own correction stays within a click.
  // Where it was measured, the same change of pressure has to move the clicks by more than two.
  expect(Math.abs(neededWith({ examples: ['pressureHpa'], outdated: [] }))).toBeLessThan(1);
  expect(neededWith({ examples: [], outdated: [] })).toBeGreaterThan(2);
});

test('clicks by a result whose air nobody knows say so where other air asks for others, until that is today’s', () => {
  // Fires in air whose temperature was only an example, and asks for the same distance some time
  // later. Only `calculatedAt` is moved on, so the solution keeps its clicks and just the age of
  // the shot differs.
  const openAt = (distanceM: number, laterMs: number) => {
    const unmeasured: Unmeasured = { examples: ['temperatureC'], outdated: [] };
    const shooter = createShooter({ unmeasured });
    const shot = shooter.fire(distanceM);
    shooter.enterResult(shot, { impactVertical: '-50' });
    const calculatedAt = new Date(Date.parse(shot.usedAt) + laterMs).toISOString();
    const solution = { ...shooter.calculate(distanceM).solution, calculatedAt };
    return !!repeatedMiss(shooter.ledger, solution, shooter.load)!.isAirOpen;
  };
  const DAY_MS = 86_400_000;
  // At 200 m, other air hardly changes the clicks, so nothing is open even a day later. At 600 m
  // it does after a day, but not after DAY_MS / 24, which is an hour: then the air of the shot
  // still passes for that of now.
  expect([openAt(200, DAY_MS), openAt(600, DAY_MS), openAt(600, DAY_MS / 24)]).toEqual([false, true, false]);
});

test.each([
  ['hardly misses, which the clicks of some airs round up', 0.55, undefined],
  ['misses as none of the others does', 0.75, undefined],
  ['hits in air that nobody had entered', 0, { examples: ['temperatureC', 'pressureHpa'], outdated: [] }],
] as const)(
  'one group that a calibration was made of, and that %s, speaks against it neither in thick nor in thin air',
  (_, lowMoa, unmeasured) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 }, unmeasured });
    const fit = 'calibration_fit';
    // Three distances are for the fit and 400 m is held out to test it. The order of the steps
    // matters: the proposal is made from the three fit groups before the held-out one is fired,
    // and the calibration is applied only after the day is completed and evaluated.
    shooter.startDay({ 300: fit, 500: fit, 700: fit, 400: 'blind_holdout' });
    for (const distanceM of [300, 500, 700]) {
      // Only the group at 500 m is off by the tested angle. The other two are entered at 0, so it
      // is the odd one among those that the fit was made of.
      shooter.enterResult(shooter.fire(distanceM), {}, distanceM === 500 ? lowMoa : 0);
    }
    shooter.propose();
    shooter.enterResult(shooter.fire(400));
    shooter.completeDay();
    for (const action of ['evaluate', 'review', 'apply'] as const) shooter.decide(action);
    const { rifle, load, solution } = shooter.calculate(500);
    // What the applied calibration has learnt is handed to repeatedMiss below, as the question is
    // whether one of its own groups speaks against it.
    const learned = learnedInto({ calibration: shooter.ledger, rifles: [rifle] }, load.bcG7);
    // The clicks are calculated anew for thin and thick air, as their rounding differs from one
    // air to the next and could turn a small rest into a whole click.
    for (const pressureHpa of [800, 900, 1040]) {
      const now = calculateBallistics(rifle, load, { ...solution.inputs.environment, pressureHpa });
      expect(repeatedMiss(shooter.ledger, now, shooter.load, { learned })).toBeNull();
    }
  },
);

test.each([
  [1020, 0],
  [880, 1],
])(
  'air that is corrected by a leap on the day of the shot explains its miss: entered as %d hPa',
  (pressureHpa, count) => {
    // The entered pressure is the tested one, while the group went as in 860 hPa. From 1020 to 860
    // hPa the correction explains the whole miss; from 880 it is only 20 hPa, which leaves a miss
    // to tell.
    const shooter = createShooter({ conditions: { pressureHpa } });
    const shot = shooter.fire(600);
    // As it goes in the air of 860 hPa.
    shooter.enterResult(shot, { impactVertical: '+15' });
    const { rifle, load, ledger } = shooter;
    const corrected = { ...shot.snapshot.environment, pressureHpa: 860 };
    // The solution is dated to the moment of the shot, so the corrected air counts as entered on
    // the same day and not as weather that has changed since.
    const solution = { ...calculateBallistics(rifle, load, corrected), calculatedAt: shot.usedAt };
    // repeatedMiss gives one miss or null; the filter drops the null, so the length is 0 or 1.
    expect([repeatedMiss(ledger, solution, load)].filter(Boolean)).toHaveLength(count);
  },
);

test.each([
  ['+20', '3', true],
  ['-20', '1', true],
  // 0.55 MOA, which a single shot may be off by itself.
  ['-8', '3', false],
  ['-8', '1', null],
  ['-5', '3', null],
])('%s cm with %s shots at 500 m is told as large: %s', (impactVertical, shotCount, told) => {
  const miss = afterResult({ impactVertical, shotCount }).missAt(500);
  // Three outcomes are told apart: true for a large miss, false for one that is told but not as
  // large, and null where none is told at all. Eight centimetres low is false with three shots and
  // null with one.
  expect(miss?.isLarge ?? null).toBe(told);
});

test('a miss is told no longer once a later group hit, or the scope was zeroed anew', () => {
  const { shooter, missAt } = afterResult(HIGH);
  // The time of the shot itself is given as that of the zeroing, so it already counts as fired
  // before it. This is checked before the second group is entered, which would silence the miss by
  // itself.
  expect(missAt(500, shooter.ledger.shotEvents[0]!.usedAt)).toBeNull();
  shooter.enterResult(shooter.fire(500), { impactVertical: '+1' });
  expect(missAt(500)).toBeNull();
});

test('a load that was changed since is judged by what its new clicks would have done, as long as it is the same ammunition', () => {
  const { missAt, edit } = afterResult(HIGH);
  // With less drag, fewer clicks are calculated, and the high group is what those would have
  // corrected. With 0.2 below, more are calculated than were dialled, so the group would have gone
  // even higher.
  edit({ bcG7: 0.6 });
  expect(missAt(500)).toBeNull();
  edit({ bcG7: 0.2 });
  expect(missAt(500)).toMatchObject({ isLarge: true, side: 'high' });
  // The drag of 0.2, with which a miss was just told, stays as it is. That nothing is told now
  // comes of the powder charge alone, which makes it other ammunition.
  edit({ powderChargeGrains: 43 });
  expect(missAt(500)).toBeNull();
});

test('beside another velocity, a group tells its clicks in air like that of its day, and else those between both', () => {
  const { shooter, edit } = afterResult(HIGH);
  // Rifle and load are read at each call, so this answers for the velocity that was edited last.
  // It passes null on where no miss is told.
  const told = (change: Partial<Environment> = {}) => {
    const environment = { ...createDefaultEnvironment(), targetDistanceM: 500, ...change };
    const solution = calculateBallistics(shooter.rifle, shooter.load, environment);
    const miss = repeatedMiss(shooter.ledger, solution, shooter.load);
    return miss && learnedText(miss);
  };
  // The new velocity explains the miss.
  edit({ muzzleVelocityFps: 2890 });
  expect([told(), told({ temperatureC: 0 })]).toEqual([null, null]);
  // It makes the miss larger, or the load is slower in the cold: then it may be either.
  edit({ muzzleVelocityFps: 2580 });
  // The air is like that of the day here, so one number is told. At 0 °C below, the miss may
  // belong to the velocity or to something else, and the two readings differ by 2 clicks, which
  // gives a range.
  expect(told()).toMatch(/45 UP hit 20 cm high at 500 m\. 40 UP would centre such a group now\.$/);
  expect(told({ temperatureC: 0 })).toMatch(
    /45 UP hit 20 cm high at 500 m\. 41 to 43 UP would centre such a group now\.$/,
  );

  // What the calibration has learnt from is no miss because the load is faster in the heat.
  const calibrated = createShooter();
  calibrated.calibrate();
  calibrated.load = { ...calibrated.load, muzzleVelocityFps: 2780 };
  const { solution, rifle, load } = calibrated.calculate(400);
  // Makes sure that the calibration is in force: the solution has to use its drag value, or the
  // missing miss in the heat would prove nothing.
  expect(solution.inputs.bcG7).toBeCloseTo(0.26, 3);
  const inHeat = calculateBallistics(rifle, load, { ...solution.inputs.environment, temperatureC: 40 });
  expect(repeatedMiss(calibrated.ledger, inHeat, calibrated.load)).toBeNull();
});

// One click of a quarter is about 3.6 cm at 500 m. A group 1.5 cm low is therefore nearer to the
// centre than a click either way would bring it.
test.each([
  [{ impactVertical: '+0.1' }, 'the centre'],
  // Its shooter misjudged the wind.
  [{ impactVertical: '+0.1', impactHorizontal: '-28' }, 'the right height'],
  [{ impactVertical: '0', impactHorizontal: '-28' }, 'the right height'],
  // It was entered as that.
  [{ impactVertical: '-1.5' }, '1.5 cm low'],
])(
  'a group that no click up or down could have brought nearer, %o, is told to have hit %s',
  (entries, hit) => {
    const { missAt, edit } = afterResult(entries);
    expect(missAt(500)).toBeNull();
    // A group that hit is not told by itself. With this drag, the app would ask for more clicks
    // than the 45 UP that hit, and that contradiction is what brings the sentence up.
    edit({ bcG7: 0.2 });
    const miss = missAt(500)!;
    expect(learnedText(miss)).toContain(`On 1 May, 45 UP hit ${hit} at 500 m. `);
    expect(missText(miss)).not.toContain('dead centre');
  },
);

test('a velocity that explains nearly all of a miss leaves clicks to tell', () => {
  const { missAt, edit } = afterResult({ impactVertical: '-60' });
  // 60 cm at 500 m are about 16.5 clicks, so the group needed some 61 UP. The slower velocity
  // comes close to that, but the rest must not be lost as if it explained everything.
  edit({ muzzleVelocityFps: 2410 });
  expect(learnedText(missAt(500)!)).toMatch(/60 cm low at 500 m\. 61 UP would centre such a group now\.$/);
});

/** Groups of a load that its records don't describe, fired with the clicks of the app. */
function afterGroups(
  truth: Partial<LoadProfile>,
  distancesM: readonly number[],
  hitsM: readonly number[] = [],
) {
  const shooter = createShooter();
  // Fixed before any shot. The shooter's own load stays as recorded, so the app goes on
  // calculating with the wrong values while the groups fall by the true ones.
  const trueLoad = { ...shooter.load, ...truth };
  const enter = (distanceM: number, load: LoadProfile) => {
    const shot = shooter.fire(distanceM);
    const { elevationClicks } = shot.actualInitialDial;
    // The impact is worked out from the clicks that were really dialled, whose rounding to whole
    // clicks is thus part of the miss.
    const cm = impactCm(elevationClicks * clickRadians(shooter.rifle), load, shot.snapshot.environment);
    shooter.enterResult(shot, { impactVertical: sidedTextOf(cm.toFixed(1)) });
  };
  // The missed groups are entered first, so that the hits, which fall by the recorded load, are
  // the later word on it.
  for (const distanceM of distancesM) enter(distanceM, trueLoad);
  for (const distanceM of hitsM) enter(distanceM, shooter.load);
  const missAt = (distanceM: number) =>
    repeatedMiss(shooter.ledger, shooter.calculate(distanceM).solution, shooter.load);
  // The clicks that really hit: those calculated for the true load in the default environment.
  // Advice is measured against them.
  const trueClicksAt = (distanceM: number) => {
    const environment = { ...createDefaultEnvironment(), targetDistanceM: distanceM };
    return calculateBallistics(shooter.rifle, trueLoad, environment).elevationClicks;
  };
  return { missAt, trueClicksAt };
}

/**
 * Both loads drop more than their records say, but by different causes. One is slower from the
 * muzzle on, and the other loses its speed faster on the way, so their misses grow differently
 * with the distance.
 */
const SLOWER = { muzzleVelocityFps: 2600 };
const MORE_DRAG = { bcG7: 0.275 };

test.each([
  [800, 750, SLOWER],
  [800, 900, SLOWER],
  [700, 850, SLOWER],
  [600, 650, SLOWER],
  [800, 600, SLOWER],
  [800, 750, MORE_DRAG],
  [800, 900, MORE_DRAG],
  [700, 850, MORE_DRAG],
])(
  'what missed at %d m is told at %d m, too, with clicks that hit there: %j',
  (missedM, distanceM, truth) => {
    const { missAt, trueClicksAt } = afterGroups(truth, [missedM]);
    const { side, neededClicks } = missAt(distanceM)!;
    expect(side).toBe('low');
    const [least, most] = neededClicks!;
    // The range may span 4 clicks at most, or advice too wide to be of use would pass. The true
    // clicks may lie one click outside it, which leaves room for rounding.
    expect(most - least).toBeLessThanOrEqual(4);
    expect(trueClicksAt(distanceM)).toBeGreaterThanOrEqual(least - 1);
    expect(trueClicksAt(distanceM)).toBeLessThanOrEqual(most + 1);
  },
);

test('far beyond the miss, clicks are told that are much nearer than the calculated ones, and near the zero it is none', () => {
  const { missAt, trueClicksAt } = afterGroups(SLOWER, [500]);
  const [near, far] = missAt(1000)!.neededClicks!;
  const calculated = createShooter().calculate(1000).solution.elevationClicks;
  const offOf = (clicks: number) => Math.abs(clicks - trueClicksAt(1000));
  // The middle of the told range has to take away more than 40 % of the error that the calculated
  // clicks have at 1000 m, though the miss was seen at only half that distance.
  expect(offOf((near + far) / 2)).toBeLessThan(0.6 * offOf(calculated));
  expect(missAt(150)).toBeNull();
  // A little beyond the zero, two clicks of luck would be six at the next distance.
  const shooter = createShooter({ trueBcG7: 0.315 });
  shooter.enterResult(shooter.fire(200), { impactVertical: '-4' });
  const { solution, load } = shooter.calculate(300);
  const [, most] = repeatedMiss(shooter.ledger, solution, load)!.neededClicks!;
  // 4 cm at 200 m are 0.2 mrad, or nearly 3 clicks. At 300 m, even the upper end may add fewer
  // than 5 to the calculated clicks.
  expect(most - solution.elevationClicks).toBeLessThan(5);

  // It takes nothing from what a group was seen to need here.
  const seen = createShooter({ trueBcG7: 0.315 });
  seen.enterResult(seen.fire(600), { impactVertical: '-30' });
  seen.enterResult(seen.fire(200), { impactVertical: '-4' });
  const there = repeatedMiss(seen.ledger, seen.calculate(600).solution, load);
  // The first shot, the one at 600 m, has to be the one that is told, although the smaller miss at
  // 200 m was entered after it.
  expect(there).toMatchObject({ shot: seen.ledger.shotEvents[0], neededClicks: expect.any(Array) });
});

test('a large miss close in is told farther away, however far', () => {
  for (const cm of ['-9', '-18', '+18', '-40']) {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
    shooter.enterResult(shooter.fire(300), { impactVertical: cm });
    // If nothing were told at one of these distances, its side would be undefined and end up in
    // the set, so the comparison below also proves that none of them is left out.
    const sides = [400, 600, 850, 900, 1200].map((distanceM) => {
      const { solution, load } = shooter.calculate(distanceM);
      return repeatedMiss(shooter.ledger, solution, load)?.side;
    });
    expect(new Set(sides)).toEqual(new Set([cm.startsWith('-') ? 'low' : 'high']));
  }
});

test.each([
  [[800], 900, false],
  // From there, so much may still be its drag.
  [[500], 800, true],
  // So near, that load hits in any case.
  [[200], 800, true],
])('after later hits at %j m, the miss at 800 m is told at %d m: %s', (hitsM, distanceM, isTold) => {
  expect(afterGroups(SLOWER, [800], hitsM).missAt(distanceM) !== null).toBe(isTold);
});

test.each(['3', '6'])(
  'groups of %s that are beside by no more than chance say nothing of other distances',
  (shotCount) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    shooter.load = { ...shooter.load, muzzleVelocityFps: 2640 };
    // 1 cm at 100 m is 0.1 mrad, or about 1.4 clicks. Carried on to 800 m as the same angle it
    // would be 8 cm, which is why chance close in must not be told there.
    shooter.enterResult(shooter.fire(100), { impactVertical: '+1', shotCount });
    // 19.6 UP would have been asked for.
    shooter.enterResult(shooter.fire(300), { impactVertical: '0', shotCount });
    for (const distanceM of [500, 800]) {
      const { solution, load } = shooter.calculate(distanceM);
      expect(repeatedMiss(shooter.ledger, solution, load)).toBeNull();
    }
  },
);

test('a miss that its crosswind explains asks for clicks in that wind only, and a hit for none in any', () => {
  const fromRight = { windSpeedKmh: 30, windFromClock: 3 };
  const neededAfter = (lowMoa: number) => {
    // A group that is 0.7 MOA high comes to 2.8 clicks of a quarter too many, all of it in a wind
    // of 30 km/h from the right.
    const shooter = createShooter({ trueBcG7: 0.3, conditions: fromRight });
    shooter.enterResult(shooter.fire(500), {}, lowMoa);
    const { ledger, load } = shooter;
    // New shooters take over the same ledger and differ only in the wind: the one of the shot,
    // none, and the same from the other side.
    return [fromRight, { windSpeedKmh: 0 }, { ...fromRight, windFromClock: 9 }].map((conditions) => {
      const { solution } = createShooter({ ledger, conditions }).calculate(500);
      return repeatedMiss(ledger, solution, load)?.neededClicks ?? null;
    });
  };
  // Both ends of the range are 42 in the wind of the shot, so one number is asked for. Without
  // that wind, or with it reversed, the group is no reason to change the clicks.
  expect(neededAfter(-0.7)).toEqual([[42, 42], null, null]);
  expect(neededAfter(0)).toEqual([null, null, null]);
});

test.each([
  ['3', 'moa', 0.25, 0.6],
  ['5', 'moa', 0.25, 0.55],
  ['5', 'mil', 0.1, 0.45],
] as const)(
  'what %s shots ask for at 400 m goes on at its neighbours, and fades towards the zero, in clicks of %s',
  (shotCount, clickUnit, clickValue, lowMoa) => {
    const shooter = createShooter({ trueBcG7: 0.3, conditions: { windSpeedKmh: 0 } });
    // The manual click value is set along with the unit, so that no quarter of a minute is left
    // over in the case of 0.1 mil.
    shooter.rifle = { ...shooter.rifle, clickUnit, clickValue, manualClickValue: clickValue };
    shooter.enterResult(shooter.fire(400), { shotCount }, lowMoa);
    const added = [500, 450, 430, 415, 400, 385, 370, 350, 150].map((distanceM) => {
      const { solution, load } = shooter.calculate(distanceM);
      const [least = 0, most = 0] = repeatedMiss(shooter.ledger, solution, load)?.neededClicks ?? [];
      // Takes the middle of the range less the calculated clicks, which is what the group adds.
      // Where nothing is told, `least` is 0 and so is the result.
      return least && (least + most) / 2 - solution.elevationClicks;
    });
    // The distances run from far to near, and neighbours are compared in pairs. The last one is
    // left out as a start, since nothing follows it.
    for (const [index, clicks] of added.slice(0, -1).entries())
      expect(Math.abs(clicks - added[index + 1]!)).toBeLessThanOrEqual(1.5);
    // Index 4 is 400 m, where the group was shot: 0.6 MOA, for one, is 2.4 clicks of a quarter,
    // which makes 2. The last distance, 150 m, has to get nothing.
    expect(added[4]).toBe(2);
    expect(added.at(-1)).toBe(0);
  },
);

test('a load that is high by its zero, and slows down too fast, is not taken for as high farther away', () => {
  const shooter = createShooter({ trueBcG7: 0.265, conditions: { windSpeedKmh: 0 } });
  const highMoa = 3;
  for (const distanceM of [200, 300, 500]) {
    shooter.enterResult(shooter.fire(distanceM), { shotCount: '5' }, -highMoa);
  }
  const { solution, load } = shooter.calculate(800);
  const slower = createShooter({ load: { ...load, bcG7: 0.265 }, conditions: { windSpeedKmh: 0 } });
  // What would really hit at 800 m: the clicks for the true drag, less 12 for the 3 MOA by which
  // the zero is high. The two causes pull in opposite directions there.
  const needed = slower.calculate(800).solution.elevationClicks - 4 * highMoa;
  // Where no miss is told, both ends become the needed clicks, so silence is accepted. Only advice
  // that leaves them out by more than 2 clicks fails.
  const asked = repeatedMiss(shooter.ledger, solution, load)?.neededClicks ?? [needed, needed];
  expect(Math.min(...asked) - 2).toBeLessThanOrEqual(needed);
  expect(Math.max(...asked) + 2).toBeGreaterThanOrEqual(needed);
});

test('a scope that was knocked twice since its load hit is off by the same angle everywhere, and no velocity is wrong', () => {
  const shooter = createShooter({ trueBcG7: 0.3, conditions: { windSpeedKmh: 0 } });
  // The angles fall into three steps: 0, then about 2.9 MOA, then about 5. Within a step they stay
  // nearly the same whatever the distance, as a moved scope does it and a wrong velocity doesn't.
  const seen: [distanceM: number, lowMoa: number][] = [
    [200, 0],
    [500, 2.8],
    [400, 2.9],
    [400, 4.8],
    [600, 5.1],
    [300, 5],
  ];
  for (const [distanceM, lowMoa] of seen)
    shooter.enterResult(shooter.fire(distanceM), { shotCount: '5' }, lowMoa);
  const { solution, load } = shooter.calculate(600);
  // The latest step of about 5 MOA is 20 clicks of a quarter. The 0 that stands in for no advice
  // is far from that, so here silence fails the test.
  const asked = repeatedMiss(shooter.ledger, solution, load)?.neededClicks ?? [0];
  for (const clicks of asked) expect(Math.abs(clicks - solution.elevationClicks - 20)).toBeLessThanOrEqual(2);
});

test('a shot or two ask at every distance for what a group with their miss asks for, and are only less sure of it', () => {
  const askedBy = (shotCount: string) => {
    // 28 cm at 500 m are 0.56 mrad, or about 7.7 clicks. The miss is large enough to be told even
    // after a single shot.
    const { missAt } = afterResult({ impactVertical: '-28', shotCount });
    return [400, 700, 950].map((distanceM) => missAt(distanceM)!);
  };
  const ofGroup = askedBy('3').map(({ neededClicks }) => neededClicks);
  for (const shotCount of ['1', '2']) {
    const asked = askedBy(shotCount);
    // The clicks must be equal to those of three shots, not just near them: fewer shots change
    // what is said of their certainty, not the advice.
    expect(asked.map(({ neededClicks }) => neededClicks)).toEqual(ofGroup);
    expect(asked.every(({ isUnconfirmed }) => isUnconfirmed)).toBe(true);
  }
});

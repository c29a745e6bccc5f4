/*
 * Checks how the clicks from dialledUp follow the results that were entered: they should meet what
 * groups ask for, change gradually with distance and withstand a single wrong entry. Each scenario
 * creates a shooter, adjusts its rifle or load, fires, enters impacts as text in centimetres, and
 * then reads clicks through dialled. The shooter gathers results as they come, so the order of
 * these steps is part of each scenario, and cases that must not influence each other create a
 * shooter of their own. Many impacts are derived from an angle: its tangent times the metres times
 * 100 gives centimetres, with low hits as positive angles.
 */
import { expect, test } from 'vitest';
import { clickRadians, RADIANS_PER_MOA } from '../ballistics/angles';
import { calculateBallistics } from '../ballistics/firing-solution';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { createShooter } from '../calibration/testing/outing';
import type { LoadProfile, RifleProfile } from '../records/record-types';
import { isNearlyAt } from '../shared/near';
import { seededRandom } from '../testing/seeded-random';
import { sidedTextOf } from '../ui/form/sides';
import { dialledUp } from './testing/dialled';

type Shooter = ReturnType<typeof createShooter>;

/** What to dial at these distances, by results or without, and how much more than calculated that is. */
const dialled = (shooter: Shooter, distancesM: readonly number[]) =>
  distancesM.map((distanceM) => {
    const { solution } = shooter.calculate(distanceM);
    const clicks = dialledUp(shooter, solution);
    // The clicks are turned back into an angle before the unrounded calculated one is taken off,
    // so a part of a click may remain here even where results add nothing.
    const addedRad = clicks * clickRadians(solution.inputs) - solution.elevationRadSigned;
    return { distanceM, clicks, addedMoa: addedRad / RADIANS_PER_MOA };
  });

// The first list of a pair holds the impacts in centimetres, low ones being negative, and the
// second the clicks expected at the same three distances.
test.each([
  // As by clicks of half the size.
  [
    [0, -6.5, -22.4],
    [0, 12.5, 30],
  ],
  [
    [-0.1, -9, -24],
    [0, 14, 31],
  ],
  // As by a load that is slower than its box says.
  [
    [0, -3.6, -9.9],
    [0, 10.5, 24.5],
  ],
])(
  'after groups %j cm high at 100, 200 and 300 m, each distance is dialled as its own group asks',
  (highCm, asked) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0, temperatureC: 5, pressureHpa: 1005 } });
    shooter.rifle = { ...shooter.rifle, sightHeightMm: 45 };
    shooter.load = { ...shooter.load, bcG7: 0.263 };
    for (const [index, cm] of highCm.entries()) {
      const impactVertical = sidedTextOf(`${cm}`);
      // The index gives the distance: 0, 1 and 2 become 100, 200 and 300 m. Each result is entered
      // before the next shot is fired.
      shooter.enterResult(shooter.fire(100 * (index + 1)), { impactVertical, shotCount: '5' });
    }
    for (const [index, { clicks }] of dialled(shooter, [100, 200, 300]).entries())
      expect(Math.abs(clicks - asked[index]!)).toBeLessThanOrEqual(1);
  },
);

test('a group farther away that agrees with another one takes no click from it', () => {
  const conditions = { temperatureC: 22, pressureHpa: 985, windSpeedKmh: 7, windFromClock: 3 };
  const shooter = createShooter({ conditions });
  // A click of 0.1 mil moves the impact by 8 cm at 800 m. The group 11.4 cm low there is thus
  // about 1.4 clicks low, while 1.2 cm at 600 m is only a fifth of a click.
  const tenths = {
    clickUnit: 'mil',
    clickValue: 0.1,
    manualClickUnit: 'mil',
    manualClickValue: 0.1,
  } as const;
  shooter.rifle = { ...shooter.rifle, ...tenths };
  shooter.load = { ...shooter.load, bcG7: 0.305, muzzleVelocityFps: 2749 };
  const shoot = (distanceM: number, impactVertical: string) =>
    shooter.enterResult(shooter.fire(distanceM), { impactVertical, shotCount: '5' });
  const atEightHundred = () => dialled(shooter, [800])[0]!.clicks;
  shoot(600, '-1.2');
  shoot(600, '-0.8');
  // The baseline is read after both groups at 600 m, so that the one click more can only come from
  // the group at 800 m.
  const calculated = atEightHundred();
  shoot(800, '-11.4');
  expect(atEightHundred()).toBe(calculated + 1);
  // 11.5 cm at 1000 m is 1.15 clicks, nearly what 800 m asked for. Agreement must leave the one
  // click as it is, neither taking it back nor adding another.
  shoot(1000, '-11.5');
  expect(atEightHundred()).toBe(calculated + 1);
});

test.each([
  [
    [250, 0.78],
    [200, -0.42],
  ],
  [
    [300, 0.74],
    [250, -0.17],
  ],
] as const)(
  'farther away than two groups of three, [m, MOA low] %j and %j, clicks by them come and go little by little',
  (...groups) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    for (const [distanceM, lowMoa] of groups) {
      // The rows tell how low a group is, the form wants how high, hence the minus: 0.78 MOA low
      // at 250 m becomes about -5.7 cm, and -0.42 at 200 m about +2.4 cm.
      const highCm = -Math.tan(lowMoa * RADIANS_PER_MOA) * distanceM * 100;
      const impactVertical = sidedTextOf(highCm.toFixed(1));
      shooter.enterResult(shooter.fire(distanceM), { impactVertical, shotCount: '3' });
    }
    // Samples 310 to 860 m in steps of 10 m, all of them beyond both groups.
    const curve = dialled(
      shooter,
      Array.from({ length: 56 }, (_, index) => 310 + 10 * index),
    );
    for (const [index, { distanceM, addedMoa }] of curve.entries()) {
      // The first distance has no predecessor and is compared with itself, which gives a
      // difference of 0.
      const before = curve[index - 1]?.addedMoa ?? addedMoa;
      expect(Math.abs(addedMoa - before), `at ${distanceM} m`).toBeLessThan(0.5);
    }
  },
);

test.each([
  [-0.08, [300]],
  [-0.05, [300, 500]],
  [0.05, [400]],
])(
  'what a load of another velocity (%d) misses at %j m goes on growing farther away, and so do the clicks by results',
  (faster, groupsM) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    const truth = { ...shooter.load, muzzleVelocityFps: (1 + faster) * shooter.load.muzzleVelocityFps };
    const missedMoa = (distanceM: number) => {
      // Both angles use the same air and differ only in the load, so the difference is purely what
      // the other velocity costs. It is positive where more elevation is needed, as with a slower
      // load.
      const { elevationRadSigned, inputs } = shooter.calculate(distanceM).solution;
      const needed = calculateBallistics(shooter.rifle, truth, inputs.environment);
      return (needed.elevationRadSigned - elevationRadSigned) / RADIANS_PER_MOA;
    };
    for (const distanceM of groupsM) {
      const shot = shooter.fire(distanceM);
      const highCm = -Math.tan(missedMoa(distanceM) * RADIANS_PER_MOA) * distanceM * 100;
      shooter.enterResult(shot, { impactVertical: sidedTextOf(highCm.toFixed(1)), shotCount: '5' });
    }
    const fartherM = Array.from({ length: 10 }, (_, index) => 550 + 50 * index);
    let before = 0;
    for (const { distanceM, addedMoa } of dialled(shooter, fartherM)) {
      // Both numbers carry a sign. A faster load makes both negative and the share still positive,
      // so the lower bound also catches clicks that go the wrong way.
      const share = addedMoa / missedMoa(distanceM);
      const at = `${addedMoa.toFixed(2)} MOA more at ${distanceM} m`;
      expect(share, at).toBeGreaterThan(0.3);
      // A little more than the whole miss is allowed, because clicks are whole and impacts were
      // entered to a millimetre.
      expect(share, at).toBeLessThan(1.1);
      // Both numbers are rounded.
      expect(Math.abs(addedMoa), at).toBeGreaterThan(before - shooter.rifle.clickValue);
      // Sizes are kept without their sign, so that the same check covers slow loads, which need
      // more, and fast ones, which need less.
      before = Math.abs(addedMoa);
    }
  },
);

test.each([
  ['that nobody has shot', false],
  ['that was hit before', true],
])(
  'one near group asks for about the same angle farther away, and a centimetre more makes no leap: beside a zero %s',
  (_, isSeen) => {
    const fartherM = [250, 300, 400, 600, 800];
    // Holds the curve for the centimetre before. It has to outlive the loop's shooters, as each
    // height starts with a new one that knows nothing of the others.
    let before: readonly number[] | undefined;
    for (let highCm = -15; highCm <= 15; highCm++) {
      const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
      if (isSeen) shooter.enterResult(shooter.fire(100), { impactVertical: '0', shotCount: '5' });
      shooter.enterResult(shooter.fire(200), { impactVertical: sidedTextOf(`${highCm}`), shotCount: '3' });
      const addedMoa = dialled(shooter, fartherM).map((each) => each.addedMoa);
      // For so small an angle, height divided by distance will do without a tangent: 15 cm at 200
      // m is 0.00075 radians or about 2.6 MOA, which allows up to 8.7 MOA farther away.
      const missedMoa = Math.abs(highCm) / 200 / 100 / RADIANS_PER_MOA;
      for (const [index, distanceM] of fartherM.entries()) {
        const at = `${highCm} cm high, then ${distanceM} m`;
        expect(Math.abs(addedMoa[index]!), at).toBeLessThan(1 + 3 * missedMoa);
        // Of a slow load, the same centimetre is the more, the farther away.
        const openMoa = 1.2 * Math.max(1, distanceM / 300);
        // The allowed step is 1.2 MOA up to 300 m and grows with distance from there, to 3.2 MOA
        // at 800 m. The first height has nothing before it and passes by comparison with itself.
        expect(Math.abs(addedMoa[index]! - (before ?? addedMoa)[index]!), at).toBeLessThan(openMoa);
      }
      before = addedMoa;
    }
  },
);

test('one far group of a slow load is not taken for a scope that is off: near targets are still hit', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  // Being remounted just now, the scope has no zero that results have shown since. A wrong zero is
  // therefore a possible reading of the group, which is what this test needs.
  shooter.rifle = { ...shooter.rifle, remountedAt: shooter.now() };
  const truth = { ...shooter.load, muzzleVelocityFps: 0.953 * shooter.load.muzzleVelocityFps };
  const missedMoa = (distanceM: number) =>
    moreFor(shooter.calculate(distanceM).solution, shooter.rifle, truth) / RADIANS_PER_MOA;
  // The slower load needs more angle, so this number is positive and the minus can be written in
  // front of it below. A faster load would need the sign handled.
  const lowCm = Math.tan(missedMoa(800) * RADIANS_PER_MOA) * 800 * 100;
  shooter.enterResult(shooter.fire(800), { impactVertical: `-${lowCm.toFixed(0)}`, shotCount: '5' });
  for (const { distanceM, addedMoa } of dialled(shooter, [100, 200, 300, 400, 500, 600, 700])) {
    const at = `${addedMoa.toFixed(2)} MOA more at ${distanceM} m, ${missedMoa(distanceM).toFixed(2)} needed`;
    expect(Math.abs(addedMoa - missedMoa(distanceM)), at).toBeLessThan(1.5);
  }
});

test('one near group may tell of a slow load or of a scope that is off: far away, the clicks are for neither alone', () => {
  for (let lowCm = 4; lowCm <= 12; lowCm++) {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    shooter.enterResult(shooter.fire(300), { impactVertical: `-${lowCm}`, shotCount: '5' });
    const [far] = dialled(shooter, [1000]);
    // Were the scope off, the same angle would be missing at every distance: 12 cm at 300 m is
    // about 1.4 MOA, and just as much at 1000 m.
    const ofScopeMoa = lowCm / 300 / 100 / RADIANS_PER_MOA;
    // Compares the error after the correction with the error of making none. If the scope is off
    // by 1.4 MOA and 4 MOA are added, the error is 2.6 instead of 1.4, which is worse by 1.2.
    const worseMoa = Math.abs(far!.addedMoa - ofScopeMoa) - ofScopeMoa;
    expect(worseMoa, `${lowCm} cm low, and the scope was off`).toBeLessThan(2.5);
    // The opposite bound: a slow load needs more far away than the near group shows, so at least
    // half of that group's angle has to be added.
    expect(far!.addedMoa, `${lowCm} cm low, and the load is slow`).toBeGreaterThan(0.5 * ofScopeMoa);
  }
});

test.each([
  ['mistyped', '0', 114],
  ['of a scope that was knocked', '-41', 120],
])('one group against several changes no clicks until another one agrees: %s', (_, next, asked) => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  const clicksAfter = (impactVertical: string) => {
    shooter.enterResult(shooter.fire(900), { impactVertical, shotCount: '5' });
    return dialled(shooter, [600, 900, 1000]).map(({ clicks }) => clicks);
  };
  // The three groups are entered in the order written. Reversing afterwards only brings the last
  // reading to the front, the one that knows all three.
  const [before] = ['0', '+2', '-2'].map(clicksAfter).reverse();
  expect(clicksAfter('-40')).toEqual(before);
  // Index 1 is 900 m. A second group at -41 cm confirms about 1.6 MOA, for which the row expects
  // six clicks more than after a hit at 0.
  expect(clicksAfter(next)[1]).toBe(asked);
});

test('one pulled shot among single ones that hit as calculated changes no clicks', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  const farM = [800, 900, 1000];
  const calculated = dialled(shooter, farM);
  for (const [distanceM, impactVertical] of [
    [800, '+0.5'],
    [1000, '+60'],
    [1000, '+12'],
    [900, '+3'],
    [1000, '-4'],
  ] as const)
    shooter.enterResult(shooter.fire(distanceM), { impactVertical, shotCount: '1' });
  // Compares whole entries, so neither the clicks nor the angle added may differ from those read
  // before any result.
  expect(dialled(shooter, farM)).toEqual(calculated);
});

const CAUSES = ['chance', 'velocity', 'clicks', 'knock'] as const;

/** Groups and single shots of somebody who dials what is calculated, with what each of them asks for there by now. */
function season(seed: number) {
  // The same seed gives the same season, so a failure can be repeated. Every draw moves the
  // sequence on: adding, removing or reordering one changes the scenarios that follow from it.
  const random = seededRandom(7919 * seed);
  const between = (least: number, most: number) => least + random() * (most - least);
  const oneOf = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)]!;
  // Causes take turns by remainder: seed 1 is a velocity, 2 clicks, 3 a knock and 4 chance.
  // Sixteen seeds give four seasons of each.
  const cause = CAUSES[seed % CAUSES.length]!;
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  const clickValue = oneOf([0.25, 0.25, 0.125]);
  shooter.rifle = { ...shooter.rifle, clickValue, manualClickValue: clickValue };
  const fasterFps = cause === 'velocity' ? between(-250, 250) : between(-20, 20);
  const truth = { ...shooter.load, muzzleVelocityFps: shooter.load.muzzleVelocityFps + fasterFps };
  // The part of a dialled angle by which the scope really moves. At 0.5, dialling 10 MOA moves it
  // by 5 only.
  const movedShare = cause === 'clicks' ? oneOf([0.5, 0.73, 0.87, 1.15, 2]) : 1;
  const farther = Array.from({ length: oneOf([1, 2, 3, 4]) }, () => 10 * Math.round(between(15, 50)));
  const distancesM = [...(random() < 0.7 ? [100] : []), ...farther];
  // The index of the first shot after the knock. It is at least 1, so the first shot still shows
  // the scope as it was, and -1 stands for no knock.
  const knockedAt = cause === 'knock' ? 1 + Math.floor(random() * (distancesM.length - 1)) : -1;
  const knockedMoa = between(1.5, 5) * oneOf([-1, 1]);
  const shots = distancesM.map((distanceM, index) => {
    const shot = shooter.fire(distanceM);
    const { elevationClicks } = shot.actualInitialDial;
    const { environment, calculation } = shot.snapshot;
    const neededRad = calculateBallistics(shooter.rifle, truth, environment).elevationRadSigned;
    const dialledRad = elevationClicks * clickRadians(shot.actualInitialDial);
    const shotCount = oneOf([1, 2, 3, 5, 5, 5, 8]);
    // Chance shrinks with the square root of the shots: up to 0.75 MOA for a single one, but only
    // about 0.34 for a group of five.
    const luckMoa = (between(-1, 1) * 0.75) / Math.sqrt(shotCount);
    const isKnocked = knockedAt >= 0 && index >= knockedAt;
    // What the bullet needs less what the scope really moved, plus luck and knock. If 10 MOA are
    // needed and 10 dialled with clicks of half the size, the group is 5 MOA low.
    const lowMoa =
      (neededRad - movedShare * dialledRad) / RADIANS_PER_MOA + luckMoa + (isKnocked ? knockedMoa : 0);
    const cm = -Math.tan(lowMoa * RADIANS_PER_MOA) * distanceM * 100;
    const impactVertical = sidedTextOf(cm.toFixed(1));
    shooter.enterResult(shot, { impactVertical, shotCount: `${shotCount}` });
    // The impact is measured from what was dialled, but results are judged against what was
    // calculated. The rounding of the dial is added back: 1 MOA low with 0.1 MOA too little
    // dialled asks for 0.9.
    const askedMoa = lowMoa + (dialledRad - calculation.elevationRadSigned) / RADIANS_PER_MOA;
    // Once the scope was knocked, what was shot before may ask for that, too.
    const asksMoa = knockedAt >= 0 && !isKnocked ? [askedMoa, askedMoa + knockedMoa] : [askedMoa];
    return { distanceM, shotCount, asksMoa };
  });
  return { shooter, shots, told: `seed ${seed}, ${cause} ${JSON.stringify(shots)}` };
}

test('clicks by results make one curve: at each group what that asks for, between two of them something between, and nowhere a leap', () => {
  const distancesM = Array.from({ length: 46 }, (_, index) => 50 + 10 * index);
  for (let seed = 1; seed <= 16; seed++) {
    const { shooter, shots, told } = season(seed);
    const curve = dialled(shooter, distancesM);
    const clickMoa = shooter.rifle.clickValue;
    // The largest angle that any shot asks for, in either direction. The tolerances below grow
    // with it, as larger corrections may bring larger steps.
    const mostMoa = Math.max(...shots.flatMap(({ asksMoa }) => asksMoa.map(Math.abs)));
    for (const [index, { distanceM, clicks, addedMoa }] of curve.entries()) {
      const at = `${told}: ${clicks} clicks at ${distanceM} m, ${addedMoa.toFixed(2)} MOA more`;
      const own = shots.filter((shot) => isNearlyAt(shot.distanceM, distanceM));
      const nearer = shots.filter((shot) => shot.distanceM < distanceM).map((shot) => shot.distanceM);
      const farther = shots.filter((shot) => shot.distanceM > distanceM).map((shot) => shot.distanceM);
      // With nothing on one side, the spread of an empty list gives minus or plus infinity. Such a
      // distance is held to no range unless it has groups of its own.
      const neighboursM = [Math.max(...nearer), Math.min(...farther)];
      const isNeighbour = (shot: (typeof shots)[number]) =>
        neighboursM.some((neighbourM) => isNearlyAt(shot.distanceM, neighbourM));
      const around = own.length > 0 ? own : shots.filter(isNeighbour);
      const isTold = own.length > 0 || (nearer.length > 0 && farther.length > 0);
      if (isTold && around.every(({ shotCount }) => shotCount >= 3)) {
        // Zero belongs to the range, so staying with the calculation is allowed. Groups that ask
        // for 1 and 2 MOA, with 2 as the most, permit anything between -0.95 and 2.95.
        const asksMoa = [0, ...around.flatMap((shot) => shot.asksMoa)];
        const openMoa = 0.75 + 0.1 * mostMoa;
        expect(addedMoa, at).toBeGreaterThan(Math.min(...asksMoa) - openMoa);
        expect(addedMoa, at).toBeLessThan(Math.max(...asksMoa) + openMoa);
      }
      const before = curve[index - 1];
      // Nearer than the zero, a bullet may need fewer clicks as the distance grows, so steps are
      // checked only from the zero distance on.
      if (!before || before.distanceM < shooter.rifle.zeroDistanceM) continue;
      // A step back of 0.25 MOA is tolerated: one click of a quarter, or two of an eighth.
      expect((clicks - before.clicks) * clickMoa, at).toBeGreaterThanOrEqual(-0.25);
      expect(Math.abs(addedMoa - before.addedMoa), at).toBeLessThan(
        2 * clickMoa + 0.15 * Math.max(1, mostMoa),
      );
    }
  }
});

/** What makes each shot miss, by how much more angle a distance needs than is calculated. */
const MISSES: Readonly<Record<string, (calculated: BallisticSolution, shooter: Shooter) => number>> = {
  'a zero that is off': () => 1.8 * RADIANS_PER_MOA,
  'a slow bullet': (calculated, { rifle, load }) =>
    moreFor(calculated, rifle, { ...load, muzzleVelocityFps: 0.95 * load.muzzleVelocityFps }),
  'more drag': (calculated, { rifle, load }) =>
    moreFor(calculated, rifle, { ...load, bcG7: 0.8 * load.bcG7 }),
  'clicks that move less': ({ elevationRadSigned }) => 0.12 * elevationRadSigned,
};

/**
 * A constant that tests and table entries further up refer to. That works because they call it
 * only when a test runs, after the whole module has been evaluated.
 */
const moreFor = (
  { elevationRadSigned, inputs }: BallisticSolution,
  rifle: RifleProfile,
  truth: LoadProfile,
) => calculateBallistics(rifle, truth, inputs.environment).elevationRadSigned - elevationRadSigned;

const GROUPS_M = [[300], [380], [500], [300, 400], [250, 330, 350]];

// Crosses each cause with both states of the zero, which makes eight tests, and each of them goes
// through all sets of groups.
test.each(
  Object.entries(MISSES).flatMap(([cause, missedRad]) =>
    [true, false].map((isZeroSeen) => ({ cause, missedRad, isZeroSeen })),
  ),
)(
  'what groups low by $cause ask for never gets less farther away, the zero being seen: $isZeroSeen',
  ({ missedRad, isZeroSeen }) => {
    for (const groupsM of GROUPS_M) {
      const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
      if (!isZeroSeen) shooter.rifle = { ...shooter.rifle, remountedAt: shooter.now() };
      for (const distanceM of isZeroSeen ? [100, ...groupsM] : groupsM) {
        const shot = shooter.fire(distanceM);
        const { calculation } = shot.snapshot;
        const dialledRad = shot.actualInitialDial.elevationClicks * clickRadians(shot.actualInitialDial);
        // The angle really needed less the one dialled. Taking the dial instead of the calculation
        // keeps its rounding out of the miss, so that the result describes the cause alone.
        const lowRad = calculation.elevationRadSigned + missedRad(calculation, shooter) - dialledRad;
        const lowCm = Math.tan(lowRad) * distanceM * 100;
        shooter.enterResult(shot, { impactVertical: sidedTextOf((-lowCm).toFixed(1)), shotCount: '5' });
      }
      const farthestM = Math.max(...groupsM);
      const curve = dialled(
        shooter,
        Array.from({ length: 30 }, (_, index) => farthestM + 25 * index),
      );
      const clickMoa = shooter.rifle.clickValue;
      let mostMoa = 0;
      for (const [index, { distanceM, clicks, addedMoa }] of curve.entries()) {
        const at = `groups at ${groupsM} m, dialled at ${distanceM} m`;
        expect(clicks, at).toBeGreaterThanOrEqual(curve[index - 1]?.clicks ?? 0);
        // Each number is rounded to a click.
        expect(addedMoa, at).toBeGreaterThan(mostMoa - 1.01 * clickMoa);
        // Keeps the highest value so far instead of the last one. A decline by a little at each
        // distance would otherwise slip through the tolerance of one click.
        mostMoa = Math.max(mostMoa, addedMoa);
      }
    }
  },
);

// The first two rows hold the same groups in opposite order, so the rule is checked whichever of
// them was shot last.
test.each([
  [
    [350, 0],
    [330, -6.6],
  ],
  [
    [330, -6.6],
    [350, 0],
  ],
  [
    [350, 0],
    [330, -12],
  ],
  [
    [400, -12],
    [430, 0],
  ],
] as const)(
  'two groups near each other that disagree, [m, cm high] %j and %j, make no nearer target need more clicks',
  (...groups) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    shooter.rifle = { ...shooter.rifle, remountedAt: shooter.now() };
    for (const [distanceM, highCm] of groups)
      shooter.enterResult(shooter.fire(distanceM), {
        impactVertical: sidedTextOf(`${highCm}`),
        shotCount: '3',
      });
    const distancesM = Array.from({ length: 60 }, (_, index) => 200 + 10 * index);
    const clicks = dialled(shooter, distancesM).map((each) => each.clicks);
    // Equal to its own sorted copy means that clicks never fall with distance, while neighbours
    // may share a number. The copy leaves the original order untouched for the comparison.
    expect(clicks).toEqual(clicks.toSorted((a, b) => a - b));
  },
);

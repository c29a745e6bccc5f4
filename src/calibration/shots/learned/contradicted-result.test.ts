/*
 * Checks when `contradictedResult` finds that one load hardly shot a group beside the others,
 * which group it names, and how `againstText` and `missText` tell that. Each test lets a shooter
 * fire and enter its groups one after another and gathers rifle, load and ledger into a document
 * only afterwards, so that the document holds them all. The question is then asked with a newly
 * calculated solution. Two tests also read `learnedMisses`, which has to give clicks whether two
 * groups agree or not.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../../ballistics/angles';
import { createDefaultData } from '../../../document/defaults';
import { sidedTextOf } from '../../../ui/form/sides';
import { createShooter } from '../../testing/outing';
import { againstText, missText } from '../result-texts';
import { contradictedResult, learnedMisses } from './learned-miss';
import type { RepeatedMiss } from './told-miss';

// Each row lists groups shot with the former scope, as metres and centimetres, and the text
// expected about the group that speaks against the last one. The empty pattern stands for no
// contradiction.
test.each([
  ['went to the same place', [[300, '-12']], /^$/],
  // Where that scope was zeroed, nobody knows.
  [
    'went elsewhere from an unknown zero',
    [[300, '0']],
    /^On 1 May, 0 clicks hit dead centre at 100 m\. One load/,
  ],
  [
    'went elsewhere from a zero that was seen',
    [
      [100, '0'],
      [300, '0'],
    ],
    /^On 1 May, \d+ UP hit dead centre at 300 m, in clicks of ¼ MOA\. One load/,
  ],
] as const)(
  'against a group stands what others did, also in clicks of a former scope, where that %s',
  (_, before, told) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    // With a temperature beside it, the velocity counts as measured, which leaves a slower load
    // less room to explain a miss; the next test compares both.
    shooter.load = { ...shooter.load, muzzleVelocityTemperatureC: 15 };
    const shoot = (distanceM: number, impactVertical: string) =>
      shooter.enterResult(shooter.fire(distanceM), {
        impactVertical: sidedTextOf(impactVertical),
        shotCount: '5',
      });
    // These have to be fired before the rifle is replaced below, so that they belong to the former
    // scope and its clicks.
    for (const [distanceM, high] of before) shoot(distanceM, high);
    const { clickUnit, clickValue, sightHeightMm, componentAttachments } = shooter.rifle;
    // Taken once, so that the former scope ends at the very moment at which the next one is
    // mounted.
    const until = shooter.now();
    const former = { clickUnit, clickValue, sightHeightMm, componentAttachments, scope: 'First', until };
    const mil = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
    shooter.rifle = { ...shooter.rifle, ...mil, scope: 'Next', remountedAt: until, formerMounted: [former] };
    shoot(100, '0');
    // 12 cm at 300 m are 0.4 mrad or about 1.4 MOA, beyond the 1 MOA that `apartFrom` grants at
    // the least. Where the former scope sent a group just as low, the load has done so twice, and
    // nothing speaks against it.
    shoot(300, '-12');
    const { rifle, load, ledger: calibration } = shooter;
    const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
    const contradicted = contradictedResult(document, shooter.calculate(300).solution);
    expect(contradicted ? againstText(contradicted.other) : '').toMatch(told);
    // The contradicted group was dialled on the scope of now, so its clicks need no unit beside
    // them, unlike those of the former scope.
    if (contradicted) expect(missText(contradicted)).not.toContain('in clicks of');
  },
);

test.each([
  ['a box says', undefined, false],
  ['a chronograph has measured', 10, true],
])(
  'a group that a slower load explains speaks against another one only where %s its velocity',
  (_, measuredAtC, isAgainst) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0, temperatureC: 3 } });
    const mil = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
    shooter.rifle = { ...shooter.rifle, ...mil };
    const box = { bulletWeightGrains: 69.45, bcG7: 0.154, muzzleVelocityFps: 2953, powderChargeGrains: 0 };
    shooter.load = { ...shooter.load, ...box, muzzleVelocityTemperatureC: measuredAtC };
    // These are 0.27 mrad low at 100 m and 0.6 mrad at 300 m. A zero that is off would give the
    // same angle at both, while a slower load misses by more where the angle asked for is larger.
    for (const [distanceM, impactVertical] of [
      [100, '-2.7'],
      [300, '-18'],
    ] as const)
      shooter.enterResult(shooter.fire(distanceM), { impactVertical, shotCount: '5' });
    const { rifle, load, ledger: calibration } = shooter;
    const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
    expect(contradictedResult(document, shooter.calculate(300).solution) !== null).toBe(isAgainst);
  },
);

test('two groups that a scope which is off sends equally far beside don’t speak against each other', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  shooter.load = { ...shooter.load, muzzleVelocityTemperatureC: 15 };
  // 46.4 cm at 400 m are 1.16 mrad and 66.8 cm at 600 m are 1.11 mrad: nearly the same angle, as a
  // shifted zero gives at every distance.
  for (const [distanceM, impactVertical, shotCount] of [
    [400, '46.4 high', '5'],
    [600, '66.8 high', '3'],
  ] as const)
    shooter.enterResult(shooter.fire(distanceM), { impactVertical, shotCount });
  const { rifle, load, ledger: calibration } = shooter;
  const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
  const { solution } = shooter.calculate(500);
  expect(contradictedResult(document, solution)).toBeNull();
  const [miss] = learnedMisses(document, solution);
  // What the advice adds to the calculated clicks, as an angle; negative, as both groups were
  // high. Four digits allow 0.00005 rad, less than a click of ¼ MOA (0.000073 rad) but more than
  // rounding to whole clicks takes.
  const lackedRad = (miss!.neededClicks![0] - solution.elevationClicks) * clickRadians(solution.inputs);
  expect(lackedRad).toBeCloseTo(-0.00112, 4);
});

test.each([
  ['first', [400, 600, 800]],
  ['last', [800, 600, 400]],
  ['between', [600, 400, 800]],
])('of several groups, only the one is named without which the others agree, shot %s', (_, distancesM) => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  shooter.load = { ...shooter.load, muzzleVelocityTemperatureC: 15 };
  // The group at 100 m comes first in every order and shows the zero; only the order of the
  // farther ones changes.
  for (const distanceM of [100, ...distancesM]) {
    // 20 cm at 400 m are 0.5 mrad, or about 1.7 MOA, while the groups nearer and farther are
    // centred.
    const impactVertical = distanceM === 400 ? '20 high' : '0';
    shooter.enterResult(shooter.fire(distanceM), { impactVertical, shotCount: '5' });
  }
  const { rifle, load, ledger: calibration } = shooter;
  const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
  for (const distanceM of distancesM) {
    const contradicted = contradictedResult(document, shooter.calculate(distanceM).solution);
    if (distanceM === 400) expect(contradicted).not.toBeNull();
    // Asked from the other distances, it may find nothing; if it does find something, that must be
    // the group at 400 m and no true one.
    if (!contradicted) continue;
    expect(contradicted.shot.target.distanceM).toBe(400);
    // This wording goes with a result that has no `other`: all the rest agree, so no single group
    // is named.
    expect(againstText(contradicted.other)).toMatch(/^Your other results speak against/);
  }
});

test('two groups that speak against each other, both being low, are asked for no fewer clicks than either has shown', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  // They are 0.5 and 1 mrad low, so both ask for at least 0.5 mrad more. `withDoubt` draws the
  // clicks towards that common part, and not back to the solution’s.
  for (const impactVertical of ['-15', '-30'])
    shooter.enterResult(shooter.fire(300), { impactVertical, shotCount: '5' });
  const { rifle, load, ledger: calibration } = shooter;
  const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
  const { solution } = shooter.calculate(300);
  expect(contradictedResult(document, solution)).not.toBeNull();
  const shown = calibration.dopeObservations.map((each) => each.observedCorrection!.elevation.clicks);
  // With an empty list this would throw, so the test also demands that some advice is left.
  const [{ neededClicks }] = learnedMisses(document, solution) as [RepeatedMiss];
  // The corrections aren’t whole clicks but the advice is, so the bounds are widened to the next
  // whole click on either side.
  for (const clicks of neededClicks!) {
    expect(clicks).toBeGreaterThanOrEqual(Math.floor(Math.min(...shown)));
    expect(clicks).toBeLessThanOrEqual(Math.ceil(Math.max(...shown)));
  }
});

test('beside a group that others contradict stands one that does so, and none that is off to the same side', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  shooter.load = { ...shooter.load, muzzleVelocityTemperatureC: 15 };
  // At 1000 m, 118 and 190 cm are 1.18 and 1.9 mrad high. The group at 118 is off to the same side
  // and so no witness against the one at 190; the centred group has to be named.
  for (const [distanceM, impactVertical] of [
    [100, '0'],
    [1000, '0'],
    [1000, '118 high'],
    [1000, '190 high'],
  ] as const)
    shooter.enterResult(shooter.fire(distanceM), { impactVertical, shotCount: '5' });
  const { rifle, load, ledger: calibration } = shooter;
  const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
  const contradicted = contradictedResult(document, shooter.calculate(1000).solution);
  expect(missText(contradicted!)).toContain('190 cm high');
  expect(againstText(contradicted!.other)).toMatch(/hit dead centre at 1000 m\. One load hardly does both/);
});

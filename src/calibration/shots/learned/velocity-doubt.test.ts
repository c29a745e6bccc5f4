/*
 * Checks when a miss beyond the zero casts doubt on the load's velocity, its zero or its scope,
 * and which words come of it. The tests fire shots through a shooter helper, enter where the
 * groups hit, and put rifle, load and ledger into one document. The ledger is read from the
 * shooter after the results are entered, so that they count. velocityDoubt then judges one shot,
 * and its doubt is checked by side or through the texts of nextOfDoubt and unmeasuredText.
 */
import { expect, test } from 'vitest';
import type { Environment } from '../../../ballistics/environment/environment';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import type { LocalData } from '../../../document/local-data';
import { keptBeside } from '../../../records/velocity/kept-velocity';
import type { OtherMean } from '../../../records/velocity/measured-velocity';
import { createShooter } from '../../testing/outing';
import { besideDeveloped, nextOfDoubt, unmeasuredText, velocityDoubt } from './velocity-doubt';

/**
 * The patterns below spell this velocity out as 2700 fps, so they hold only as long as the example
 * load keeps it.
 */
const { id: loadId, muzzleVelocityFps } = exampleLoad;
const CALM = { windSpeedKmh: 0 };
/** A session as its members say; with its mean in the load since, which had nearly that before. */
const measured = (members: object, appliedFps = muzzleVelocityFps) => ({
  loads: [{ ...exampleLoad, muzzleVelocityFps: appliedFps }],
  chronographSessions: [{ id: 's1', loadId, ...members }] as unknown as LocalData['chronographSessions'],
});
/**
 * Load and session carry the same number here, so the velocity counts as measured and a low group
 * alone raises no doubt.
 */
const appliedVelocity = (appliedFps: number) => measured({ appliedVelocity: { appliedFps } }, appliedFps);

test.each<
  [
    distanceM: number,
    impactVertical: string,
    changes: Partial<LocalData>,
    side: string | undefined,
    zeroCm?: string,
  ]
>([
  [300, '-6', {}, 'low'],
  [300, '+6', {}, 'high'],
  [300, '-6', appliedVelocity(muzzleVelocityFps), undefined],
  [300, '-6', appliedVelocity(muzzleVelocityFps + 1.6), undefined],
  [300, '-6', measured({ meanFps: muzzleVelocityFps - 3 }), undefined],
  [300, '-6', measured({ meanFps: muzzleVelocityFps - 30 }), 'low'],
  [300, '-2', {}, undefined], // as likely the shooter's
  [100, '-6', {}, undefined], // tells of the zero
  [300, '-25', measured({ meanFps: muzzleVelocityFps }), 'low'], // no velocity did that
  [300, '-12', {}, undefined, '-4'], // so does this one
])('at %d m, %s cm off asks for the velocity: %j, %s', (distanceM, impactVertical, changes, side, zeroCm) => {
  const shooter = createShooter();
  // A group 4 cm low at 100 m is 0.4 mrad, and 12 cm low at 300 m is 0.4 mrad too. The zero then
  // explains the whole miss, and velocityDoubt returns null.
  if (zeroCm) shooter.enterResult(shooter.fire(100), { impactVertical: zeroCm });
  const shot = shooter.fire(distanceM);
  shooter.enterResult(shot, { impactVertical });
  const { rifle, load, ledger } = shooter;
  const document = {
    ...createDefaultData(),
    rifles: [rifle],
    loads: [load],
    calibration: ledger,
    ...changes,
  };
  // The changes were spread last, so their loads replace the shooter's and fit the session that
  // comes with them.
  expect(velocityDoubt(document, shot.id)?.side).toBe(side);
});

// One shooter goes through three steps whose order matters: a miss before the zero was hit, the
// hit that confirms it, and another miss that is then put to the velocity.
test('a zero that nobody has confirmed comes before the velocity', () => {
  const shooter = createShooter({ load: { ...exampleLoad, verified: false } });
  const { rifle, load } = shooter;
  const loads = [load, { ...load, id: 'other', name: 'Hunting load' }];
  const told = (distanceM: number, impactVertical: string) => {
    const shot = shooter.fire(distanceM);
    shooter.enterResult(shot, { impactVertical });
    // The ledger is read anew on each call, since it has to hold the result entered just above.
    const document = { ...createDefaultData(), rifles: [rifle], loads, calibration: shooter.ledger };
    const doubt = velocityDoubt(document, shot.id);
    return doubt && nextOfDoubt(doubt);
  };
  expect(told(300, '-6')).toMatch(/^Shoot at 100 m next: it is not confirmed/);
  // At the zero distance velocityDoubt returns null before it looks at the velocity. What this hit
  // changes shows only in the next miss.
  expect(told(100, '0')).toBeNull();
  expect(told(300, '-7')).toMatch(/^Is 2700 fps right\?/);
});

test.each<
  [
    first: [distanceM: number, impactVertical: string][],
    impactVertical: string,
    changes: Partial<LocalData>,
    told: RegExp,
  ]
>([
  [[], '-12', {}, /^The zero or the velocity may be off: shoot at 100 m first\.$/],
  [[], '-25', measured({ meanFps: muzzleVelocityFps }), /^The zero may be off: shoot at 100 m first\.$/],
  // By that, the scope was zeroed.
  [[[200, '0']], '-12', {}, /^Is 2700 fps right\?/],
  [[[300, '0']], '-25', measured({ meanFps: muzzleVelocityFps }), /^The scope may have been knocked: /],
  // No box is wrong by a fifth.
  [[[100, '0']], '-25', {}, /^The scope may have been knocked: shoot at 100 m first\.$/],
])(
  'after %j, a group %s cm off at 300 m has a cause that may be so large',
  (first, impactVertical, changes, told) => {
    const shooter = createShooter({ trueBcG7: exampleLoad.bcG7 });
    // These results have to be there before the shot at 300 m, as they decide whether the zero
    // counts as seen. An empty list leaves it never seen.
    for (const [distanceM, hit] of first)
      shooter.enterResult(shooter.fire(distanceM), { impactVertical: hit });
    const shot = shooter.fire(300);
    shooter.enterResult(shot, { impactVertical });
    const { rifle, load, ledger } = shooter;
    const document = {
      ...createDefaultData(),
      rifles: [rifle],
      loads: [load],
      calibration: ledger,
      ...changes,
    };
    expect(unmeasuredText(velocityDoubt(document, shot.id)!)).toMatch(told);
  },
);

// Warmth is named only where it explains the side of the miss. With a velocity measured at -15 °C,
// the powder is warmer at the shot and flies faster, which fits a high group but not a low one.
test.each([
  ['+6', -15, 'Is 2700 fps right? It was measured at -15 °C, and warm powder is faster.'],
  ['-6', 55, 'Is 2700 fps right? It was measured at 55 °C, and cold powder is slower.'],
  ['-6', -15, undefined],
  ['+6', 15, undefined],
])(
  'a group %s cm off with a velocity that its record calls measured, at %d °C, asks for no session: %s',
  (impactVertical, muzzleVelocityTemperatureC, told) => {
    const shooter = createShooter({ load: { ...exampleLoad, muzzleVelocityTemperatureC } });
    // Without this hit, the zero would come before the velocity in the text.
    shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
    const shot = shooter.fire(300);
    shooter.enterResult(shot, { impactVertical });
    const { rifle, load, ledger } = shooter;
    const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration: ledger };
    const doubt = velocityDoubt(document, shot.id);
    // The sentence on the scope's tracking is cut off, because it depends on the click and not on
    // the warmth. A missing doubt is null, hence the fallback for undefined.
    expect(doubt && unmeasuredText(doubt).replace(/ The scope may also .*/, '')).toBe(told ?? null);
    const developed = { fps: muzzleVelocityFps, isOfThisBarrel: true };
    // Load development that found the load's own velocity does not remove a doubt about warmth, so
    // the same object comes back. A null doubt is handed through as well.
    expect(besideDeveloped(doubt, developed)).toBe(doubt);
  },
);

test('what load development has measured is in no doubt, and is named where the load says something else', () => {
  const shooter = createShooter();
  const shot = shooter.fire(300);
  shooter.enterResult(shot, { impactVertical: '-6' });
  const { rifle, load, ledger } = shooter;
  const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration: ledger };
  const doubt = velocityDoubt(document, shot.id);
  const developed = (fps: number, isOfThisBarrel = true) => ({
    fps,
    isOfThisBarrel,
    analysisId: 'analysis',
    testPointId: 'point',
  });
  // 3 fps is not another velocity, so the gap is closed, and this small miss leaves nothing to ask
  // of the scope alone.
  expect(besideDeveloped(doubt, developed(muzzleVelocityFps + 3))).toBeNull();
  // What another barrel measured says nothing here, so the doubt comes back untouched.
  expect(besideDeveloped(doubt, developed(muzzleVelocityFps + 3, false))).toBe(doubt);
  const other = besideDeveloped(doubt, developed(2611.8))!;
  // The first letter is left out so that the pattern fits whether or not these words begin a
  // sentence.
  const isNamed = expect.stringMatching(/oad development measured 2611\.8 fps/);
  // nextOfDoubt names a velocity that was measured otherwise even while the zero is open.
  // unmeasuredText may put the zero first, so openZero is set to null for it.
  expect([nextOfDoubt(other), unmeasuredText({ ...other, openZero: null })]).toEqual([isNamed, isNamed]);
});

test('a session that measured another velocity is named, and settled once its owner keeps the load’s', () => {
  const shooter = createShooter();
  const shot = shooter.fire(300);
  shooter.enterResult(shot, { impactVertical: '-6' });
  const { rifle, load, ledger } = shooter;
  const document = {
    ...createDefaultData(),
    ...measured({ meanFps: 2610, createdAt: '2026-05-10T12:00:00.000Z', facts: { firedOn: '2026-05-10' } }),
    rifles: [rifle],
    loads: [load],
    calibration: ledger,
  };
  // Only the session is taken from measured() here, since the shooter's own load replaces its
  // loads. Its mean lies 90 fps below the 2700 of the load.
  const doubt = velocityDoubt(document, shot.id)!;
  expect(nextOfDoubt(doubt)).toMatch(/Your session of 10 May.* measured 2610 fps\./);
  // The gap is typed as a union, and the cast is right only because the session's mean was named
  // just before.
  const confirmedChanges = [keptBeside(load, doubt.gap as OtherMean)];
  expect(velocityDoubt({ ...document, confirmedChanges }, shot.id)).toBeNull();
});

// The click counts as open only while markedClick gives back the very value that is recorded.
// 0.2425 MOA is 3 % less than 0.25 and is taken as measured.
test.each([
  [0.25, true],
  [0.2425, false],
])('a miss may be the scope’s as well, unless its click was measured: %d MOA', (clickValue, isNamed) => {
  const shooter = createShooter();
  // The click has to be set before the first shot, because each shot keeps the dial it was fired
  // with.
  shooter.rifle = { ...shooter.rifle, clickValue };
  shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
  const shot = shooter.fire(300);
  shooter.enterResult(shot, { impactVertical: '-6' });
  const { rifle, load, ledger } = shooter;
  const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration: ledger };
  const told = nextOfDoubt(velocityDoubt(document, shot.id)!);
  expect(told.includes('The scope may also track short.')).toBe(isNamed);
});

/**
 * A click of 0.1 mil is 0.1 mrad, one of 0.25 MOA about 0.073 mrad. A turret taken for tenths that
 * clicks in quarters stops about 27 % short, and the other way round goes about 38 % too far.
 */
const TENTHS = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
const QUARTERS = { clickUnit: 'moa', clickValue: 0.25 } as const;

// 365.76 m and 548.64 m are 400 and 600 yards. 19 cm low at 400 yards is about 0.52 mrad, which is
// 27 % of some 1.9 mrad; 27 cm high is about 0.74 mrad, or 38 % of nearly the same angle.
test.each<
  [recorded: typeof TENTHS | typeof QUARTERS, results: [distanceM: number, cm: string][], told: RegExp]
>([
  [
    TENTHS,
    [[365.76, '-19']],
    /^Does your scope click in ¼ MOA\? This miss fits that, and .* 0\.1 MRAD is true: Is 2700 fps right\?/,
  ],
  [
    TENTHS,
    [
      [365.76, '-19'],
      [548.64, '-54'],
    ],
    /^Does your scope click in ¼ MOA\?/,
  ],
  [QUARTERS, [[365.76, '+27']], /^Does your scope click in 0\.1 MRAD\?/],
  [TENTHS, [[365.76, '-10']], /^Is 2700 fps right\?/],
  // By that hit, the click is right.
  [
    TENTHS,
    [
      [300, '0'],
      [365.76, '-19'],
    ],
    /^The scope may have been knocked|^Is 2700 fps right\?/,
  ],
])(
  'a scope with clicks of %j is asked about where its misses fit other usual ones: %j',
  (recorded, results, told) => {
    const shooter = createShooter({ trueBcG7: exampleLoad.bcG7, conditions: CALM });
    shooter.rifle = { ...shooter.rifle, ...recorded };
    // Hardly anything is dialled at the zero, so this hit settles the zero without telling much of
    // the click.
    shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
    for (const [distanceM, impactVertical] of results)
      shooter.enterResult(shooter.fire(distanceM), { impactVertical });
    const { rifle, load, ledger } = shooter;
    const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration: ledger };
    // The shot fired last is asked about; results before it serve as evidence for or against
    // another click.
    const doubt = velocityDoubt(document, ledger.shotEvents.at(-1)!.id)!;
    expect(nextOfDoubt(doubt)).toMatch(told);
    expect(unmeasuredText(doubt)).toMatch(told);
  },
);

test('a scope that hit at its zero after the miss is not said to have been knocked, whatever its click', () => {
  const shooter = createShooter({ trueBcG7: exampleLoad.bcG7, conditions: CALM });
  shooter.rifle = { ...shooter.rifle, ...TENTHS };
  const missed = shooter.fire(365.76);
  shooter.enterResult(missed, { impactVertical: '-19' });
  // This hit comes after the miss, so the scope cannot have been knocked before it. With the
  // velocity measured too, no other cause is left open.
  shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
  const { rifle, ledger } = shooter;
  const sessions = measured({ meanFps: muzzleVelocityFps });
  const document = { ...createDefaultData(), rifles: [rifle], calibration: ledger, ...sessions };
  // The pattern is tied to the end of the text: nothing may follow on what else would be in doubt
  // if the record's click were true.
  expect(unmeasuredText(velocityDoubt(document, missed.id)!)).toMatch(/and the record says 0\.1 MRAD\.$/);
});

/** Every call is a minute later; between them, days may go by. */
function createCalendar() {
  let ms = Date.parse('2026-05-01T08:00:00.000Z');
  const wait = (days: number) => {
    ms += days * 86_400_000;
  };
  // The clock moves before it is read, so no two events share a time and their order stays clear.
  const now = () => {
    ms += 60_000;
    return new Date(ms).toISOString();
  };
  return { now, wait };
}

// A group that is off sideways as well points to the scope, unless the wind may have done it. So
// does a low group at a distance where the load had hit before.
test.each<
  [
    what: string,
    daysLater: number,
    rightCm: string,
    conditions: Partial<Environment>,
    asked: RegExp,
    distanceM?: number,
    hadHit?: boolean,
  ]
>([
  ['both ways on that day', 0, '+12', CALM, /^The scope may have been knocked: shoot at 100 m first\.$/],
  [
    'both ways, the wind being misjudged',
    0,
    '+4',
    { windSpeedKmh: 18, windFromClock: 3 },
    /^Is 2700 fps right\?/,
  ],
  [
    'both ways at 600 m, a light wind having been missed',
    0,
    '-6',
    { windSpeedKmh: 3, windFromClock: 3 },
    /^Is 2700 fps right\?/,
    600,
  ],
  ['low on that day', 0, '0', CALM, /^Is 2700 fps right\?/],
  ['low on another day, the first so far away', 3, '0', CALM, /^Is 2700 fps right\?/],
  ...[0, 3].map((daysLater): [string, number, string, typeof CALM, RegExp, number, boolean] => [
    `low where it had hit ${daysLater} days before`,
    daysLater,
    '0',
    CALM,
    /^The scope may have been knocked: shoot at 100 m first\.$/,
    300,
    true,
  ]),
])(
  'a zero that was confirmed, then a group %s',
  (_, daysLater, impactHorizontal, conditions, asked, distanceM = 300, hadHit = false) => {
    const { now, wait } = createCalendar();
    const shooter = createShooter({ now, conditions });
    // This is asked twice of the same shot, so it reads the ledger afresh each time.
    const told = (shotId: string) => {
      const { rifle, load, ledger } = shooter;
      const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration: ledger };
      return nextOfDoubt(velocityDoubt(document, shotId)!);
    };
    const hitAtZero = () => shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
    hitAtZero();
    if (hadHit) shooter.enterResult(shooter.fire(distanceM), { impactVertical: '0' });
    wait(daysLater);
    // The wind of the solution is dialled, so the sideways impact entered below is what remains
    // beside it.
    const { windClicks } = shooter.calculate(distanceM).solution;
    const shot = shooter.fire(distanceM, undefined, `${windClicks}`);
    // This gives -6 cm at 300 m and -12 cm at 600 m, both 0.2 mrad low, so that the rows do not
    // differ in the angle of the miss.
    shooter.enterResult(shot, { impactVertical: `${-distanceM / 50}`, impactHorizontal });
    expect(told(shot.id)).toMatch(asked);
    // A hit there since then settles it.
    hitAtZero();
    // Only the ledger has grown since the last check: a doubt also follows from what was shot
    // after the miss.
    expect(told(shot.id)).toMatch(/^Is 2700 fps right\?/);
  },
);

// The same low group twice with a good zero in between speaks for the load. Without that hit, the
// scope may have been off for both.
test.each([
  [true, /^Is 2700 fps right\?/],
  [false, /^The scope may have been knocked/],
])(
  'a second group as low as the one before is no sign of a knock where the load hit at the zero in between: %s',
  (hitBetween, asked) => {
    const { now, wait } = createCalendar();
    const shooter = createShooter({ now, conditions: CALM });
    const shoot = (distanceM: number, impactVertical: string) => {
      const shot = shooter.fire(distanceM);
      shooter.enterResult(shot, { impactVertical });
      const { rifle, load, ledger } = shooter;
      const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration: ledger };
      return velocityDoubt(document, shot.id);
    };
    shoot(100, '0');
    wait(3);
    // 60 cm at 600 m is 1 mrad, about 3.4 MOA.
    expect(unmeasuredText(shoot(600, '-60')!)).toMatch(/^The scope may have been knocked/);
    if (hitBetween) shoot(100, '0');
    wait(3);
    expect(unmeasuredText(shoot(600, '-60')!)).toMatch(asked);
  },
);

test('after the zero was moved, the next shot goes at the one of now', () => {
  const shooter = createShooter({ trueBcG7: exampleLoad.bcG7 });
  const shot = shooter.fire(600);
  shooter.enterResult(shot, { impactVertical: '-40' });
  const { rifle, load, ledger } = shooter;
  // Only the rifle in the document changes. The shot's snapshot keeps the zero it was calculated
  // with, and the text must not send the shooter back to that one.
  const rifles = [{ ...rifle, zeroDistanceM: 200 }];
  const document = { ...createDefaultData(), rifles, loads: [load], calibration: ledger };
  expect(unmeasuredText(velocityDoubt(document, shot.id)!)).toMatch(/shoot at 200 m first\.$/);
});

// At 600 m, 17 cm is about 1 MOA, which 20 °C more can explain; 60 cm is about 3.4 MOA and too
// much for it. With powder as warm as before, warmth explains nothing.
test.each<[string, thenC: number, nowC: number, cm: string, told: RegExp]>([
  [
    'high with warmer powder',
    14,
    34,
    '+17',
    /^Is 2700 fps right\? It was measured at 14 °C, and warm powder/,
  ],
  ['high with powder as warm', 14, 14, '+40', /^The scope may have been knocked/],
  ['higher than warmer powder does', 14, 34, '+60', /^The scope may have been knocked/],
])(
  'a load that had hit as far away, and goes %s, has the cause first that was announced',
  (_, thenC, nowC, impactVertical, told) => {
    // The shooter is given this very object, and its temperature is changed further down. A copy
    // would leave the last shot in the old air.
    const conditions = { ...CALM, temperatureC: thenC };
    const load = { ...exampleLoad, muzzleVelocityTemperatureC: thenC };
    const { now, wait } = createCalendar();
    const shooter = createShooter({ trueBcG7: exampleLoad.bcG7, conditions, load, now });
    // The hit at 600 m matters as much as the one at the zero: it shows that the load flew as
    // calculated while the powder was at thenC.
    for (const distanceM of [100, 600]) shooter.enterResult(shooter.fire(distanceM), { impactVertical: '0' });
    wait(77);
    conditions.temperatureC = nowC;
    const shot = shooter.fire(600);
    // With five shots, the miss is less easily put down to a small group, which velocityDoubt
    // would drop.
    shooter.enterResult(shot, { impactVertical, shotCount: '5' });
    const { rifle, ledger } = shooter;
    const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration: ledger };
    expect(nextOfDoubt(velocityDoubt(document, shot.id)!)).toMatch(told);
  },
);

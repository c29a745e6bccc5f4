/*
 * Checks when a solution gets a warning beside its clicks, and in what words: for a bullet near or
 * below the speed of sound, for powder much warmer or colder than when it was measured, and for a
 * velocity of uncertain origin. The tests build a solution, describe by small functions what was
 * measured of the load, and read the notices that come back. Warmth can be known from the
 * calibration, the velocity or later groups, and many cases settle which of these speaks. Silence
 * is tested as carefully as the warnings.
 */
import { expect, test } from 'vitest';
import { createDefaultEnvironment } from '../ballistics/environment/environment';
import { calculateBallistics } from '../ballistics/firing-solution';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import type { RepeatedMiss } from '../calibration/shots/learned/told-miss';
import { createDefaultData } from '../document/defaults';
import { flightNotices } from './flight-notices';
import { type Measured, unsureVelocity } from './temperature-notices';

const { settings } = createDefaultData();

// What counts is whether the bullet slows down through the speed of sound. One leaving at 1050 fps
// is slower than sound from the start, so mach 0.9 at the target is no news.
test.each<[string, { mach: number; muzzleVelocityFps?: number }, string[]]>([
  ['a fast bullet', { mach: 1.4 }, []],
  ['one that has slowed down', { mach: 0.85 }, ['slow bullet']],
  ['one that has long been slower than sound', { mach: 0.7 }, ['slow bullet']],
  ['a quiet load', { mach: 0.9, muzzleVelocityFps: 1050 }, []],
])('%s: %j', (_, { muzzleVelocityFps = 2700, ...flight }, doubts) => {
  const solution = {
    ...flight,
    inputs: { muzzleVelocityFps },
  };
  // No temperature is known here, so the notices can come only from the flight itself.
  const notices = flightNotices(
    solution as BallisticSolution,
    { calibratedAtC: () => [], velocityAtC: () => null, measuredNearest: () => undefined },
    settings,
    [],
  );
  expect(notices.map(({ aloud }) => aloud.doubt)).toEqual(doubts);
});

// The columns are the warmth of the calibration, that of the velocity, and today's. One close
// match is enough for silence: calibrated at 12 °C but measured at 30 °C, a load used at 32 °C
// gets no notice. When both are far off, as 24 and 26 °C are from -7 °C, the text names both.
test.each([
  [
    'shot in the cold and used in the heat',
    [-20],
    null,
    26,
    /^The calibration was shot at -20.°C\. Now it is 26.°C: warm powder is faster, and these clicks may hit high/,
  ],
  [
    'shot and measured in summer',
    [24],
    26,
    -7,
    /^The calibration was shot at 24.°C and the muzzle velocity was measured at 26.°C\. Now it is -7.°C: cold powder is slower, and these clicks may hit low\. Measure/,
  ],
  ['shot and used in spring', [12], 14, 21, /^$/],
  ['measured again in the heat', [12], 30, 32, /^$/],
  [
    'with a velocity of summer',
    [],
    30,
    2,
    /^The muzzle velocity was measured at 30.°C\. Now it is 2.°C: cold powder is slower, and these clicks may hit low/,
  ],
])('a load that was %s', (_, calibratedAtC, velocityAtC, temperatureC, text) => {
  const environment = { ...createDefaultEnvironment(), temperatureC };
  const solution = calculateBallistics(exampleRifle, exampleLoad, environment);
  const notices = flightNotices(
    solution,
    {
      calibratedLoad: exampleLoad,
      calibratedAtC: () => calibratedAtC,
      velocityAtC: () => velocityAtC,
      measuredNearest: () => undefined,
    },
    settings,
    [],
  );
  // The texts are joined, so the empty pattern passes only if no notice at all was given.
  expect(notices.map((notice) => notice.text).join('\n')).toMatch(text);
});

// warmerC counts from today's 35 °C to the air of the groups: 35 - 20 = 15 °C. A mean over several
// days is told as an average.
test.each([
  [
    'shot on a colder day',
    { warmerC: -20 },
    /^The groups behind these clicks were shot at 15.°C\. Now it is 35.°C: warm powder/,
  ],
  [
    'shot on several colder days',
    { warmerC: -20, isMeanWarmth: true },
    /^The groups behind these clicks were shot, on average, at 15.°C\./,
  ],
  ['shot in such air, whatever the velocity was measured in', { warmerC: 0 }, /^$/],
])('clicks by results that were %s', (_, warmth, text) => {
  const environment = { ...createDefaultEnvironment(), temperatureC: 35 };
  const solution = calculateBallistics(exampleRifle, exampleLoad, environment);
  const miss = {
    turret: 'elevation',
    side: 'low',
    neededClicks: [139, 141],
    ...warmth,
  } as unknown as RepeatedMiss;
  const measured = {
    calibratedLoad: exampleLoad,
    calibratedAtC: () => [],
    // The velocity's 10 °C is 25 degrees from today, yet groups shot in today's air keep that
    // quiet.
    velocityAtC: () => 10,
    measuredNearest: () => undefined,
  };
  const notices = flightNotices(solution, measured, settings, [miss]);
  expect(notices.map((notice) => notice.text).join('\n')).toMatch(text);
});

const [QUIETLY, LOUDLY] = ['quietly', 'aloud'];

// In the fourth column null stands for a velocity measured in air that nobody noted, and undefined
// for one that nobody is known to have measured. The second kind weighs more: it is told nearer,
// and aloud in the cold or far beyond the calibration.
test.each([
  ['measured in air that nobody has noted', 900, 15, null, [], QUIETLY],
  ['the same, where no velocity shows', 350, 15, null, [], undefined],
  ['the same, where the powder is far colder than on most days', 350, -20, null, [], QUIETLY],
  ['measured at a known temperature', 900, 15, 15, [], undefined],
  ['calibrated since', 900, 15, null, [15], undefined],
  ['copied from a box, and calibrated about as far away', 750, 15, undefined, [15], undefined],
  ['the same, farther than that', 850, 15, undefined, [15], LOUDLY],
  ['copied from a box, near', 200, 15, undefined, [], undefined],
  ['the same, in the cold', 300, -15, undefined, [], LOUDLY],
  ['the same, far away', 500, 15, undefined, [], QUIETLY],
])(
  'what nobody knows of a velocity stands beside the clicks where it moves them: %s',
  (_, targetDistanceM, temperatureC, atC, calibratedAtC, told) => {
    const environment = { ...createDefaultEnvironment(), targetDistanceM, temperatureC };
    const solution = calculateBallistics(exampleRifle, exampleLoad, environment);
    // The calibration reaches to 600 m, or to 0 if there is none. That separates the rows at 750
    // m, which stays silent, and at 850 m, which is told aloud.
    const measured = {
      calibratedLoad: exampleLoad,
      calibratedAtC: () => calibratedAtC,
      calibratedToM: calibratedAtC.length && 600,
      velocityAtC: () => atC,
      isVelocityOnlyTyped: () => atC === undefined,
    };
    const unsure = unsureVelocity(solution, measured);
    // Three outcomes are told apart: no notice gives undefined, and a notice is loud or quiet by
    // whether it has something to say aloud.
    expect(unsure ? (unsure.aloud ? LOUDLY : QUIETLY) : undefined).toBe(told);
    // A group tells more than a box.
    if (atC === undefined) expect(unsureVelocity(solution, measured, 'hit')).toBeNull();
  },
);

// The other session is offered only if its air is nearer to today's than that of the velocity in
// use. At -20 °C, 6 °C is nearer than 30 °C but still 26 degrees off, so the advice to measure
// stays as well.
test.each<[string, number, { velocityAtC: number; nearestC: number }, RegExp]>([
  [
    'in such air',
    5,
    { velocityAtC: 30, nearestC: 6 },
    /hit low\. Your session of 5 May fits better: 2676.fps at 6.°C\.$/,
  ],
  [
    'nearer, and still in other air',
    -20,
    { velocityAtC: 30, nearestC: 6 },
    /fits better: .* at 6.°C\. Measure the velocity today, or check the clicks with a group\.$/,
  ],
  ['in no other air', 5, { velocityAtC: 30, nearestC: 30 }, /hit low\. Measure the velocity today/],
])('a load that was also measured %s', (_, temperatureC, { velocityAtC, nearestC }, text) => {
  const environment = { ...createDefaultEnvironment(), temperatureC };
  const solution = calculateBallistics(exampleRifle, exampleLoad, environment);
  const nearest = { by: 'your session of 5 May', fps: 2676, sessionId: 's', temperatureC: nearestC } as const;
  const measured = {
    ...{ calibratedLoad: exampleLoad, calibratedAtC: () => [], velocityAtC: () => velocityAtC },
    measuredNearest: () => nearest,
  };
  const [notice] = flightNotices(solution, measured, settings, []);
  expect(notice?.text).toMatch(text);
  // The notice carries a request exactly when it offers another session, so the text never points
  // to a choice that can't be opened.
  expect(notice?.request !== undefined).toBe(/fits better/.test(notice!.text));
});

test('a velocity that was measured in such air is offered also where results have changed the clicks: they hardly make up for all of it', () => {
  const environment = { ...createDefaultEnvironment(), temperatureC: 5 };
  const solution = calculateBallistics(exampleRifle, exampleLoad, environment);
  // The groups were shot 20 degrees warmer than today's 5 °C, so at 25 °C.
  const miss = { turret: 'elevation', side: 'low', neededClicks: [139, 141], warmerC: 20 };
  const nearest = { by: 'your session of 5 May', fps: 2676, sessionId: 's', temperatureC: 6 } as const;
  // With the velocity from 22 °C, 17 degrees off, its notice comes first and offers the session at
  // 6 °C. From 12 °C it is only 7 degrees off, and the groups speak instead.
  const noticeBeside = (velocityAtC: number) => {
    const measured = {
      ...{ calibratedLoad: exampleLoad, calibratedAtC: () => [], velocityAtC: () => velocityAtC },
      measuredNearest: () => nearest,
    };
    return flightNotices(solution, measured, settings, [miss as unknown as RepeatedMiss])[0];
  };
  expect(noticeBeside(22)).toMatchObject({
    text: expect.stringMatching(
      /^The muzzle velocity was measured at 22.*only a part of that\. Your session/,
    ),
    request: { kind: 'load' },
  });
  expect(noticeBeside(12)).toMatchObject({ text: expect.stringMatching(/^The groups behind these clicks/) });
});

// Between two measured temperatures the velocity is drawn on a straight line. From 2650 fps at -11
// °C to 2700 fps at 16 °C are 50 fps over 27 degrees; 3 °C lies 14 degrees up, so 2650 + 50 × 14 /
// 27 gives about 2676 fps. At 14 °C less than 4 fps are missing, and 25 °C lies outside the two,
// so neither is told.
test.each([
  [
    'on a day between them',
    { temperatureC: 3, targetDistanceM: 900 },
    /^By what was measured at 16.°C and -11.°C, these rounds leave with about 2676.fps at 3.°C\. .* 2700.fps, and may hit low\.$/,
  ],
  ['near', { temperatureC: 3, targetDistanceM: 300 }, /^$/],
  ['on a day like the one of the velocity in use', { temperatureC: 14, targetDistanceM: 900 }, /^$/],
  ['on a warmer day than both', { temperatureC: 25, targetDistanceM: 900 }, /^$/],
])('of a load that was measured in warm air and in cold, %s', (_, conditions, text) => {
  const environment = { ...createDefaultEnvironment(), ...conditions };
  const solution = calculateBallistics(exampleRifle, exampleLoad, environment);
  const inCold = { by: 'your session of 5 May', fps: 2650, sessionId: 's', temperatureC: -11 } as const;
  const measured: Measured = {
    ...{ calibratedLoad: exampleLoad, calibratedAtC: () => [], velocityAtC: () => 16 },
    // Answers with the cold session only if the caller's filter accepts -11 °C, so the code under
    // test decides which air may count.
    measuredNearest: (_nowC, isAmong = () => true) => (isAmong(-11) ? inCold : undefined),
  };
  expect(
    flightNotices(solution, measured, settings, [])
      .map((notice) => notice.text)
      .join(''),
  ).toMatch(text);
});

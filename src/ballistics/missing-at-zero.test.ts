/*
 * Checks what a shooter is told about the turrets after a group fired at the zero distance. Misses
 * in millimetres become angles, a real calculation supplies the rest of the shot, and the sentence
 * from howToZero is compared, in part or by its ending. The first table asks when a miss is worth
 * turning for, the second how clicks left out are explained, and the last test how half a click is
 * rounded.
 */
import { expect, test } from 'vitest';
import { clickRadians } from './angles';
import { createDefaultEnvironment } from './environment/environment';
import { calculateBallistics } from './firing-solution';
import { type GroupAtZero, howToZero, missingAtZero } from './missing-at-zero';
import { exampleLoad, exampleRifle } from './testing/firing-solution-examples';

const MPH_KMH = 1.609344;

/**
 * One click moves the hit by about 9.1 mm for mil, 6.6 mm for moa, 13.3 mm for far and 5 mm for
 * rimfire; the misses below are best read against these.
 */
const SCOPES = {
  mil: { clickUnit: 'mil', clickValue: 0.1, zeroDistanceM: 91.44, muzzleVelocityFps: 2700 },
  moa: { clickUnit: 'moa', clickValue: 0.25, zeroDistanceM: 91.44, muzzleVelocityFps: 2700 },
  far: { clickUnit: 'moa', clickValue: 0.25, zeroDistanceM: 182.88, muzzleVelocityFps: 2700 },
  rimfire: { clickUnit: 'mil', clickValue: 0.1, zeroDistanceM: 50, muzzleVelocityFps: 1070 },
} as const;

/**
 * lowMm is positive below the aim and rightMm to the right of it, so they ask for UP and LEFT.
 */
interface Seen extends GroupAtZero {
  lowMm: number;
  rightMm?: number;
  fromLeftMph?: number;
  isWindUnknown?: boolean;
}

/** What is told of a group that was fired with 0 on both scales. */
function toldOf(
  scope: keyof typeof SCOPES,
  { lowMm, rightMm = 0, fromLeftMph = 0, isWindUnknown = false, ...group }: Seen,
): string {
  const { muzzleVelocityFps, ...sight } = SCOPES[scope];
  // The twist is fixed because a crosswind also moves a spinning bullet up or down, and the twist
  // decides which.
  const rifle = { ...exampleRifle, ...sight, twistDirection: 'right' as const };
  const environment = {
    ...createDefaultEnvironment(),
    targetDistanceM: sight.zeroDistanceM,
    windSpeedKmh: fromLeftMph * MPH_KMH,
    windFromClock: 9,
  };
  const calculation = calculateBallistics(rifle, { ...exampleLoad, muzzleVelocityFps }, environment);
  // No mark at all means that the wind was entered, as in knownWind.
  const unmeasured = isWindUnknown ? { examples: ['windSpeedKmh' as const], outdated: [] } : undefined;
  const actualInitialDial = { elevationClicks: 0, windClicks: 0 };
  const shot = { snapshot: { calculation, rifle, unmeasured }, actualInitialDial };
  // The angles are those that would centre the group, hence the minus for a hit on the right. 8.9
  // mm low at 91.44 m is 0.0000973 rad, nearly one click of 0.1 mil.
  const [elevation = 0, wind = 0] = [lowMm, -rightMm].map((mm) => Math.atan2(mm, sight.zeroDistanceM * 1000));
  return howToZero(missingAtZero(shot, { elevation, wind }, group)!);
}

/** The clicks in that. */
const askedIn = (told: string): string => /turn it to (.*?) and set/.exec(told)?.[1] ?? told.slice(0, 5);

const sized = (extremeSpreadMm: number) => ({ size: { extremeSpreadMm } });

// The shot counts sit close to the limit of leastMissRad. At 91.44 m it is about 8.1 mm for eight
// shots and 10.3 mm for five, so 8.9 mm is a miss for the one and chance for the other. A measured
// spread of 6.4 mm brings the five down to about 6.1 mm, and one of 90 mm raises them to about
// 22.6 mm, more than the 20 mm they missed by.
test.each<[keyof typeof SCOPES, Seen, told: string]>([
  ['mil', { lowMm: 8.9, shotCount: 8 }, '1 UP / 0'],
  // 3 mph lift it by less than half a click.
  ['mil', { lowMm: 8.9, shotCount: 8, fromLeftMph: 3 }, '1 UP / 0'],
  ['mil', { lowMm: 8.9, rightMm: 4.3, shotCount: 8, fromLeftMph: 3 }, '1 UP / 0'],
  ['mil', { lowMm: -8.9, rightMm: 4.3, shotCount: 8, fromLeftMph: 3 }, '1 DOWN / 0'],
  ['mil', { lowMm: 8.9, shotCount: 8, fromLeftMph: 15 }, 'Leave'],
  // Twice such a wind does that, and no scope is turned for it.
  ['mil', { lowMm: 0, rightMm: 23, fromLeftMph: 7 }, 'Leave'],
  ['mil', { lowMm: 0, rightMm: 45, fromLeftMph: 7 }, '0 / 4 LEFT'],
  // So little sideways is chance, however high or low it went.
  ['mil', { lowMm: -1, rightMm: -6, shotCount: 5 }, 'Leave'],
  ['mil', { lowMm: -12, rightMm: -6, shotCount: 5 }, '1 DOWN / 0'],
  // Shots that lie near together know their centre.
  ['mil', { lowMm: 8.9, shotCount: 5 }, 'Leave'],
  ['mil', { lowMm: 8.9, shotCount: 5, ...sized(6.4) }, '1 UP / 0'],
  ['mil', { lowMm: 20, shotCount: 5, ...sized(30) }, '2 UP / 0'],
  ['mil', { lowMm: 20, shotCount: 5, ...sized(90) }, 'Leave'],
  ['moa', { lowMm: 8.9, shotCount: 8, fromLeftMph: 3 }, '1 UP / 0'],
  ['moa', { lowMm: 6, shotCount: 8, ...sized(8), fromLeftMph: 3 }, '1 UP / 0'],
  ['moa', { lowMm: 6, shotCount: 3, ...sized(8), fromLeftMph: 3 }, 'Leave'],
  ['rimfire', { lowMm: 5, shotCount: 10, ...sized(12), fromLeftMph: 3 }, '1 UP / 0'],
  // Its slow bullet is lifted by as much as it missed.
  ['rimfire', { lowMm: 5, shotCount: 10, ...sized(12), fromLeftMph: 8 }, 'Leave'],
])('%s: a group of %j is told %s', (scope, seen, told) => {
  expect(askedIn(toldOf(scope, seen))).toBe(told);
});

test.each<[keyof typeof SCOPES, Partial<Seen>, told: RegExp]>([
  [
    'mil',
    { lowMm: 65, rightMm: -5 },
    /7 UP \/ 0 and set the turrets’ scales to 0 there\. 1 RIGHT more may be chance\.$/,
  ],
  ['far', { rightMm: 12 }, /there\. 1 LEFT more may be chance\.$/],
  ['far', { rightMm: 12, fromLeftMph: 1 }, /there\. 1 LEFT more may be chance, or the wind\.$/],
  ['moa', { rightMm: 9, fromLeftMph: 3 }, /there\. 1 LEFT more were for that shot’s wind\.$/],
  ['moa', { rightMm: 12, fromLeftMph: 5 }, /there\. 2 LEFT more may be chance, or the wind\.$/],
  // Whoever has measured no wind shot in none that does so much.
  ['mil', { rightMm: -30, isWindUnknown: true }, /turn it to 4 UP \/ 0 .* the wind may have done it, which/],
  ['mil', { rightMm: -80, isWindUnknown: true }, /turn it to 4 UP \/ 9 RIGHT and set .* there\.$/],
])(
  'of a group that went sideways, only the clicks for its wind are called so: %s, %j',
  (scope, seen, told) => {
    // 40 mm low is clearly a miss, so the scope is turned in these rows and the sideways part
    // decides the ending. A row's own lowMm replaces it.
    expect(toldOf(scope, { lowMm: 40, shotCount: 5, ...seen })).toMatch(told);
  },
);

test.each([-15, 15, 45])(
  'half a click is rounded with what today’s air asks for, where the scope was zeroed at %d °C',
  (temperatureC) => {
    // The 200 m must follow the spread, which brings a zero distance of its own.
    const rifle = { ...exampleRifle, ...SCOPES.mil, zeroDistanceM: 200 };
    const ofShot = { windSpeedKmh: 0, temperatureC: -15, targetDistanceM: rifle.zeroDistanceM };
    const environment = { ...createDefaultEnvironment(), ...ofShot };
    // The pressure is the shot's, so that the rows differ in the temperature at zeroing alone.
    const ofZero = { temperatureC, stationPressureHpa: environment.pressureHpa };
    const calculation = calculateBallistics(rifle, exampleLoad, environment, {
      zeroAtmosphere: { ...ofZero, relativeHumidityPercent: 50, capturedAt: '' },
    });
    const actualInitialDial = { elevationClicks: 6, windClicks: 0 };
    // 5.5 clicks of 0.1 mil are 0.00055 rad, just between two settings. Zeroed at -15 °C the scope
    // meets the same temperature again, at 15 or 45 °C it does not, and the advice must be 6 UP in
    // all three.
    const centredRad = { elevation: 5.5 * clickRadians(rifle), wind: 0 };
    const shot = { snapshot: { calculation, rifle }, actualInitialDial };
    expect(askedIn(howToZero(missingAtZero(shot, centredRad, { shotCount: 5 })!))).toBe('6 UP / 0');
  },
);

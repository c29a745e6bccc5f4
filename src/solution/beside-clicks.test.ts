/*
 * Checks what is told, held and asked for beside the solved clicks. The tests of slope wind and
 * spin drift run the real solver on an example rifle and load, so their numbers depend on those
 * examples. The tests of the dials that a card asks for use corrections made by hand, where the
 * sums can be followed without the solver. Signed clicks count up and right as positive
 * throughout.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../ballistics/angles';
import { createDefaultEnvironment, type Environment } from '../ballistics/environment/environment';
import { calculateBallistics } from '../ballistics/firing-solution';
import { againstSpinDriftRad } from '../ballistics/spin-drift';
import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import {
  askedDial,
  type Correction,
  correctionText,
  dialsBeside,
  holdsOf,
  inLevelWind,
  largeClicks,
  signed as signedClicks,
  spinDrift,
  toldBeside,
} from './beside-clicks';

/**
 * A change is spread last, so it also replaces the wind of 18 km/h.
 */
const solve = (change: Partial<Environment>) =>
  calculateBallistics(exampleRifle, exampleLoad, {
    ...createDefaultEnvironment(),
    windSpeedKmh: 18,
    ...change,
  });
/**
 * For elevation only; the imported function of the same name, which takes the clicks of either
 * turret, is called signedClicks here.
 */
const signed = ({ elevationClicks, elevationDirection }: ReturnType<typeof solve>) =>
  elevationDirection === 'UP' ? elevationClicks : -elevationClicks;

test.each([-35, 35])(
  'at %i degrees, a head or tail wind along the slope hardly moves the clicks, and those for a level one stand beside them',
  (shotAngleDeg) => {
    const shot = { targetDistanceM: 780, shotAngleDeg };
    // The same slope without wind is the measure for both wind directions.
    const still = signed(solve({ ...shot, windSpeedKmh: 0 }));
    for (const windFromClock of [6, 12]) {
      const solution = solve({ ...shot, windFromClock });
      expect(Math.abs(signed(solution) - still)).toBeLessThanOrEqual(1);
      // Uphill, a level tail wind presses the bullet down.
      const isPressed = shotAngleDeg > 0 === (windFromClock === 6);
      // The wind presses the bullet down uphill from 6 o'clock and downhill from 12, where both
      // comparisons are false and so equal. Those two cases need over 5 clicks more than still
      // air, the other two over 5 fewer.
      const moved = inLevelWind(solution)!.clicks - still;
      expect(isPressed ? moved : -moved).toBeGreaterThan(5);
    }
  },
);

test.each([
  ['from the side', { shotAngleDeg: -35, windFromClock: 3 }],
  ['on flat ground', { shotAngleDeg: 2, windFromClock: 6 }],
  ['that moves no click', { shotAngleDeg: -35, windFromClock: 6, targetDistanceM: 100 }],
])('a wind %s is no news', (_, change) => {
  // The change is spread after the 780 m, so the last row is solved at 100 m. Null means that
  // there is no second number to tell.
  expect(inLevelWind(solve({ targetDistanceM: 780, ...change }))).toBeNull();
});

test('spin drift is told from where a click of the turret comes nearer to the truth, against the twist', () => {
  const near = solve({ targetDistanceM: 200, windSpeedKmh: 0 });
  const far = solve({ targetDistanceM: 914.4 });
  // The correction does exist at 200 m, but with 0 clicks, and toldBeside leaves out what adds
  // none. The hold still needs it.
  expect(toldBeside('wind', [spinDrift(near, 'right')!])).toEqual([]);
  expect(spinDrift(far, 'right')).toMatchObject({ clicks: 3, direction: 'LEFT' });
  expect(spinDrift(far, 'left')).toMatchObject({ clicks: 3, direction: 'RIGHT' });

  // Whatever the turret, no more than half a click of it is left out.
  for (const clickValue of [0.025, 0.05, 0.1]) {
    for (const targetDistanceM of [150, 200, 300, 400, 500, 600, 660, 700, 800, 900]) {
      const rifle = { ...exampleRifle, clickUnit: 'mil', clickValue } as const;
      const air = { ...createDefaultEnvironment(), windSpeedKmh: 0, targetDistanceM };
      const solution = calculateBallistics(rifle, exampleLoad, air);
      const toldMil = (spinDrift(solution)?.clicks ?? 0) * clickValue;
      const driftMil = Math.abs(againstSpinDriftRad(solution)) * 1000;
      // This bound holds because there is no wind to be rounded together with the drift. Beside
      // one, the whole clicks may differ from the drift by more than half a click, as the sum of
      // both is rounded.
      expect(Math.abs(toldMil - driftMil), `${targetDistanceM} m`).toBeLessThanOrEqual(clickValue / 2 + 1e-6);
    }
  }
});

test('the hold has spin drift in it at every distance, whether or not that is worth a click', () => {
  const distances = [200, 300, 400, 500, 600];
  const held = distances.map((targetDistanceM) => {
    const solution = solve({ targetDistanceM, windSpeedKmh: 0 });
    const [hold] = holdsOf('wind', solution, [spinDrift(solution)!]);
    // The hold is built from the exact clicks, not the whole ones, so turning it back into radians
    // must give the drift itself, even where the told clicks are 0.
    return signedClicks(hold!) * clickRadians(solution.inputs) - againstSpinDriftRad(solution);
  });
  for (const offRad of held) expect(offRad).toBeCloseTo(0, 8);
});

test('the spin drift at the zero is in the scope already: a rimfire rifle needs only the rest', () => {
  const rimfire = { ...exampleLoad, muzzleVelocityFps: 1070, bcG7: 0.07, bulletWeightGrains: 40 };
  const driftAt = (targetDistanceM: number, zeroDistanceM: number) => {
    const air = { ...createDefaultEnvironment(), windSpeedKmh: 0, targetDistanceM };
    return againstSpinDriftRad(calculateBallistics({ ...exampleRifle, zeroDistanceM }, rimfire, air));
  };
  expect(driftAt(50, 50)).toBeCloseTo(0, 10);
  expect(driftAt(100, 100)).toBeCloseTo(0, 10);
  // A centimetre there, and a quarter of that at 50 m.
  expect(driftAt(100, 50) * 100_000).toBeGreaterThan(-7);
  // Radians times 100,000 are millimetres at 100 m. The 2.5 mm that the zero takes away at 50 m
  // grow to 5 mm at 100 m, so of 10 mm about 5 are left, to the left and so negative.
  expect(driftAt(100, 50) * 100_000).toBeLessThan(-3);
  // Swapping zero and target turns the same difference of angles round.
  expect(driftAt(50, 100)).toBeCloseTo(-driftAt(100, 50), 5);
});

test('thin air takes no spin drift away: the shorter flight is a more stable one', () => {
  const rifle = { ...exampleRifle, clickUnit: 'mil', clickValue: 0.1 } as const;
  const told = [1013, 900, 700].map((pressureHpa) => {
    const air = { ...createDefaultEnvironment(), temperatureC: 15, pressureHpa, windSpeedKmh: 0 };
    return spinDrift(calculateBallistics(rifle, exampleLoad, { ...air, targetDistanceM: 780 }))?.clicks;
  });
  // A missing correction would give undefined and fail here, so this also proves that there is a
  // drift at each pressure.
  expect(told).toEqual([2, 2, 2]);
});

test('clicks and their spin drift are rounded once, together', () => {
  const solution = solve({ targetDistanceM: 914.4 });
  const click = clickRadians(solution.inputs);
  // The angle, the whole clicks and their direction must change together, because spinDrift
  // subtracts the solved clicks from the rounded sum of angles.
  const withWind = (clicks: number) => ({
    ...solution,
    windageRadSigned: clicks * click,
    windClicks: Math.abs(Math.round(clicks)),
    windDirection: clicks > 0 ? ('RIGHT' as const) : ('LEFT' as const),
  });
  // At 5.2 the solver shows 5; 5.2 less 2.9 is 2.3, so 2 are dialled and the drift adds 3 left. At
  // 5.4 the solver also shows 5, but the sum rounds to 3, so the drift adds only 2 left. The text
  // still says 3, since correctionText rounds the exact drift by itself.
  const told = [5, 5.2, 5.4, 5.6, 5.8, 6].map((clicks) => {
    const solved = withWind(clicks);
    const drift = spinDrift(solved)!;
    const { clicks: large, direction } = largeClicks('wind', solved, [drift]);
    return `${large} ${direction}, ${correctionText(drift)}`.replaceAll('\u00a0', ' ');
  });
  // It takes about 2.9 clicks.
  expect(told).toEqual([
    '2 RIGHT, 3 LEFT for spin drift included',
    '2 RIGHT, 3 LEFT for spin drift included',
    '3 RIGHT, 3 LEFT for spin drift included',
    '3 RIGHT, 3 LEFT for spin drift included',
    '3 RIGHT, 3 LEFT for spin drift included',
    '3 RIGHT, 3 LEFT for spin drift included',
  ]);
});

test('wind clicks are asked for with what surely belongs to them, and with what may have to be added', () => {
  const corrections: Correction[] = [
    { turret: 'wind', why: 'open miss at the zero', clicks: 3, direction: 'LEFT' },
    { turret: 'wind', why: 'spin drift', clicks: 2, direction: 'LEFT' },
  ];
  const asked = [5, 3, 2, 0, -1].map(
    (windClicks) =>
      askedDial({ elevationClicks: 0, windClicks: 5 }, { elevationClicks: 0, windClicks }, corrections)
        .windClicks,
  );
  // The drift makes 3 of the solved 5, and the open miss would make 0 of that. Only 3 and 0 are
  // answers of the card, so any other typed number is compared with the large clicks, 3.
  expect(asked).toEqual([3, 3, 3, 0, 3]);
});

test.each([
  [[17, 'RIGHT'], { zero: 3, drift: 2 }, [15, 12]],
  [[0, 'CENTER'], { zero: 3, drift: 2 }, [-2, -5]],
  [[1, 'RIGHT'], { zero: 2 }, [1, -1]],
  [[2, 'RIGHT'], { zero: 2 }, [2, 0]],
  [[17, 'RIGHT'], { drift: 2 }, [15]],
  [[0, 'CENTER'], { zero: 2 }, [0, -2]],
  [[17, 'RIGHT'], {}, [17]],
] as const)(
  'beside %j, with %j, what may have been dialled is %j',
  ([windClicks, windDirection], added, dials) => {
    const solution = { elevationClicks: 83, elevationDirection: 'UP', windClicks, windDirection } as const;
    const corrections = Object.entries(added).map(
      ([what, clicks]): Correction => ({
        turret: 'wind',
        why: what === 'zero' ? 'open miss at the zero' : 'spin drift',
        clicks,
        direction: 'LEFT',
      }),
    );
    // For 17 right, the drift gives 15 and the open miss then 12. Without an open miss both dials
    // are the same and are listed once.
    expect(dialsBeside(solution, corrections)).toEqual(
      dials.map((clicks) => ({ elevationClicks: 83, windClicks: clicks })),
    );
  },
);

test.each([
  [17, 17],
  [20, 20],
  [21, 21],
  [24, 24],
  [30, 20],
  [-17, 20],
])('of the elevations that the card asks for, %i typed is compared with %i', (elevationClicks, asked) => {
  const corrections: Correction[] = [
    { turret: 'elevation', why: 'level wind', clicks: 17, direction: 'UP' },
    { turret: 'elevation', why: 'open miss at the zero', clicks: 4, direction: 'UP' },
    { turret: 'wind', why: 'spin drift', clicks: 2, direction: 'LEFT' },
  ];
  const typed = { elevationClicks, windClicks: 3 };
  // The card allows 20, or 17 in a level wind, and either with 4 more: 24 and 21. Typed 30 and -17
  // are none of these and fall back to 20. The wind is 5 less 2 for the drift, which is the 3
  // typed.
  expect(askedDial({ elevationClicks: 20, windClicks: 5 }, typed, corrections)).toEqual({
    elevationClicks: asked,
    windClicks: 3,
  });
});

test.each([
  [14, 0.66],
  [10, 0.98],
  [0, 0.79],
])(
  'a twist of 1:%i drifts as it spins its bullet; where it isn’t known, as a usual one: %d MOA',
  (...row) => {
    const [twistInches, driftMoa] = row;
    // A near zero takes little of the drift into the scope, so nearly all of it is left to
    // measure.
    const rifle = { ...exampleRifle, twistInches, zeroDistanceM: 25 };
    const bullet = { bulletWeightGrains: 175, bulletLengthInches: 1.24, bulletDiameterInches: 0.308 };
    const load = { ...exampleLoad, ...bullet, muzzleVelocityFps: 2656, bcG7: 0.243 };
    const air = { temperatureC: 20, pressureHpa: 982, windSpeedKmh: 0, targetDistanceM: 823 };
    const solution = calculateBallistics(rifle, load, { ...createDefaultEnvironment(), ...air });
    const [hold] = holdsOf('wind', solution, [spinDrift(solution)!]);
    // Times 0.25 turns clicks into MOA, which counts on quarter-minute clicks of the example
    // rifle. One decimal allows 0.05 MOA, narrow enough to tell the three twists apart.
    expect(Math.abs(signedClicks(hold!)) * 0.25).toBeCloseTo(driftMoa, 1);
  },
);

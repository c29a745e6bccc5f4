/*
 * Holds the solver against results reached by other ways. Closed formulas apply when drag grows in
 * proportion to speed, and a separate flight in tiny steps serves for the real drag curve. Further
 * tests check that the parts of a correction add up, how clicks are rounded, which reason each
 * refusal carries, and what fingerprints and remembered zeros depend on. The cases start from one
 * shared problem, of which they replace whole members.
 */
import { createHash } from 'node:crypto';
import { describe, expect, test } from 'vitest';
import { localHumidAtmosphere } from './atmosphere';
import * as constants from './constants';
import { type G7DragModel, standardG7DragModel } from './drag';
import { G7_REFERENCE_ATTESTATION } from './g7-table';
import { correction, solveG7PointMass } from './point-mass';
import type { PointMassProblem, SolvedPointMass } from './point-mass-types';
import { CONSTANTS_CHECKSUM } from './reproducibility';

/**
 * One minute of angle is a sixtieth of a degree, or pi / 10800 rad, so this click is about 7.27e-5
 * rad.
 */
const QUARTER_MOA_RAD = (0.25 * Math.PI) / 10800;
const G = 9.80665;
const seaLevel = { temperatureC: 15, stationPressureHpa: 1013.25, relativeHumidityPercent: 50 };

const problem: PointMassProblem = {
  muzzleVelocityMps: 800,
  bcG7: 0.3,
  atmosphere: seaLevel,
  zero: { rangeM: 100, sightHeightM: 0.05 },
  target: { slantRangeM: 600, azimuthDeg: 0, inclinationDeg: 0 },
};

/**
 * Solves the shared problem with some members replaced. The merge is shallow: a changed target or
 * zero must be given whole. A refusal is thrown with its reason, so a case that should succeed
 * fails with the solver's own words and the caller needs no check of the status.
 */
function solved(change: Partial<PointMassProblem>, drag: G7DragModel = standardG7DragModel): SolvedPointMass {
  const result = solveG7PointMass({ ...problem, ...change }, drag);
  if (result.status === 'blocked') throw new Error(result.warnings[0]);
  return result;
}

/** Drag in proportion to speed: then time, drop and drift have closed formulas, in wind too. */
function linearDrag(perSecond: number): G7DragModel {
  // Air density and ballistic coefficient play no part here, and without that the closed formulas
  // would not hold.
  return {
    reference: G7_REFERENCE_ATTESTATION,
    // With 0 per second this is flight in a vacuum, which several tests use to leave gravity and
    // the Earth alone at work.
    accelerationMps2: ({ airRelativeSpeedMps }) => perSecond * airRelativeSpeedMps,
  };
}

describe('against closed formulas', () => {
  test.each([
    ['no drag', 0, 100, 0],
    ['no drag', 0, 1500, 0],
    ['light drag', 0.2, 600, 5],
    ['heavy drag, strong wind', 0.45, 1200, 15],
  ])('%s (%d/s), %d m, wind %d m/s from the right', (_, perSecond, distanceM, windMps) => {
    // Equal first and greatest steps hold the step at 0.5 ms or less. The plane is met on a
    // straight line between two steps, which at that size misses the curved path by at most G * s
    // * s / 8, about 3e-7 m.
    const result = solved(
      {
        target: { slantRangeM: distanceM, azimuthDeg: 0, inclinationDeg: 0 },
        wind: { fromAzimuthDeg: 90, speedMps: windMps },
        integrator: { initialStepS: 5e-4, maxStepS: 5e-4 },
      },
      linearDrag(perSecond),
    );
    // The launch angle is read from the result, so the formulas test the flight from the muzzle on
    // and not the search for the zero.
    const along = 800 * Math.cos(result.zeroBoreOffsetRad);
    const up = 800 * Math.sin(result.zeroBoreOffsetRad);
    // The time it would take without drag, and how long the drag makes it seem.
    const freeS = distanceM / along;
    // Speed along the line decays as exp(-k * t), so distance / along equals (1 - exp(-k * t)) /
    // k, solved here for t. With k = 0.45 and 1200 m at about 800 m/s, freeS is 1.5 and the time
    // is -ln(0.325) / 0.45, about 2.5 s. Zero drag needs its own branch because of the division.
    const timeS = perSecond ? -Math.log(1 - perSecond * freeS) / perSecond : freeS;
    const heightM = perSecond
      ? (up + G / perSecond) * freeS - (G / perSecond) * timeS
      : up * timeS - (G * timeS * timeS) / 2;
    expect(result.timeOfFlightS).toBeCloseTo(timeS, 7);
    // Heights count from the muzzle, but the impact error counts from the line of sight 0.05 m
    // above it.
    expect(result.impactError.upM).toBeCloseTo(heightM - 0.05, 5);
    // Only the delay caused by drag lets the wind push: without drag timeS equals freeS and the
    // drift is zero. Wind from the right carries the shot left, hence the minus.
    expect(result.impactError.rightM).toBeCloseTo(-windMps * (timeS - freeS), 5);
    expect(result.impactVelocityMps).toBeCloseTo(
      Math.hypot(
        along * (1 - perSecond * freeS),
        up - (G + perSecond * up) * (perSecond ? freeS : timeS),
        windMps * perSecond * freeS,
      ),
      3,
    );
  });

  test.each([
    [45, 0, 'rightM', Math.SQRT1_2],
    [-45, 0, 'rightM', -Math.SQRT1_2],
    [0, 90, 'upM', 1],
    [0, 270, 'upM', -1],
  ] as const)(
    'the turning Earth at latitude %d, fired at azimuth %d',
    (latitudeDeg, azimuthDeg, axis, part) => {
      // Both flights are in a vacuum, so their difference is the effect of rotation alone and the
      // gravity drop cancels.
      const target = { slantRangeM: 1000, azimuthDeg, inclinationDeg: 0 };
      const still = solved({ target }, linearDrag(0)).impactError[axis];
      const turning = solved({ target, latitudeDeg }, linearDrag(0)).impactError[axis];
      // The leading term is rate * part * distance² / speed, 0.091 m for a part of 1 at 1000 m and
      // 800 m/s. The part is the sine of the latitude for drift to the right and, on the equator,
      // plus or minus one for height when firing east or west. The formula takes the path as flat,
      // which is why one per cent is allowed.
      const deflectionM = (7.292115e-5 * part * 1000 * 1000) / 800;
      expect(Math.abs((turning - still) / deflectionM - 1)).toBeLessThan(0.01);
    },
  );

  test('steps grow from 2 ms to 20 ms, and the plane is met on a straight line between two of them', () => {
    const result = solved({ target: { slantRangeM: 100, azimuthDeg: 0, inclinationDeg: 0 } }, linearDrag(0));
    // Without drag the path at the ends of steps is this parabola.
    const heightAfter = (timeS: number) =>
      800 * Math.sin(result.zeroBoreOffsetRad) * timeS - (G * timeS * timeS) / 2;
    const timeS = 100 / (800 * Math.cos(result.zeroBoreOffsetRad));
    // The sums of the steps around the arrival at about 0.125 s: 2 + 8 + 5 * 20 = 110 ms, and one
    // more step makes 130 ms. That is eight steps in all.
    const [before, after] = [0.11, 0.13]; // 2 + 8 + 20 + 20 …
    const fraction = (timeS - before) / (after - before);
    expect(result.timeOfFlightS).toBeCloseTo(timeS, 12);
    // The chord lies below the parabola by G / 2 * 0.015 * 0.005, about 0.37 mm, so ten decimals
    // tell a straight line from the true curve.
    expect(result.impactPositionEnuM[2]).toBeCloseTo(
      heightAfter(before) + fraction * (heightAfter(after) - heightAfter(before)),
      10,
    );
    expect(Math.abs(result.impactError.upM)).toBeLessThan(1e-6); // the zero was found in the same way
    expect(result.diagnostics).toMatchObject({ acceptedSteps: 8, rejectedSteps: 0, finalStepS: 0.02 });
  });
});

describe('against a flight in tiny steps', () => {
  // At 800 m/s one step covers 0.4 m.
  const stepS = 5e-4;

  /** Height and drift on passing each distance, by the plain fourth-order method, with nothing shared but air and drag. */
  function tinyStepFlight(shot: PointMassProblem, boreRad: number, distancesM: number[]) {
    // Only the speed of the wind is read. The flight below takes it as coming from the right of a
    // shot fired north, so the cases must use a bearing of 90 degrees.
    const windMps = shot.wind?.speedMps ?? 0;
    // The state holds position and then velocity, each as east, north and up. The air moves west
    // at windMps, so the speed through the air has east + windMps as its first part.
    const slope = ([, , z, east, north, up]: number[]) => {
      const air = localHumidAtmosphere(shot.atmosphere, z!);
      const speed = Math.hypot(east! + windMps, north!, up!);
      // Divided by the speed, the deceleration becomes a factor for each part of the velocity
      // through the air.
      const drag =
        standardG7DragModel.accelerationMps2({
          mach: speed / air.speedOfSoundMps,
          airRelativeSpeedMps: speed,
          densityRatio: air.densityRatio,
          bcG7: shot.bcG7,
        }) / speed;
      return [east!, north!, up!, -drag * (east! + windMps), -drag * north!, -drag * up! - G];
    };
    const moved = (from: number[], by: number[], s: number) => from.map((value, i) => value + s * by[i]!);
    const v = shot.muzzleVelocityMps;
    let state = [0, 0, 0, 0, v * Math.cos(boreRad), v * Math.sin(boreRad)];
    const passed: { heightM: number; driftM: number }[] = [];
    while (passed.length < distancesM.length) {
      const a = slope(state);
      const b = slope(moved(state, a, stepS / 2));
      const c = slope(moved(state, b, stepS / 2));
      const d = slope(moved(state, c, stepS));
      const next = state.map((value, i) => value + (stepS / 6) * (a[i]! + 2 * b[i]! + 2 * c[i]! + d[i]!));
      // Distances must ascend: one is awaited at a time, and a step passes at most one of them.
      const distanceM = distancesM[passed.length]!;
      if (next[1]! >= distanceM) {
        const part = (distanceM - state[1]!) / (next[1]! - state[1]!);
        const [driftM, , heightM] = state.map((value, i) => value + part * (next[i]! - value));
        passed.push({ heightM: heightM!, driftM: driftM! });
      }
      state = next;
    }
    return passed;
  }

  // Finds the bore angle that crosses the line of sight at the zero range, in still air as the
  // solver does. Tilting by a small angle lifts the shot by about angle * range, so each round
  // divides the remaining miss by the range. A shot 0.08 m below the muzzle at 100 m, with the
  // sight 0.05 m above it, raises the bore by 0.13 / 100 = 1.3 mrad.
  function tinyStepBore(shot: PointMassProblem): number {
    const { rangeM, sightHeightM } = shot.zero;
    let boreRad = 0;
    for (let i = 0; i < 5; i += 1) {
      const [at] = tinyStepFlight({ ...shot, wind: undefined }, boreRad, [rangeM]);
      boreRad -= (at!.heightM - sightHeightM) / rangeM;
    }
    return boreRad;
  }

  const loads = [
    ['.223', 838, 0.19],
    ['6.5 mm', 823, 0.31],
    ['.338', 825, 0.38],
  ] as const;
  const airs = [
    ['cold', { temperatureC: -25, stationPressureHpa: 1030, relativeHumidityPercent: 70 }],
    ['hot', { temperatureC: 45, stationPressureHpa: 1000, relativeHumidityPercent: 30 }],
    ['thin', { temperatureC: 10, stationPressureHpa: 700, relativeHumidityPercent: 20 }],
  ] as const;
  // In ascending order, as the tiny-step flight needs. It passes them all in one flight, while the
  // solver gets a new problem for each.
  const distancesM = [50, 100, 300, 600, 1000, 1500];

  test.each(
    loads.flatMap(([load, muzzleVelocityMps, bcG7]) =>
      airs.map(([air, atmosphere]) => ({ load, air, muzzleVelocityMps, bcG7, atmosphere })),
    ),
  )('$load in $air air stays within a tenth of a click', ({ muzzleVelocityMps, bcG7, atmosphere }) => {
    const shot = {
      ...problem,
      muzzleVelocityMps,
      bcG7,
      atmosphere,
      wind: { fromAzimuthDeg: 90, speedMps: 4 },
    };
    const passed = tinyStepFlight(shot, tinyStepBore(shot), distancesM);
    distancesM.forEach((slantRangeM, i) => {
      const { elevation, windage } = solved({
        ...shot,
        target: { slantRangeM, azimuthDeg: 0, inclinationDeg: 0 },
      });
      // A shot below the line of sight needs a positive elevation and one carried left a positive
      // windage, so both signs are turned round.
      const elevationRad = Math.atan2(0.05 - passed[i]!.heightM, slantRangeM);
      const windageRad = Math.atan2(-passed[i]!.driftM, slantRangeM);
      // A tenth of a quarter-minute click is 7.3e-6 rad, or about 7 mm at 1000 m.
      expect(Math.abs(elevation.rawRad - elevationRad) / QUARTER_MOA_RAD).toBeLessThan(0.1);
      expect(Math.abs(windage.rawRad - windageRad) / QUARTER_MOA_RAD).toBeLessThan(0.1);
    });
  });
});

describe('the parts of a correction', () => {
  const windy = { wind: { fromAzimuthDeg: 60, speedMps: 5 } };

  test.each([
    ['wind and Earth', { ...windy, latitudeDeg: -29.5 }, [true, true]],
    ['wind alone', windy, [true, false]],
    ['the Earth alone', { latitudeDeg: 50, wind: { fromAzimuthDeg: 0, speedMps: 0 } }, [false, true]],
    ['neither', {}, [false, false]],
  ])('%s add up to the whole', (_, change, applied) => {
    // The inclined target off north makes each effect touch both axes in general, so a sign lost
    // on either would show in the sums.
    const target = { slantRangeM: 900, azimuthDeg: 30, inclinationDeg: 12 };
    const { contributions, elevation, windage } = solved({ ...change, target });
    const { gravity, wind, coriolis } = contributions;
    expect([wind.applied, coriolis.applied]).toEqual(applied);
    // An absent Earth part is null and counts as nothing; gravity and wind hold numbers even when
    // no wind blows.
    const sum = (axis: 'elevationRad' | 'windageRad') => gravity[axis]! + wind[axis]! + (coriolis[axis] ?? 0);
    expect(sum('elevationRad')).toBeCloseTo(elevation.rawRad, 14);
    expect(sum('windageRad')).toBeCloseTo(windage.rawRad, 14);
    // Exact zeros, because without wind the same flight stands on both sides of the subtraction.
    if (!wind.applied) expect([wind.elevationRad, wind.windageRad]).toEqual([0, 0]);
  });

  test('a wind from the right asks for right, a headwind for a little up', () => {
    // The shared target lies due north, so bearing 0 is a headwind and bearing 90 comes from the
    // right.
    const from = (fromAzimuthDeg: number) => solved({ wind: { fromAzimuthDeg, speedMps: 5 } }).contributions;
    expect(from(90).wind.windageRad).toBeGreaterThan(1e-3);
    expect(from(0).wind.elevationRad).toBeGreaterThan(1e-6);
    // Not compared exactly, since the sine of pi in floating point is tiny but not zero.
    expect(from(0).wind.windageRad).toBeCloseTo(0, 12);
  });
});

test.each([
  ['nearest', 2.5, 3],
  ['nearest', -2.5, -2],
  ['up', -2.5, -2],
  ['down', 2.5, 2],
] as const)('rounding %s makes %d clicks %d', (rounding, clicks, roundedClicks) => {
  // Halves show the rule: nearest sends them towards positive infinity, so -2.5 becomes -2, and up
  // and down follow the sign and not the size. A click of 1/4 is exact in binary, which lets the
  // parts be compared without tolerance.
  expect(correction(clicks / 4, { angularSizeRad: 1 / 4, rounding })).toEqual({
    rawRad: clicks / 4,
    roundedClicks,
    roundedRad: roundedClicks / 4,
    residualRad: (clicks - roundedClicks) / 4,
  });
});

describe('refusals', () => {
  const implausible =
    'Muzzle velocity, G7 BC, zero and target inputs must be finite and physically plausible.';
  const target = problem.target;

  // The less obvious cases rest on numbers. A greatest step of 0.001 s is below the default first
  // step of 0.002 s. At 95 m/s even a vacuum allows only 95² / 9.81, about 920 m, so with drag no
  // angle reaches a zero at 900 m. Aimed at 4000 m, the same speed lets the shot sink out of the
  // supported heights first.
  test.each([
    [{ muzzleVelocityMps: 0 }, implausible],
    [{ bcG7: Number.NaN }, implausible],
    [{ target: { ...target, inclinationDeg: -89 } }, implausible],
    [
      { zero: { ...problem.zero, atmosphere: { ...seaLevel, temperatureC: 90 } } },
      'Atmosphere requires plausible temperature, station pressure, and relative humidity.',
    ],
    [{ wind: { fromAzimuthDeg: 0, speedMps: -1 } }, 'Wind speed and bearing are invalid.'],
    [{ latitudeDeg: 90.1 }, 'Latitude is invalid.'],
    [{ integrator: { maxStepS: 0.001 } }, 'Integrator tolerance/step controls are invalid.'],
    [
      { muzzleVelocityMps: 95, zero: { rangeM: 900, sightHeightM: 0.05 } },
      'Zero-angle root is not bracketed. Check zero range, muzzle velocity and drag inputs.',
    ],
    [
      { muzzleVelocityMps: 95, target: { ...target, slantRangeM: 4000 } },
      'Local atmospheric height is outside the supported ICAO troposphere range.',
    ],
    [{ projectileMassKg: 0 }, 'Projectile mass must be positive when impact energy is requested.'],
    [{ click: { angularSizeRad: 0, rounding: 'nearest' } }, 'Scope click angular size must be positive.'],
  ] as [Partial<PointMassProblem>, string][])('%j', (change, reason) => {
    const result = solveG7PointMass({ ...problem, ...change }, standardG7DragModel);
    expect(result).toMatchObject({
      status: 'blocked',
      warnings: [reason],
      elevation: null,
      contributions: null,
    });
    // A refusal can be traced to its inputs too, as its fingerprint is made before they are
    // checked.
    expect(result.reproducibility.optionsFingerprint).toMatch(/^fnv1a32-[0-9a-f]{8}$/);
  });

  test('drag data that nobody approved', () => {
    const reference = { ...G7_REFERENCE_ATTESTATION, sha256: '' };
    expect(solveG7PointMass(problem, { ...standardG7DragModel, reference })).toMatchObject({
      warnings: [
        'G7 reference data is not ADR-004 approved, licensed and checksummed. No ballistic solution was calculated.',
      ],
      reproducibility: { dragDataChecksum: 'unapproved' },
    });
  });

  test('a drag model that fails', () => {
    // The reference passes, so the failure arises only once the model is asked for a deceleration,
    // and still comes back as a result.
    const drag = { ...linearDrag(0), accelerationMps2: () => Number.NaN };
    expect(solveG7PointMass(problem, drag).warnings).toEqual([
      'G7 drag model returned an invalid deceleration.',
    ]);
  });
});

describe('what a solution can be told by', () => {
  test('the fingerprint is the FNV-1a hash of the inputs in their fixed order', () => {
    // Members left out appear as null, and the order of keys is that of the text and not of the
    // caller. The input below swaps keys and gives an inclination of -0, which must hash like 0.
    const text =
      '{"mv":800,"mass":null,"bc":0.3,' +
      '"atmo":{"temperatureC":15,"stationPressureHpa":1013.25,"relativeHumidityPercent":50},' +
      '"wind":{"fromAzimuthDeg":90,"speedMps":1e-7},"zero":{"rangeM":100,"sightHeightM":0.05},' +
      '"target":{"slantRangeM":600,"azimuthDeg":0,"inclinationDeg":0},"latitude":null,"click":null,' +
      `"integrator":null,"dragChecksum":"${G7_REFERENCE_ATTESTATION.sha256}"}`;
    let hash = 2166136261n;
    // BigInt keeps the product exact; as ordinary numbers it could pass 2^53 and lose its low bits
    // before the remainder is taken.
    for (const unit of text) hash = ((hash ^ BigInt(unit.charCodeAt(0))) * 16777619n) % 2n ** 32n;
    const { reproducibility } = solved({
      wind: { speedMps: 1e-7, fromAzimuthDeg: 90 },
      target: { inclinationDeg: -0, azimuthDeg: 0, slantRangeM: 600 },
    });
    expect(reproducibility.optionsFingerprint).toBe(`fnv1a32-${hash.toString(16).padStart(8, '0')}`);
    expect(reproducibility.canonicalInputFingerprint).toBe(reproducibility.optionsFingerprint);
  });

  test('the checksum belongs to these constants', () => {
    // Sorted by name, so the order of declarations does not matter. A constant added, renamed or
    // changed needs a new checksum.
    const text = JSON.stringify(Object.entries(constants).sort(([a], [b]) => (a < b ? -1 : 1)));
    expect(CONSTANTS_CHECKSUM).toBe(createHash('sha256').update(text).digest('hex'));
  });
});

test('a remembered zero belongs to its own inputs', () => {
  const bore = (change: Partial<PointMassProblem>) => solved(change).zeroBoreOffsetRad;
  const first = bore({});
  // Each entry changes one thing that the zero depends on. The last keeps all the inputs and even
  // the same drag reference, so a memory keyed by the data's digest alone would return the wrong
  // angle.
  const others = [
    bore({ muzzleVelocityMps: 801 }),
    bore({ bcG7: 0.31 }),
    bore({ zero: { rangeM: 101, sightHeightM: 0.05 } }),
    bore({ zero: { rangeM: 100, sightHeightM: 0.051 } }),
    bore({ zero: { ...problem.zero, atmosphere: { ...seaLevel, temperatureC: 40 } } }),
    solved({}, linearDrag(0)).zeroBoreOffsetRad,
  ];
  expect(new Set([first, ...others]).size).toBe(7);
  // The target is no input of the zero, so another distance must give the identical number.
  expect(bore({ target: { ...problem.target, slantRangeM: 300 } })).toBe(first);
});

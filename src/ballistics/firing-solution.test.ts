/*
 * Runs calculateBallistics for real, with no part of it mocked, and checks what it refuses, what
 * it says to dial, what it warns of and how it names the profile. A case states just the fields it
 * changes; calculate lays them over the example rifle and load and the default environment. The
 * expected numbers therefore rest on those examples and defaults too, and a change there can fail
 * a test although the calculation is the same.
 */
import { describe, expect, test } from 'vitest';
import type { LoadProfile, RifleProfile } from '../records/record-types';
import { createDefaultEnvironment, type Environment } from './environment/environment';
import { type CalculationOptions, calculateBallistics } from './firing-solution';
import { exampleLoad, exampleRifle } from './testing/firing-solution-examples';

/**
 * The values are unknown so that a case can hand over text, null or undefined where the records
 * want numbers.
 */
interface Change {
  rifle?: Partial<Record<keyof RifleProfile, unknown>>;
  load?: Partial<Record<keyof LoadProfile, unknown>>;
  environment?: Partial<Record<keyof Environment, unknown>>;
  options?: CalculationOptions;
}

/**
 * The change is spread last and field by field, so a field given as undefined still replaces the
 * example's: that is how one row takes the published BC away. The casts let wrong types through to
 * the reading of the inputs.
 */
function calculate({ rifle, load, environment, options }: Change = {}) {
  return calculateBallistics(
    { ...exampleRifle, ...rifle } as RifleProfile,
    { ...exampleLoad, ...load } as LoadProfile,
    { ...createDefaultEnvironment(), ...environment } as Environment,
    options,
  );
}

describe('inputs', () => {
  // The row with three faults fixes which one is told: the load's velocity, before latitude and
  // click value. The last row keeps to both limits, 1000 m and 300 fps, so it passes the range
  // checks and fails later, when the zero angle is sought.
  test.each<[Change, string]>([
    [{ environment: { targetDistanceM: '' } }, 'Target distance (m) is required before calculating.'],
    [{ environment: { targetDistanceM: 'abc' } }, 'Target distance (m) must be between 1 and 4000.'],
    [{ environment: { targetDistanceM: 4000.1 } }, 'Target distance (m) must be between 1 and 4000.'],
    [{ rifle: { zeroDistanceM: 1001 } }, 'Zero distance (m) must be between 1 and 1000.'],
    [{ rifle: { sightHeightMm: null } }, 'Sight height (mm) is required before calculating.'],
    [{ load: { bcG7: 0, publishedBcG7: undefined } }, 'G7 BC is required before calculating.'],
    [{ load: { bcG7: 0, publishedBcG7: 0 } }, 'G7 BC must be between 0.000001 and 2.'],
    [{ load: { muzzleVelocityFps: 299 } }, 'Muzzle velocity (fps) must be between 300 and 5000.'],
    [{ load: { bulletWeightGrains: 0 } }, 'Projectile weight (grains) must be between 1 and 2000.'],
    [{ environment: { temperatureC: -81 } }, 'Temperature (C) must be between -80 and 80.'],
    [{ environment: { pressureHpa: 299 } }, 'Station pressure (hPa) must be between 300 and 1200.'],
    [{ environment: { humidityPct: 101 } }, 'Relative humidity (%) must be between 0 and 100.'],
    [{ environment: { shotAngleDeg: 89 } }, 'Shot angle (degrees) must be between -88.9 and 88.9.'],
    [{ environment: { azimuthDeg: -1 } }, 'Azimuth (degrees) must be between 0 and 360.'],
    [{ environment: { windFromClock: 13 } }, 'Wind direction (clock) must be between 0 and 12.'],
    [{ environment: { windSpeedKmh: 251 } }, 'Wind speed (km/h) must be between 0 and 250.'],
    [{ environment: { latitudeDeg: 95 } }, 'Latitude (degrees) must be between -90 and 90.'],
    [{ rifle: { clickValue: '' } }, 'Turret click value is required before calculating.'],
    [
      { environment: { latitudeDeg: 95 }, load: { muzzleVelocityFps: 1 }, rifle: { clickValue: 0 } },
      'Muzzle velocity (fps) must be between 300 and 5000.',
    ],
    [
      { rifle: { zeroDistanceM: 1000 }, load: { muzzleVelocityFps: 300 } },
      'Zero-angle root is not bracketed. Check zero range, muzzle velocity and drag inputs.',
    ],
  ])('%j', (change, sentence) => {
    // An Error is compared by its whole message; a bare string would also pass as a part of a
    // longer one.
    expect(() => calculate(change)).toThrow(new Error(sentence));
  });

  test('numbers stored as text count, and the snapshot holds what was used', () => {
    const { inputs, distanceM } = calculate({
      environment: { targetDistanceM: '600.04', azimuthDeg: 360, windFromClock: 12 },
      load: { bcG7: 0 },
      rifle: { scope: ' Long scope ' },
    });
    // 600.04 becomes 600, while 1500.1 must still be more than 1500 in the warnings below: tenths
    // count, hundredths do not.
    expect(distanceM).toBe(600);
    // A BC of 0 gives way to the published one. Azimuth 360 is kept as 0, but 12 o'clock stays 12,
    // because it is reduced to 0 just for the solver's wind angle.
    expect(inputs).toMatchObject({
      bcG7: 0.29,
      scopeAdjustment: {
        source: 'manual',
        label: 'MANUAL · ¼ MOA/CLICK',
        scopeName: 'Long scope',
        catalogResearchKey: null,
      },
      environment: { targetDistanceM: 600, azimuthDeg: 0, windFromClock: 12 },
      zeroAtmosphere: { source: 'current_conditions_fallback', capturedAt: null, stationPressureHpa: 900 },
    });
  });
});

describe('what to dial', () => {
  test('angles, clicks and residuals say the same in both units', () => {
    const moa = calculate({ environment: { windFromClock: 3 } });
    const mil = calculate({
      environment: { windFromClock: 3 },
      rifle: { clickUnit: 'mil', clickValue: 0.1 },
    });
    // The click is no part of the angle itself, so both rifles must get exactly the same one.
    expect(moa.elevationRadSigned).toBe(mil.elevationRadSigned);
    for (const [solution, angle, clickValue] of [
      [moa, 'Moa', 0.25],
      [mil, 'Mil', 0.1],
    ] as const) {
      const { solver } = solution;
      // Clicks come without a sign and residuals with one, so this sum holds just for corrections
      // up and to the right. Hence the wind from 3 o'clock: 11 clicks and 0.2 left over make 11.2
      // × 0.25 = 2.8 MOA.
      const dialled = (clicks: number, residualClicks: number | null) =>
        (clicks + residualClicks!) * clickValue;
      expect(Math.abs(solver.elevationResidualClicks!)).toBeLessThanOrEqual(0.5);
      expect(dialled(solution.elevationClicks, solver.elevationResidualClicks)).toBeCloseTo(
        solution[`elevation${angle}`],
        2,
      );
      expect(dialled(solution.windClicks, solver.windResidualClicks)).toBeCloseTo(
        solution[`wind${angle}`],
        2,
      );
    }
    expect(moa.elevationMil / moa.elevationMoa).toBeCloseTo(0.2909, 3);
  });

  test.each([
    [3, 'RIGHT'],
    [9, 'LEFT'],
    [12, 'CENTER'],
    [0, 'CENTER'],
  ])('a wind from %d o’clock: %s', (windFromClock, windDirection) => {
    // The clock is read from the line of fire, so turning the shooter from 0° to 200° must not
    // change the side.
    for (const azimuthDeg of [0, 200]) {
      expect(calculate({ environment: { windFromClock, azimuthDeg } })).toMatchObject({ windDirection });
    }
  });

  test('between the muzzle and a far zero the turret goes down; at the zero it stays', () => {
    const at = (targetDistanceM: number) =>
      calculate({ rifle: { zeroDistanceM: 300 }, environment: { targetDistanceM, windSpeedKmh: 0 } });
    expect(at(150)).toMatchObject({ elevationDirection: 'DOWN', windDirection: 'CENTER', windClicks: 0 });
    expect(at(150).elevationClicks).toBeGreaterThan(0);
    // The clicks are a bare amount; the sign survives in the radians and in the direction.
    expect(at(150).elevationRadSigned).toBeLessThan(0);
    // No clicks at all are called UP, since the direction is chosen by >= 0.
    expect(at(300)).toMatchObject({ elevationDirection: 'UP', elevationClicks: 0 });
  });

  test('what the bullet still carries', () => {
    // After one metre the air has hardly slowed the bullet, so speed and energy are almost those
    // at the muzzle.
    const solution = calculate({ environment: { targetDistanceM: 1 } });
    expect(solution).toMatchObject({ impactVelocityMps: 823, speedClass: 'Supersonic' });
    // 140 grains at 2,698 ft/s.
    expect(Math.abs(solution.impactEnergyFtLb - 2262)).toBeLessThan(5);
    expect(solution.impactEnergyFtLb / solution.impactEnergyJ).toBeCloseTo(0.7376, 3);
  });

  test.each([
    [15, 1013.25, 0, 0],
    [15, 832.5, 0, 2000], // 1.0065 kg/m³, as the standard atmosphere has it at 2,000 m
  ])('density altitude at %d °C and %d hPa', (temperatureC, pressureHpa, humidityPct, altitudeM) => {
    // Both rows have 15 °C and dry air, so density follows pressure: 832.5 / 1013.25 = 0.8216 of
    // the standard, which gives about 2000 m.
    const { densityAltitudeM } = calculate({ environment: { temperatureC, pressureHpa, humidityPct } });
    expect(Math.abs(densityAltitudeM - altitudeM)).toBeLessThan(10);
  });
});

describe('warnings', () => {
  const zero = 'Zero used current atmosphere because a preserved zero atmosphere was not supplied.';
  const jump = 'Aerodynamic jump is not applied: no ADR-reviewed empirical model is enabled.';
  const transonic = 'Projectile is in the transonic region at the target.';
  const long = 'Long-range solution requires confirmation against observed DOPE.';
  const unverified = 'This load profile is not yet marked as DOPE verified.';
  const zeroAtmosphere = {
    capturedAt: '2026-01-01T08:00:00.000Z',
    temperatureC: 5,
    stationPressureHpa: 950,
    relativeHumidityPercent: 60,
  };

  test.each<[string, Change, string[]]>([
    ['none of its own', {}, [zero, jump]],
    ['a kept zero atmosphere', { options: { zeroAtmosphere } }, [jump]],
    ['1500 m', { environment: { targetDistanceM: 1500 }, load: { bcG7: 0.5 } }, [zero, jump]],
    [
      'far, slow and new',
      { environment: { targetDistanceM: 1500.1 }, load: { verified: false } },
      [zero, jump, transonic, long, unverified],
    ],
  ])('%s', (_, change, warnings) => {
    // toEqual checks the order as well: first the solver's warnings, then the three that are added
    // to them. 1500 m exactly is not yet long range.
    expect(calculate(change).warnings).toEqual(warnings);
  });

  test('Coriolis is applied or left out in silence', () => {
    expect(calculate().contributions.coriolis).toMatchObject({ applied: false, elevationMoa: null });
    const { contributions, warnings } = calculate({ environment: { coriolisEnabled: true } });
    // Switched off, Coriolis is missing from the warnings because the solver's sentence about it
    // is filtered out.
    expect(warnings).toEqual([zero, jump]);
    // South of the equator the bullet drifts left.
    expect(contributions.coriolis.windageMoa).toBeGreaterThan(0);
  });
});

test('the profile is named by the ledger, or by the records themselves', () => {
  const named = calculate({ options: { profileVersionId: ' profile-7 ' } }).inputs.profile;
  expect(named).toMatchObject({ versionId: 'profile-7', versionSource: 'calibration_ledger' });
  // A blank id is trimmed to nothing and counts as none, so the records' fingerprints name the
  // profile.
  const own = calculate({ options: { profileVersionId: ' ' } }).inputs.profile;
  expect(own.versionSource).toBe('rifle_load_snapshot');
  expect(own.versionId).toMatch(/^profile-.{8}$/);
  // Notes do not touch the trajectory, yet they are part of the record and so of its fingerprint.
  expect(calculate({ load: { notes: 'New lot' } }).inputs.profile.versionId).not.toBe(own.versionId);
});

test('equal inputs give an equal solution', () => {
  // The time of calculation is taken out because it comes from the clock and may differ between
  // the two calls.
  const { calculatedAt: _, ...first } = calculate();
  expect(calculate()).toMatchObject(first);
});

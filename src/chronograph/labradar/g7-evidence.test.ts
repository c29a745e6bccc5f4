/*
 * Checks the apparent G7 fit on traces whose answer is known beforehand. The Tracks are computed
 * with the same predictor that the fit uses, then pass through the real parser, so a wrong unit, a
 * wrong join or a round wrongly let in shows up as a wrong coefficient or count. The blocked cases
 * reuse that import and change only the conditions.
 */
import { expect, test } from 'vitest';
import { standardG7VelocityPredictor } from '../../ballistics/solver/velocity-predictor';
import { reportFile, trackFile } from '../testing/labradar-exports';
import { createApparentG7FitEvidence, fitLabradarApparentG7, isQualifiedApparentG7Fit } from './g7-evidence';
import { parseLabradarEntries } from './parse-labradar';

const atmosphere = { temperatureC: 20, pressureHpa: 1000, humidityPct: 50, shotAngleDeg: 2, windSpeedKmh: 5 };

/**
 * The null makes a fourth round that has a Track but no muzzle velocity, which the fit must leave
 * out.
 */
const velocities = [2700, 2710, 2705, null];
const importData = parseLabradarEntries([
  reportFile(velocities.map((velocity) => [velocity])),
  ...velocities.map((muzzleVelocityFps, round) =>
    trackFile(round + 1, [
      ...[10, 30, 60, 90].map((distanceM): [number, number, number] => {
        const station = { temperatureC: 20, stationPressureHpa: 1000, relativeHumidityPercent: 50 };
        // The round without a muzzle velocity still gets a plausible Track, flown from 2700 fps,
        // so only its missing V0 can keep it out.
        const flight = { bcG7: 0.25, muzzleVelocityFps: muzzleVelocityFps ?? 2700, distanceM };
        return [
          0,
          distanceM,
          standardG7VelocityPredictor.predictVelocityFps({ ...flight, atmosphere: station }),
        ];
      }),
      [0, null, 2000],
    ]),
  ),
]);

test('fits the rounds that have a muzzle velocity, at the gates with a distance', () => {
  const result = fitLabradarApparentG7({ importData, atmosphere });
  // Three rounds with four gates each make 12 points; the last row of each Track has no distance
  // and isn't counted.
  expect(result).toMatchObject({ status: 'qualified', acceptedShotCount: 3, acceptedPointCount: 12 });
  expect(result.fittedBcG7).toBeCloseTo(0.25, 6);
  expect(result.perShotFits[0]!.shotId).toBe('0001:0001');
  expect(isQualifiedApparentG7Fit(result)).toBe(true);
  // Status alone isn't enough: a result still marked qualified is refused once its coefficient or
  // its reference is gone.
  expect(isQualifiedApparentG7Fit({ ...result, fittedBcG7: null })).toBe(false);
  expect(isQualifiedApparentG7Fit({ ...result, reference: null })).toBe(false);

  const { atmosphere: kept } = createApparentG7FitEvidence({
    id: 'g7-fit-1',
    loadId: 'load-1',
    sourceFileName: 'series.zip',
    fittedAt: '2026-05-01T10:00:00.000Z',
    atmosphere,
    result,
  });
  // Pressure and humidity change their names on the way into the evidence, while the other three
  // conditions keep theirs.
  expect(kept).toEqual({
    temperatureC: 20,
    stationPressureHpa: 1000,
    relativeHumidityPercent: 50,
    shotAngleDeg: 2,
    windSpeedKmh: 5,
  });
});

const SLOPE = 'Apply is locked because apparent G7 requires a level LabRadar trace within ±2° shot angle.';
const WIND = 'Apply is locked because apparent G7 requires still-air conditions at or below 5 km/h wind.';

// The first two cases lie just beyond the limits of 2° and 5 km/h. The third breaks both at once
// and fixes the order of the reasons; NaN counts as too steep because each comparison with it is
// false.
test.each([
  [{ shotAngleDeg: -2.01 }, [SLOPE]],
  [{ windSpeedKmh: 5.1 }, [WIND]],
  [{ windSpeedKmh: -1, shotAngleDeg: Number.NaN }, [SLOPE, WIND]],
])('fits nothing shot with %j', (conditions, reasons) => {
  const result = fitLabradarApparentG7({ importData, atmosphere: { ...atmosphere, ...conditions } });
  expect(result).toMatchObject({ status: 'blocked', fittedBcG7: null });
  expect(result.confidence.rationale).toEqual(reasons);
  expect(isQualifiedApparentG7Fit(result)).toBe(false);
});

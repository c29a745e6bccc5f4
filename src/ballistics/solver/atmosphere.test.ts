/*
 * Checks the air model against published densities, speeds of sound and vapour pressures, and pins
 * down which inputs count as air. The first group compares numbers within a relative tolerance.
 * The second walks along the limits: humidAtmosphere and localHumidAtmosphere throw outside them,
 * whereas calculateG7Atmosphere clamps humidity and answers NaN.
 */
import { describe, expect, test } from 'vitest';
import { calculateG7Atmosphere, humidAtmosphere, localHumidAtmosphere } from './atmosphere';

const seaLevel = { temperatureC: 15, stationPressureHpa: 1013.25, relativeHumidityPercent: 0 };

/**
 * The tolerance is a fraction of the published figure, so 6e-4 allows 0.06 %.
 */
function expectNear(value: number, published: number, part: number) {
  expect(Math.abs(value / published - 1)).toBeLessThan(part);
}

describe('the air agrees with published figures', () => {
  test.each([
    // The ICAO standard atmosphere, which takes air for an ideal gas: 0.04 % apart at most.
    [-1000, 294.65, 1.347, 344.11],
    [0, 288.15, 1.225, 340.29],
    [1000, 281.65, 1.1116, 336.43],
    [3000, 268.65, 0.9091, 328.58],
    [5000, 255.65, 0.7361, 320.53],
  ])('%d m above the sea', (heightM, temperatureK, densityKgM3, speedOfSoundMps) => {
    const air = localHumidAtmosphere(seaLevel, heightM);
    expect(air.temperatureK).toBeCloseTo(temperatureK, 6);
    expectNear(air.densityKgM3, densityKgM3, 6e-4);
    expectNear(air.speedOfSoundMps, speedOfSoundMps, 1e-4);
  });

  test('humid air of 20 °C by the CIPM-2007 equation', () => {
    const air = humidAtmosphere({
      temperatureC: 20,
      stationPressureHpa: 1013.25,
      relativeHumidityPercent: 50,
    });
    expectNear(air.densityKgM3, 1.1992, 1e-4);
  });

  test.each([
    [0.01, 6.1166],
    [20, 23.392],
    [40, 73.85],
    [70, 312.0],
  ])('the steam table at %d °C', (temperatureC, saturationHpa) => {
    // In air the vapour takes 0.1 to 0.5 % more room than above water alone.
    const { vaporMoleFraction } = calculateG7Atmosphere(temperatureC, 400, 100);
    // At 100 % humidity the mole fraction times 400 hPa is the vapour's own pressure. The total of
    // 400 hPa lies above the highest table value, 312 hPa, so the cap of the mole fraction at 1
    // doesn't come into play.
    expectNear((vaporMoleFraction * 400) / saturationHpa, 1.002, 3e-3);
  });
});

describe('what counts as air', () => {
  const implausible = 'Atmosphere requires plausible temperature, station pressure, and relative humidity.';

  test.each([
    [-80, 300, 0, true],
    [80, 1200, 100, true],
    [-80.1, 1000, 50, false],
    [80.1, 1000, 50, false],
    [20, 299.9, 50, false],
    [20, 1200.1, 50, false],
    [20, 1000, -0.1, false],
    [20, 1000, 100.1, false],
    [Number.NaN, 1000, 50, false],
  ])('%d °C, %d hPa, %d %%: %s', (temperatureC, stationPressureHpa, relativeHumidityPercent, isAir) => {
    const air = () => humidAtmosphere({ temperatureC, stationPressureHpa, relativeHumidityPercent });
    if (isAir) expect(air().densityKgM3).toBeGreaterThan(0);
    else expect(air).toThrow(implausible);
  });

  test('the bare calculation clamps humidity, and answers NaN to what it can not use', () => {
    expect(calculateG7Atmosphere(20, 1000, 150)).toEqual(calculateG7Atmosphere(20, 1000, 100));
    expect(calculateG7Atmosphere(20, 1000, -5)).toEqual(calculateG7Atmosphere(20, 1000, 0));
    expect(calculateG7Atmosphere(-100, 1000, 0).densityKgM3).toBeGreaterThan(0);
    // Water at 90 °C has a vapour pressure of about 701 hPa, more than the 300 hPa of the air, so
    // the fraction is capped.
    expect(calculateG7Atmosphere(90, 300, 100).vaporMoleFraction).toBe(1);
    for (const air of [calculateG7Atmosphere(-100.01, 1000, 0), calculateG7Atmosphere(20, 0, 0)]) {
      expect(Object.values(air)).toEqual([Number.NaN, Number.NaN, Number.NaN]);
    }
  });

  test('the lapse ends with the troposphere', () => {
    const outside = 'Local atmospheric height is outside the supported ICAO troposphere range.';
    expect(() => localHumidAtmosphere(seaLevel, -1000.5)).toThrow(outside);
    expect(() => localHumidAtmosphere(seaLevel, 11000.5)).toThrow(outside);
    expect(() => localHumidAtmosphere(seaLevel, 11000)).toThrow(implausible); // 226 hPa
    // One metre down, 1200 hPa becomes about 1200.14 hPa: the limits are applied to the local air
    // and not just to the station's.
    expect(() => localHumidAtmosphere({ ...seaLevel, stationPressureHpa: 1200 }, -1)).toThrow(implausible);
  });
});

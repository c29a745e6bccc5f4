/*
 * Turns a station's temperature, pressure and relative humidity into density and speed of sound,
 * at the station or at a height relative to it. localHumidAtmosphere shifts temperature and
 * pressure by the lapse and hands them to humidAtmosphere, which checks the ranges and calls
 * calculateG7Atmosphere for the physics. That innermost function reports unusable input as NaN,
 * and the two around it throw. Pressures come in as hPa and are worked with in Pa.
 */
import {
  DRY_AIR_GAS_CONSTANT,
  DRY_AIR_MOLAR_MASS_KG,
  LAPSE_K_PER_M,
  LAPSE_PRESSURE_EXPONENT,
  MOLAR_GAS_CONSTANT,
  SPECIFIC_HEAT_RATIO,
  STANDARD_DENSITY_KG_M3,
  VAPOUR_LIGHTNESS,
  WATER_CRITICAL_PRESSURE_HPA,
  WATER_CRITICAL_TEMPERATURE_K,
} from './constants';

/** The air as measured at the shooter. */
export interface StationAtmosphere {
  temperatureC: number;
  /** Absolute, not reduced to sea level. */
  stationPressureHpa: number;
  relativeHumidityPercent: number;
}

export interface HumidAirState {
  temperatureK: number;
  densityKgM3: number;
  /**
   * Density over the standard 1.225 kg/m³, the form in which the drag formula takes it.
   */
  densityRatio: number;
  speedOfSoundMps: number;
  vapourPressurePa: number;
}

export interface G7Atmosphere {
  densityKgM3: number;
  speedOfSoundMps: number;
  vaporMoleFraction: number;
}

const ZERO_CELSIUS_K = 273.15;
const LOWEST_HEIGHT_M = -1000;
const HIGHEST_HEIGHT_M = 11000;
/** Of the ICAO standard atmosphere. */
const SEA_LEVEL_HPA = 1013.25;
const SEA_LEVEL_K = 288.15;

/** The IAPWS (Wagner and Pruß) equation for the pressure at which water vapour and water are in balance. */
function saturationPressureHpa(temperatureK: number): number {
  // Falls from positive to 0 at the critical temperature, 647.096 K. Above that the square root is
  // NaN, and so is the pressure.
  const tau = 1 - temperatureK / WATER_CRITICAL_TEMPERATURE_K;
  const root = Math.sqrt(tau);
  const tau2 = tau * tau;
  const tau3 = tau2 * tau;
  const sum =
    -7.85951783 * tau +
    1.84408259 * tau * root +
    -11.7866497 * tau3 +
    22.6807411 * tau3 * root +
    -15.9618719 * tau2 * tau2 +
    1.80122502 * tau3 * tau3 * tau * root;
  return WATER_CRITICAL_PRESSURE_HPA * Math.exp((WATER_CRITICAL_TEMPERATURE_K / temperatureK) * sum);
}

/** Humid air by the CIPM-2007 density equation; every value is NaN for air that can't exist. */
export function calculateG7Atmosphere(
  temperatureC: number,
  stationPressureHpa: number,
  relativeHumidityPercent: number,
): G7Atmosphere {
  const isAir =
    Number.isFinite(temperatureC) &&
    Number.isFinite(stationPressureHpa) &&
    Number.isFinite(relativeHumidityPercent) &&
    temperatureC >= -100 &&
    stationPressureHpa > 0;
  if (!isAir) {
    return { densityKgM3: Number.NaN, speedOfSoundMps: Number.NaN, vaporMoleFraction: Number.NaN };
  }
  const t = temperatureC;
  const temperatureK = t + ZERO_CELSIUS_K;
  const p = stationPressureHpa * 100;
  // From here on a share from 0 to 1: 150 % counts as 1 and -5 % as 0.
  const humidity = Math.min(100, Math.max(0, relativeHumidityPercent)) / 100;

  // Next to air, water saturates at a slightly higher vapour pressure than alone. At 1013.25 hPa
  // and 20 °C the factor is 1.00062 + 0.00318 + 0.00022 = 1.0040.
  const enhancement = 1.00062 + 3.14e-8 * p + 5.6e-7 * t * t;
  const saturationPa = saturationPressureHpa(temperatureK) * 100;
  // The vapour's mole fraction. At 20 °C, 1013.25 hPa and 50 % it is 0.5 × 1.0040 × 2339 / 101325
  // = 0.0116. In hot, thin air the quotient can pass 1, and vapour can't be more than the whole.
  const xv = Math.min(1, (humidity * enhancement * saturationPa) / p);
  const pressureOverTemperature = p / temperatureK;
  // How far the air departs from an ideal gas, for which this is 1. In the same example it is
  // about 0.9996, which makes the air 0.04 % denser.
  const compressibility =
    1 -
    pressureOverTemperature *
      (1.58123e-6 -
        2.9331e-8 * t +
        1.1043e-10 * t * t +
        (5.707e-6 - 2.051e-8 * t) * xv +
        (1.9898e-4 - 2.376e-6 * t) * xv * xv) +
    pressureOverTemperature * pressureOverTemperature * (1.83e-11 - 7.65e-9 * xv * xv);
  // Vapour is lighter than dry air, so a fraction of 0.0116 takes 0.44 % off the density. It also
  // raises the speed of sound by about 0.18 %, because the gas constant gains more than the heat
  // ratio loses.
  return {
    densityKgM3:
      ((p * DRY_AIR_MOLAR_MASS_KG) / (compressibility * MOLAR_GAS_CONSTANT * temperatureK)) *
      (1 - VAPOUR_LIGHTNESS * xv),
    speedOfSoundMps: Math.sqrt(
      SPECIFIC_HEAT_RATIO * (1 - 0.062 * xv) * DRY_AIR_GAS_CONSTANT * (1 + 0.378 * xv) * temperatureK,
    ),
    vaporMoleFraction: xv,
  };
}

export function humidAtmosphere(station: StationAtmosphere): HumidAirState {
  const { temperatureC, stationPressureHpa, relativeHumidityPercent } = station;
  // A comparison with NaN is false, so NaN in one of the three fields is refused as well.
  const isPlausible =
    temperatureC >= -80 &&
    temperatureC <= 80 &&
    stationPressureHpa >= 300 &&
    stationPressureHpa <= 1200 &&
    relativeHumidityPercent >= 0 &&
    relativeHumidityPercent <= 100;
  if (!isPlausible) {
    throw new Error('Atmosphere requires plausible temperature, station pressure, and relative humidity.');
  }
  const air = calculateG7Atmosphere(temperatureC, stationPressureHpa, relativeHumidityPercent);
  if (!Number.isFinite(air.densityKgM3) || !Number.isFinite(air.speedOfSoundMps)) {
    throw new Error('The humid-air calculation returned an invalid state.');
  }
  return {
    temperatureK: temperatureC + ZERO_CELSIUS_K,
    densityKgM3: air.densityKgM3,
    densityRatio: air.densityKgM3 / STANDARD_DENSITY_KG_M3,
    speedOfSoundMps: air.speedOfSoundMps,
    vapourPressurePa: air.vaporMoleFraction * stationPressureHpa * 100,
  };
}

/** The air's pressure is lower by this factor where it has cooled by the ICAO lapse. */
const lapsedPressure = (localK: number, stationK: number): number =>
  (localK / stationK) ** LAPSE_PRESSURE_EXPONENT;

/** What the air weighs at this height above the sea on an average day. */
export const usualPressureHpa = (altitudeM: number): number =>
  SEA_LEVEL_HPA * lapsedPressure(SEA_LEVEL_K + LAPSE_K_PER_M * altitudeM, SEA_LEVEL_K);

/** Where it weighs so much. */
export const usualAltitudeM = (pressureHpa: number): number =>
  (SEA_LEVEL_K * (pressureHpa / SEA_LEVEL_HPA) ** (1 / LAPSE_PRESSURE_EXPONENT) - SEA_LEVEL_K) /
  LAPSE_K_PER_M;

/** The station's air carried up or down by the ICAO lapse; the relative humidity stays. */
export function localHumidAtmosphere(station: StationAtmosphere, heightM: number): HumidAirState {
  // Written as a negated range so that a NaN height throws too. The height counts from the
  // station, because the lapse starts at the station's temperature.
  if (!(heightM >= LOWEST_HEIGHT_M && heightM <= HIGHEST_HEIGHT_M)) {
    throw new Error('Local atmospheric height is outside the supported ICAO troposphere range.');
  }
  const stationK = station.temperatureC + ZERO_CELSIUS_K;
  // From 15 °C, 3000 m up gives 288.15 - 19.5 = 268.65 K.
  const localK = stationK + LAPSE_K_PER_M * heightM;
  // Has to come before the pressure: a negative ratio raised to a fractional power would be NaN.
  if (localK <= 0) throw new Error('ICAO local temperature became non-physical.');
  // The plausible ranges apply again to the local air, so a valid station can still throw aloft:
  // 1013.25 hPa at 15 °C has dropped below 300 hPa by 11000 m.
  return humidAtmosphere({
    temperatureC: localK - ZERO_CELSIUS_K,
    stationPressureHpa: station.stationPressureHpa * lapsedPressure(localK, stationK),
    relativeHumidityPercent: station.relativeHumidityPercent,
  });
}

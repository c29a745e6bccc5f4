import type { LoadProfile, RifleProfile } from '../records/record-types';
import { roundTo } from '../shared/numbers';
import { numberOr, numberOrNull } from '../shared/stored-values';
import type { Environment } from './environment/environment';

type Coefficients = Pick<LoadProfile, 'bcG7' | 'publishedBcG7'>;

function storedBcG7({ bcG7, publishedBcG7 }: Coefficients): unknown {
  const ownBcG7 = numberOr(bcG7, 0);
  return ownBcG7 > 0 ? ownBcG7 : publishedBcG7;
}

/** The coefficient a load is calculated with: its own, else the published one; not a number while it has neither. */
export const workingBcG7 = (load: Coefficients): number => numberOrNull(storedBcG7(load)) ?? Number.NaN;

/** Solutions, shots and planned rows all hold this distance, so that 600 yd (548.64 m) find one another. */
export function heldDistanceM(distanceM: number): number {
  return roundTo(distanceM, 1);
}

export interface FiringInputs {
  targetDistanceM: number;
  zeroDistanceM: number;
  sightHeightMm: number;
  bcG7: number;
  muzzleVelocityFps: number;
  bulletWeightGrains: number;
  temperatureC: number;
  pressureHpa: number;
  humidityPct: number;
  shotAngleDeg: number;
  azimuthDeg: number;
  windFromClock: number;
  windSpeedKmh: number;
  latitudeDeg: number;
  clickValue: number;
}

/** The numbers a solution is calculated from. They are checked in this order; the first fault is the one named. */
export function readFiringInputs(
  rifle: RifleProfile,
  load: LoadProfile,
  environment: Environment,
): FiringInputs {
  return {
    targetDistanceM: heldDistanceM(within('Target distance (m)', environment.targetDistanceM, 1, 4000)),
    zeroDistanceM: within('Zero distance (m)', rifle.zeroDistanceM, 1, 1000),
    sightHeightMm: within('Sight height (mm)', rifle.sightHeightMm, 0, 200),
    bcG7: within('G7 BC', storedBcG7(load), 0.000001, 2),
    muzzleVelocityFps: within('Muzzle velocity (fps)', load.muzzleVelocityFps, 300, 5000),
    bulletWeightGrains: within('Projectile weight (grains)', load.bulletWeightGrains, 1, 2000),
    temperatureC: within('Temperature (C)', environment.temperatureC, -80, 80),
    pressureHpa: within('Station pressure (hPa)', environment.pressureHpa, 300, 1200),
    humidityPct: within('Relative humidity (%)', environment.humidityPct, 0, 100),
    shotAngleDeg: within('Shot angle (degrees)', environment.shotAngleDeg, -88.9, 88.9),
    azimuthDeg: within('Azimuth (degrees)', environment.azimuthDeg, 0, 360),
    windFromClock: within('Wind direction (clock)', environment.windFromClock, 0, 12),
    windSpeedKmh: within('Wind speed (km/h)', environment.windSpeedKmh, 0, 250),
    latitudeDeg: within('Latitude (degrees)', environment.latitudeDeg, -90, 90),
    clickValue: within('Turret click value', rifle.clickValue, 0.000001, 10),
  };
}

function within(label: string, value: unknown, min: number, max: number): number {
  if (value === undefined || value === null || value === '') {
    throw new Error(`${label} is required before calculating.`);
  }
  const number = numberOrNull(value);
  if (number === null || number < min || number > max) {
    throw new Error(`${label} must be between ${min} and ${max}.`);
  }
  return number;
}

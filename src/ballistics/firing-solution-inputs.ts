/*
 * Collects the numbers for a firing solution from rifle, load and environment, and refuses those
 * that are missing or out of range. Limits for the conditions sit in one table, which serves both
 * the quiet yes-or-no check and the reading that throws a message. Rifle and load values have
 * their limits beside the call that reads them. The coefficient and the distance each have a
 * helper of their own, so that other code can get the same value.
 */
import type { LoadProfile, RifleProfile } from '../records/record-types';
import { roundTo } from '../shared/numbers';
import { numberOr, numberOrNull } from '../shared/stored-values';
import type { Environment } from './environment/environment';

type Coefficients = Pick<LoadProfile, 'bcG7' | 'publishedBcG7'>;

/**
 * An own coefficient that is zero, negative or unreadable gives way to the published one. The
 * result is returned unchecked, so that readFiringInputs can still tell a missing coefficient from
 * one out of range.
 */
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

/**
 * Leaves out the switch for the Coriolis effect. Any other member added to Environment needs an
 * entry in CONDITION_LIMITS before the code compiles.
 */
export type Condition = Exclude<keyof Environment, 'coriolisEnabled'>;

/**
 * Both ends are allowed values: a humidity of 0 or 100 passes.
 */
interface Limits {
  label: string;
  min: number;
  max: number;
}

export const CONDITION_LIMITS: Readonly<Record<Condition, Limits>> = {
  targetDistanceM: { label: 'Target distance (m)', min: 1, max: 4000 },
  temperatureC: { label: 'Temperature (C)', min: -80, max: 80 },
  pressureHpa: { label: 'Station pressure (hPa)', min: 300, max: 1200 },
  humidityPct: { label: 'Relative humidity (%)', min: 0, max: 100 },
  shotAngleDeg: { label: 'Shot angle (degrees)', min: -88.9, max: 88.9 },
  azimuthDeg: { label: 'Azimuth (degrees)', min: 0, max: 360 },
  windFromClock: { label: 'Wind direction (clock)', min: 0, max: 12 },
  windSpeedKmh: { label: 'Wind speed (km/h)', min: 0, max: 250 },
  latitudeDeg: { label: 'Latitude (degrees)', min: -90, max: 90 },
};

/** Whether nothing can be calculated with this value. */
export function isRefused(condition: Condition, value: unknown): boolean {
  // Uses the same table as readFiringInputs, so a condition refused here also stops a calculation.
  // A missing value is refused as well.
  const { min, max } = CONDITION_LIMITS[condition];
  const number = numberOrNull(value);
  return number === null || number < min || number > max;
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
  const condition = (name: Condition) => {
    const { label, min, max } = CONDITION_LIMITS[name];
    return within(label, environment[name], min, max);
  };
  // The members are evaluated from top to bottom, so moving one changes which fault is reported
  // first. The distance is checked as stored and rounded afterwards.
  return {
    targetDistanceM: heldDistanceM(condition('targetDistanceM')),
    zeroDistanceM: within('Zero distance (m)', rifle.zeroDistanceM, 1, 1000),
    sightHeightMm: within('Sight height (mm)', rifle.sightHeightMm, 0, 200),
    bcG7: within('G7 BC', storedBcG7(load), 0.000001, 2),
    muzzleVelocityFps: within('Muzzle velocity (fps)', load.muzzleVelocityFps, 300, 5000),
    bulletWeightGrains: within('Projectile weight (grains)', load.bulletWeightGrains, 1, 2000),
    temperatureC: condition('temperatureC'),
    pressureHpa: condition('pressureHpa'),
    humidityPct: condition('humidityPct'),
    shotAngleDeg: condition('shotAngleDeg'),
    azimuthDeg: condition('azimuthDeg'),
    windFromClock: condition('windFromClock'),
    windSpeedKmh: condition('windSpeedKmh'),
    latitudeDeg: condition('latitudeDeg'),
    clickValue: within('Turret click value', rifle.clickValue, 0.000001, 10),
  };
}

/**
 * An empty value is reported as required, anything else unusable by its range: humidity 101 gives
 * "Relative humidity (%) must be between 0 and 100." Text that isn't a number gets the range
 * message too.
 */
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

import { preferStored } from '../../shared/prefer-stored';
import { firstSet, membersOf, overDefaults } from '../../shared/stored-values';

/** The conditions at the firing point, always in these units; display units exist on screen only. */
export interface Environment {
  /** Along the line of sight. */
  targetDistanceM: number;
  temperatureC: number;
  /** Measured at the shooter, not reduced to sea level. */
  pressureHpa: number;
  humidityPct: number;
  windSpeedKmh: number;
  /** The clock hour the wind comes from; 12 is straight ahead. */
  windFromClock: number;
  shotAngleDeg: number;
  /** South is negative. */
  latitudeDeg: number;
  azimuthDeg: number;
  coriolisEnabled: boolean;
}

/** A bearing from 0 up to 360 degrees, so that north has one number. */
export const fullCircle = (degrees: number): number => ((degrees % 360) + 360) % 360;

const DEFAULT_ENVIRONMENT: Readonly<Environment> = {
  targetDistanceM: 600,
  temperatureC: 24,
  pressureHpa: 900,
  humidityPct: 17,
  windSpeedKmh: 14,
  windFromClock: 12,
  shotAngleDeg: 0,
  latitudeDeg: -29.5,
  azimuthDeg: 0,
  coriolisEnabled: false,
};

export function createDefaultEnvironment(): Environment {
  return { ...DEFAULT_ENVIRONMENT };
}

/** Whether that is the air of a new phone, in which hardly anybody shoots: nobody has entered any. */
export const isExampleAir = ({ temperatureC, pressureHpa }: Environment): boolean =>
  temperatureC === DEFAULT_ENVIRONMENT.temperatureC && pressureHpa === DEFAULT_ENVIRONMENT.pressureHpa;

/** Fills what a stored environment lacks and leaves what it doesn't know; a sound one comes back itself. */
export function normalizeEnvironment(value: unknown): Environment {
  const { spinDriftEnabled: _, ...stored } = membersOf(value);
  const humidityPct = firstSet(stored.humidityPct, stored.humidityPercent);
  return preferStored(value, overDefaults({ ...stored, humidityPct }, DEFAULT_ENVIRONMENT));
}

import { firstSet, isRecord, numberOr } from '../../shared/stored-values';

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

/** Fills what a stored environment lacks and leaves the rest as stored; a complete one comes back itself. */
export function normalizeEnvironment(value: unknown): Environment {
  const stored = isRecord(value) ? value : {};
  const humidityPct = numberOr(
    firstSet(stored.humidityPct, stored.humidityPercent),
    DEFAULT_ENVIRONMENT.humidityPct,
  );
  const missing = Object.keys(DEFAULT_ENVIRONMENT).some((member) => stored[member] === undefined);
  if (!missing && !('spinDriftEnabled' in stored) && stored.humidityPct === humidityPct) {
    return value as Environment;
  }
  const { spinDriftEnabled: _, ...kept } = stored;
  return { ...DEFAULT_ENVIRONMENT, ...kept, humidityPct };
}

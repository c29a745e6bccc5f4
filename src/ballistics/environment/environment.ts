import { firstSet, membersOf, numberOr } from '../../shared/stored-values';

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

const MEMBERS = Object.keys(DEFAULT_ENVIRONMENT) as (keyof Environment)[];

export function createDefaultEnvironment(): Environment {
  return { ...DEFAULT_ENVIRONMENT };
}

/** Fills what a stored environment lacks and leaves the rest as stored; a complete one comes back itself. */
export function normalizeEnvironment(value: unknown): Environment {
  const stored = membersOf(value);
  const humidityPct = numberOr(
    firstSet(stored.humidityPct, stored.humidityPercent),
    DEFAULT_ENVIRONMENT.humidityPct,
  );
  const missing = MEMBERS.filter((member) => stored[member] === undefined);
  if (missing.length === 0 && stored.humidityPct === humidityPct && !('spinDriftEnabled' in stored)) {
    return value as Environment;
  }
  const { spinDriftEnabled: _, ...kept } = stored;
  const repaired: Record<string, unknown> = { ...DEFAULT_ENVIRONMENT, ...kept };
  for (const member of missing) repaired[member] = DEFAULT_ENVIRONMENT[member];
  return { ...(repaired as unknown as Environment), humidityPct };
}

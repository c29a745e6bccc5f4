/** Metres or metres per second: east, north, up, from the muzzle. */
export type Vector = readonly [east: number, north: number, up: number];

export function dot(a: Vector, b: Vector): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

/**
 * The order counts: east x north gives up, north x east gives down.
 */
export function cross(a: Vector, b: Vector): Vector {
  return [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]];
}

export function scaled(a: Vector, factor: number): Vector {
  return [a[0] * factor, a[1] * factor, a[2] * factor];
}

export function plus(a: Vector, b: Vector): Vector {
  return [a[0] + b[0], a[1] + b[1], a[2] + b[2]];
}

export function minus(a: Vector, b: Vector): Vector {
  return [a[0] - b[0], a[1] - b[1], a[2] - b[2]];
}

export function length(a: Vector): number {
  return Math.sqrt(dot(a, a));
}

export function normalised(a: Vector): Vector {
  const size = length(a);
  // Negated so that a NaN length throws too, as does an infinite one; neither would give a unit
  // vector.
  if (!(size > 0 && size < Number.POSITIVE_INFINITY)) throw new Error('Cannot normalise a zero vector.');
  return [a[0] / size, a[1] / size, a[2] / size];
}

export function radians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}

/** The unit vector towards an azimuth (clockwise from north) and an angle above the horizon. */
export function direction(azimuthDeg: number, elevationRad: number): Vector {
  const azimuth = radians(azimuthDeg);
  // Climbing shortens the level part by the cosine, which keeps the whole at length 1: at 60
  // degrees up, half is left for east and north.
  const level = Math.cos(elevationRad);
  return [Math.sin(azimuth) * level, Math.cos(azimuth) * level, Math.sin(elevationRad)];
}

/**
 * The level unit vector a quarter turn clockwise from the azimuth: 0 gives east, 90 gives south.
 * Elevation plays no part in it.
 */
export function rightOf(azimuthDeg: number): Vector {
  const azimuth = radians(azimuthDeg);
  return [Math.cos(azimuth), -Math.sin(azimuth), 0];
}

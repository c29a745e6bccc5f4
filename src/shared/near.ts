const NEAR = 0.05;

/** Near enough to miss alike. */
export const isNearlyAt = (distanceM: number, otherM: number): boolean =>
  Math.abs(distanceM - otherM) <= NEAR * otherM;

/** How far beyond that: 0 for near enough, and 1 from three times as far on. */
export const beyondNear = (distanceM: number, otherM: number): number =>
  Math.min(1, Math.max(0, (Math.abs(distanceM - otherM) / otherM / NEAR - 1) / 2));

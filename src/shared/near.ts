const NEAR = 0.05;

/** Near enough to miss alike. */
export const isNearlyAt = (distanceM: number, otherM: number): boolean =>
  Math.abs(distanceM - otherM) <= NEAR * otherM;

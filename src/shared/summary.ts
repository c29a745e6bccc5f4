/** What a series of measurements amounts to. */
export interface Summary {
  n: number;
  mean: number;
  /** Null for a single value. */
  sampleStandardDeviation: number | null;
  extremeSpread: number;
  minimum: number;
  maximum: number;
}

/** Null without any value. Stays exact for long series of nearly equal values. */
export function summaryOf(values: readonly number[]): Summary | null {
  let n = 0;
  let mean = 0;
  let squares = 0;
  let minimum = Number.POSITIVE_INFINITY;
  let maximum = Number.NEGATIVE_INFINITY;
  for (const value of values) {
    n += 1;
    const distance = value - mean;
    mean += distance / n;
    squares += distance * (value - mean);
    if (value < minimum) minimum = value;
    if (value > maximum) maximum = value;
  }
  if (n === 0) return null;
  const sampleStandardDeviation = n > 1 ? Math.sqrt(squares / (n - 1)) : null;
  return { n, mean, sampleStandardDeviation, extremeSpread: maximum - minimum, minimum, maximum };
}

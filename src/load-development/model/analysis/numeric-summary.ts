import { roundTo } from '../../../shared/numbers';
import type { DevelopmentNumericSummary } from '../records/outcome-types';

export function isMeasured(value: number | null | undefined): value is number {
  return Number.isFinite(value);
}

export function meanOf(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length;
}

export function spreadOf(values: readonly number[]): number {
  return Math.max(...values) - Math.min(...values);
}

/** Of the least-squares line; 0 where all stand at one place. */
export function slopeThrough(values: readonly { x: number; y: number }[]): number {
  const meanX = meanOf(values.map(({ x }) => x));
  const meanY = meanOf(values.map(({ y }) => y));
  let sumXX = 0;
  let sumXY = 0;
  for (const { x, y } of values) {
    sumXX += (x - meanX) ** 2;
    sumXY += (x - meanX) * (y - meanY);
  }
  return sumXX > 0 ? sumXY / sumXX : 0;
}

/**
 * What wasn't measured is passed over. Stored fingerprints rest on every digit, so the mean stays what it is:
 * the values added from first to last, divided by their count.
 */
export function developmentNumericSummary(
  values: readonly (number | null | undefined)[],
): DevelopmentNumericSummary {
  const measured = values.filter(isMeasured);
  const n = measured.length;
  if (n === 0) {
    return {
      n,
      mean: null,
      sampleStandardDeviation: null,
      extremeSpread: null,
      minimum: null,
      maximum: null,
    };
  }
  const mean = meanOf(measured);
  const squares = measured.reduce((sum, value) => sum + (value - mean) ** 2, 0);
  return {
    n,
    mean,
    sampleStandardDeviation: n > 1 ? Math.sqrt(squares / (n - 1)) : null,
    extremeSpread: spreadOf(measured),
    minimum: Math.min(...measured),
    maximum: Math.max(...measured),
  };
}

/** Halves go up: 2.5 to the whole number is 3, -2.5 is -2. */
export function roundDevelopmentMetric(value: number | null | undefined, decimals = 4): number | null {
  return isMeasured(value) ? roundTo(value, decimals) : null;
}

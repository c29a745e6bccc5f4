import { summaryOf } from '../../shared/summary';

export interface ReloadNumericStatistics {
  /** How many values there are; without any, all others are null. */
  n: number;
  mean: number | null;
  /** Null for fewer than two values. */
  sampleStandardDeviation: number | null;
  extremeSpread: number | null;
  min: number | null;
  max: number | null;
}

export const EMPTY_RELOAD_NUMERIC_STATISTICS: Readonly<ReloadNumericStatistics> = {
  n: 0,
  mean: null,
  sampleStandardDeviation: null,
  extremeSpread: null,
  min: null,
  max: null,
};

export function calculateReloadStatistics(values: readonly number[]): ReloadNumericStatistics {
  const summary = summaryOf(values.filter(Number.isFinite));
  if (!summary) return { ...EMPTY_RELOAD_NUMERIC_STATISTICS };
  const { minimum: min, maximum: max, ...figures } = summary;
  return { ...figures, min, max };
}

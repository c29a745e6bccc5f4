/*
 * Puts velocity statistics into one line of text. The wording is a template that takes a
 * formatter, so the same sentence can be filled with figures in fps or in the chosen unit. Both
 * velocityStatistics and summaryText end in statisticsText, which picks the formatter and adds the
 * stored figures where they differ in unit.
 */
import { measuredVelocityText } from '../../shared/units';
import { developmentNumericSummary, roundDevelopmentMetric } from '../model/analysis/numeric-summary';
import type { ToldVelocities } from '../model/analysis/told-velocities';

/**
 * Rounds to two decimals at most, so 812.333 reads 812.33 and 812.1 stays as it is; null becomes a
 * dash.
 */
const shown = (value: number | null): string => String(roundDevelopmentMetric(value, 2) ?? '-');

export type ChosenVelocityUnit = Parameters<typeof measuredVelocityText>[1];

type Tell = (fps: number | null) => string;

/** Who chose another unit than fps reads each figure in that one, and all of them once more as they are stored. */
export function statisticsText(
  summary: ToldVelocities,
  units: ChosenVelocityUnit,
  textWith: (tell: Tell) => string,
): string {
  const { mean, sampleStandardDeviation, extremeSpread } = summary;
  // Without a mean there is nothing to convert, and a bracket of dashes would add nothing.
  if (units.velocityUnit === 'fps' || mean === null) return textWith(shown);
  const stored = [mean, sampleStandardDeviation, extremeSpread].map(shown).join('\u00a0·\u00a0');
  const told = textWith((fps) => (fps === null ? '-' : measuredVelocityText(fps, units)));
  return `${told} (${stored}\u00a0fps)`;
}

export const velocityStatistics = (
  values: readonly (number | null)[],
  units: ChosenVelocityUnit = { velocityUnit: 'fps' },
): string => summaryText(developmentNumericSummary(values), units);

/** "SD 9.5 · ES at least 25" */
export const spreadText = (
  { sampleStandardDeviation, extremeSpread, isSpreadAtLeast }: ToldVelocities,
  tell: Tell = shown,
): string =>
  `SD ${tell(sampleStandardDeviation)} · ES ${isSpreadAtLeast && extremeSpread !== null ? 'at least ' : ''}${tell(extremeSpread)}`;

export const summaryText = (summary: ToldVelocities, units: ChosenVelocityUnit): string =>
  statisticsText(
    summary,
    units,
    (tell) => `N ${summary.n ?? '-'} · AVG ${tell(summary.mean)} · ${spreadText(summary, tell)}`,
  );

/*
 * Rates a fitted coefficient by the spread of its resampled fits and by how well the fit matches
 * the measured speeds. The fits are sorted, their 2.5 % and 97.5 % points become the interval, and
 * its width and the residual decide the level.
 */
import type { ApparentG7Confidence } from './apparent-g7-types';

/** Fewer resampled fits than these say nothing about an interval. */
export const MINIMUM_REPLICATES = 20;

/** How far the coefficient may be trusted, with the reasons in words. */
export function confidence(
  resampledBcs: number[],
  residualRmsFps: number,
  sigmaFps: number,
  facts: string[],
): ApparentG7Confidence {
  // A copy, since sort reorders in place and the list belongs to the caller.
  const sorted = [...resampledBcs].sort((a, b) => a - b);
  const lower = percentile(sorted, 0.025);
  const upper = percentile(sorted, 0.975);
  // The bounds are null just when there are no fits. With 1 to 19 fits they are still reported,
  // but the level stays 'unavailable'.
  const hasInterval = lower !== null && upper !== null;
  return {
    level: hasInterval
      ? confidenceLevel(sorted.length, upper - lower, residualRmsFps, sigmaFps)
      : 'unavailable',
    lower95BcG7: lower,
    upper95BcG7: upper,
    bootstrapReplicates: sorted.length,
    rationale: [
      ...facts,
      hasInterval
        ? `Deterministic round-resampling 95% interval ${lower.toFixed(4)}–${upper.toFixed(4)} G7 (${sorted.length} replicates).`
        : 'Confidence interval unavailable because qualification gates did not pass.',
      'This is a private apparent G7 candidate, not a global solver update or a custom drag model.',
    ],
  };
}

function confidenceLevel(
  replicates: number,
  width: number,
  residualRmsFps: number,
  sigmaFps: number,
): ApparentG7Confidence['level'] {
  if (replicates < MINIMUM_REPLICATES) return 'unavailable';
  // With a sigma of 10 ft/s, a residual of 10 and a width of 0.015 are still 'high'; a residual of
  // 12 makes it 'medium', and a width of 0.04 'low'.
  if (residualRmsFps <= sigmaFps && width <= 0.015) return 'high';
  return residualRmsFps <= 1.5 * sigmaFps && width <= 0.03 ? 'medium' : 'low';
}

function percentile(sorted: number[], part: number): number | null {
  // Of 21 values the 2.5 % point sits at 20 × 0.025 = 0.5, halfway between the first two. An empty
  // list gives -0.025, which finds no element.
  const position = (sorted.length - 1) * part;
  const below = sorted[Math.floor(position)];
  const above = sorted[Math.ceil(position)];
  if (below === undefined || above === undefined) return null;
  return below + (above - below) * (position - Math.floor(position));
}

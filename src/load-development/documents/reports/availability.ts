import { holdsResult } from '../../model/analysis/run-evidence';
import type { DevelopmentRun } from '../../model/records/run-types';

export interface ResultsExportAvailability {
  readonly available: boolean;
  readonly recordedResultCount: number;
  /** Empty when there is something to export. */
  readonly reason: string;
}

/** Whether the runs of a revision hold anything that a results file could show. */
export function developmentResultsExportAvailability(
  runs: readonly DevelopmentRun[],
): ResultsExportAvailability {
  const recordedResultCount = runs.flatMap(({ results }) => results).filter(holdsResult).length;
  return Object.freeze({
    available: recordedResultCount > 0,
    recordedResultCount,
    reason: recordedResultCount > 0 ? '' : reasonWithout(runs),
  });
}

const reasonWithout = (runs: readonly DevelopmentRun[]): string =>
  runs.length === 0
    ? 'Create and open a run for this exact revision before exporting results.'
    : 'No measured result is recorded for this revision yet. Enter or import range evidence before exporting result files.';

import { counted, listed } from '../../../shared/words';
import type { DevelopmentPointAnalysis } from '../records/outcome-types';
import type { FunctionObservation } from '../records/run-types';

// How the rifle's action took the rounds of a test point. Nobody takes a failure out, so each page that tells what was measured tells it.

export type FunctionCount = Pick<
  DevelopmentPointAnalysis,
  'functionAttemptCount' | 'functionPassCount' | 'functionPassRate'
>;

export function functionCount(cycles: readonly Pick<FunctionObservation, 'passed'>[]): FunctionCount {
  const functionPassCount = cycles.filter(({ passed }) => passed).length;
  return {
    functionAttemptCount: cycles.length,
    functionPassCount,
    functionPassRate: cycles.length > 0 ? functionPassCount / cycles.length : null,
  };
}

export const hasFailures = ({ functionAttemptCount, functionPassCount }: FunctionCount): boolean =>
  functionPassCount < functionAttemptCount;

/** "4 of 5 cycles passed"; empty where none was tried. */
export const cyclesText = ({ functionAttemptCount, functionPassCount }: FunctionCount): string =>
  functionAttemptCount > 0 ? `${functionPassCount} of ${counted(functionAttemptCount, 'cycle')} passed` : '';

const OPERATIONS = {
  feed: 'feed',
  chamber: 'chamber',
  boltClosure: 'bolt closure',
  extraction: 'extraction',
  ejection: 'ejection',
} as const;

function failureText({ passed, failureCode, ...cycle }: FunctionObservation, place: number): string[] {
  if (passed) return [];
  const failed = Object.entries(OPERATIONS).flatMap(([operation, name]) =>
    cycle[operation as keyof typeof OPERATIONS] === 'fail' ? name : [],
  );
  const where = failed.length > 0 ? ` at ${listed(failed)}` : '';
  return [`cycle ${place} failed${where}${failureCode ? ` (${failureCode})` : ''}`];
}

/** For paper and tables, which tell each failure: "4 of 5 cycles passed, cycle 5 failed at feed (nose caught)". */
export const toldCycles = (cycles: readonly FunctionObservation[]): string =>
  [cyclesText(functionCount(cycles)), ...cycles.flatMap((cycle, i) => failureText(cycle, i + 1))]
    .filter(Boolean)
    .join(', ');

import { readNumber } from '../../shared/numbers';
import type {
  GarminShotViewIssue,
  GarminShotViewRound,
  GarminShotViewStatistics,
  GarminShotViewSummary,
} from './shotview-types';

/** The lines below the rounds: a name, and what the device says of the session. */
export function readSummary(rows: readonly (readonly string[])[]): GarminShotViewSummary {
  const stated = (name: RegExp) => rows.find(([label = '']) => name.test(label))?.[1] ?? '';
  return {
    sessionNote: stated(/note/i),
    averageSource: readNumber(stated(/average|avg/i)),
    standardDeviationSource: readNumber(stated(/^std|standard dev/i)),
    extremeSpreadSource: readNumber(stated(/spread/i)),
  };
}

export const hasFigures = (summary: GarminShotViewSummary): boolean =>
  [summary.averageSource, summary.standardDeviationSource, summary.extremeSpreadSource].some(
    (value) => value !== null,
  );

/** The device may round its summary to whole units. */
const ROUNDING = 0.6;

/** Whether what the file says of all its rounds fits them. */
export const isSummaryOf = (summary: GarminShotViewSummary, statistics: GarminShotViewStatistics): boolean =>
  isStated(summary.averageSource, statistics.meanSource) &&
  isStated(summary.extremeSpreadSource, statistics.extremeSpreadSource) &&
  isStated(
    summary.standardDeviationSource,
    statistics.sampleStandardDeviationSource,
    statistics.populationStandardDeviationSource,
  );

const isStated = (stated: number | null, ...computed: (number | null)[]) =>
  stated === null || computed.some((value) => value !== null && Math.abs(value - stated) <= ROUNDING);

export const OTHER_SUMMARY = "The file's own summary doesn't agree with its rounds.";

/** What speaks against taking the rounds for the whole, sound session that the summary describes. */
export function integrityIssues(
  rounds: readonly GarminShotViewRound[],
  statistics: GarminShotViewStatistics,
  summary: GarminShotViewSummary,
): GarminShotViewIssue[] {
  const missing = rounds
    .filter(({ velocityFps }) => velocityFps === null)
    .map(({ shotNumber }) => `#${shotNumber}`)
    .join(', ');
  const checks: [applies: boolean, code: string, message: string][] = [
    [missing !== '', 'missing_velocity', `No speed is recorded for ${missing}.`],
    [!isSummaryOf(summary, statistics), 'summary_mismatch', OTHER_SUMMARY],
  ];
  return checks.filter(([applies]) => applies).map(([, code, message]) => ({ code, message }));
}

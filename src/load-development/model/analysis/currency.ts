import { preferStored } from '../../../shared/prefer-stored';
import { isSameContent } from '../../../shared/same-content';
import { nowIso } from '../../../shared/times';
import type { DevelopmentAnalysis } from '../records/outcome-types';
import type { DevelopmentRun } from '../records/run-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';
import { notCountedIds } from './counted-together';
import { type AnalysisInput, type AnalysisQuestion, analysisInput } from './input';
import { analysedPoints } from './run-analysis';
import { holdsResults } from './run-evidence';

interface Judgement {
  /** What the analysis was last judged on, so that a screen may ask at every drawing. */
  records: readonly unknown[];
  isStale: boolean;
  /** What was analysed, once it is known: to look for a change in it costs far less than a fingerprint. */
  analysed: readonly unknown[] | null;
}

const judgements = new WeakMap<DevelopmentAnalysis, Judgement>();

/** Whether the evidence has changed since. Runs and dispositions must come in the same order as they came then. */
export function developmentAnalysisIsStale(
  question: Omit<AnalysisQuestion, 'stepId'> & { analysis: DevelopmentAnalysis },
): boolean {
  const { analysis, revision, rule } = question;
  const selected = new Set(analysis.selectedRunIds);
  const runs = question.runs.filter(({ id }) => selected.has(id));
  const dispositions = (question.dispositions ?? []).filter(({ runId }) => selected.has(runId));
  // Another barrel or powder lot may have been entered since, or on another phone.
  const notCounted = notCountedIds(runs, { ...question, dispositions });
  const records = [revision, ...(rule ? [rule] : []), ...runs, ...dispositions, ...notCounted];
  const known = judgements.get(analysis);
  if (known && preferStored(known.records, records) === known.records) return known.isStale;
  const isStale = known?.analysed
    ? !isSameContent(known.analysed, records)
    : !isOfEvidence(analysis, { ...question, stepId: analysis.stepId, runs, dispositions });
  judgements.set(analysis, { records, isStale, analysed: isStale ? (known?.analysed ?? null) : records });
  return isStale;
}

/**
 * The runs of the step that brought results after it was analysed: those wait to be counted. Where a clock was ahead then, nobody knows
 * which came later, and any may have.
 */
export const uncountedRuns = (
  analysis: DevelopmentAnalysis,
  { runs, dispositions }: Pick<LoadDevelopmentSnapshot, 'runs' | 'dispositions'>,
): DevelopmentRun[] =>
  runs.filter(
    (run) =>
      run.revisionId === analysis.revisionId &&
      run.stepId === analysis.stepId &&
      (run.updatedAt > analysis.createdAt || analysis.createdAt > nowIso()) &&
      !analysis.selectedRunIds.includes(run.id) &&
      holdsResults(run, dispositions),
  );

/** Evidence that can't be analysed any more is another one. */
function isOfEvidence(analysis: DevelopmentAnalysis, question: AnalysisQuestion): boolean {
  try {
    const input = analysisInput(question);
    return input.inputFingerprint === analysis.inputFingerprint && countsWhatIsShown(analysis, input);
  } catch {
    return false;
  }
}

const MEASURED = [
  'rawVelocity',
  'rawGroupSizeMm',
  'meanRadiusMm',
  'rawCentroidXmm',
  'rawCentroidYmm',
] as const;

/** Earlier releases counted values that had been corrected or emptied. What came from the server lacks some of the numbers. */
function countsWhatIsShown({ pointAnalyses }: DevelopmentAnalysis, input: AnalysisInput): boolean {
  const points = new Map(analysedPoints(input).pointAnalyses.map((point) => [point.testPointId, point]));
  return pointAnalyses.every((counted) =>
    MEASURED.every((member) => {
      const mean = counted[member]?.mean ?? null;
      return mean === null || mean === points.get(counted.testPointId)?.[member].mean;
    }),
  );
}

/** Fails unless a candidate of the analysis may be chosen. */
export function assertCurrentAnalysisForCandidateDecision(
  analysis: DevelopmentAnalysis | null | undefined,
  stale: boolean,
): void {
  if (!analysis) throw new Error('Generate a current deterministic analysis before selecting a candidate.');
  if (stale) {
    throw new Error(
      'Results or dispositions changed after this analysis. Regenerate it before selecting a candidate.',
    );
  }
}

import { preferStored } from '../../../shared/prefer-stored';
import { isSameContent } from '../../../shared/same-content';
import type { DevelopmentAnalysis } from '../records/outcome-types';
import type { DevelopmentRun } from '../records/run-types';
import { type AnalysisQuestion, analysisInput } from './input';
import { holdsResults } from './run-evidence';

interface Judgement {
  /** What the analysis was last judged on, so that a screen may ask at every drawing. */
  records: readonly object[];
  isStale: boolean;
  /** What was analysed, once it is known: to look for a change in it costs far less than a fingerprint. */
  analysed: readonly object[] | null;
}

const judgements = new WeakMap<DevelopmentAnalysis, Judgement>();

/** Whether the evidence has changed since. Runs and dispositions must come in the same order as they came then. */
export function developmentAnalysisIsStale(
  question: Omit<AnalysisQuestion, 'stepId'> & { analysis: DevelopmentAnalysis },
): boolean {
  const { analysis, revision } = question;
  const selected = new Set(analysis.selectedRunIds);
  const runs = question.runs.filter(({ id }) => selected.has(id));
  const dispositions = (question.dispositions ?? []).filter(({ runId }) => selected.has(runId));
  const records = [revision, ...runs, ...dispositions];
  const known = judgements.get(analysis);
  if (known && preferStored(known.records, records) === known.records) return known.isStale;
  const isStale = known?.analysed
    ? !isSameContent(known.analysed, records)
    : inputFingerprintOf({ revision, stepId: analysis.stepId, runs, dispositions }) !==
      analysis.inputFingerprint;
  judgements.set(analysis, { records, isStale, analysed: isStale ? (known?.analysed ?? null) : records });
  return isStale;
}

/** The runs of the step that brought results after it was analysed: those wait to be counted. */
export const uncountedRuns = (
  analysis: DevelopmentAnalysis,
  runs: readonly DevelopmentRun[],
): DevelopmentRun[] =>
  runs.filter(
    (run) =>
      run.revisionId === analysis.revisionId &&
      run.stepId === analysis.stepId &&
      run.updatedAt > analysis.createdAt &&
      !analysis.selectedRunIds.includes(run.id) &&
      holdsResults(run),
  );

/** Null for evidence that can't be analysed any more. */
function inputFingerprintOf(question: AnalysisQuestion): string | null {
  try {
    return analysisInput(question).inputFingerprint;
  } catch {
    return null;
  }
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

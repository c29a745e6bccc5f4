import { analysisWithChosenPoint } from '../../model/analysis/chosen-point';
import {
  assertCurrentAnalysisForCandidateDecision,
  developmentAnalysisIsStale,
} from '../../model/analysis/currency';
import { createDevelopmentDecision, rejectedPoints } from '../../model/analysis/decisions';
import { runDevelopmentAnalysis } from '../../model/analysis/run-analysis';
import { roundCharges, roundName } from '../../model/plans/round-charge';
import type {
  DecisionChoice,
  DevelopmentAiAudit,
  DevelopmentAnalysis,
} from '../../model/records/outcome-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { newest, timeAfter } from '../../model/values/newest';
import { ruleByNow } from '../../workflow/counting-runs';
import { at, kept } from '../operation';
import { type BenchSnapshot, isAnalysisStale, runsOfRevision } from '../place';

const inStep = at('step');
const inPlan = at('plan');
const inAccount = at('account');

/** A decision that follows all others on its analysis: the latest one counts. */
export function decisionAfter(
  { decisions }: LoadDevelopmentSnapshot,
  choice: Parameters<typeof createDevelopmentDecision>[0],
) {
  const now = timeAfter(decisions.filter(({ analysisRunId }) => analysisRunId === choice.analysis.id));
  return createDevelopmentDecision({ ...choice, now });
}

/** The same evidence without what was rejected; null where a newer analysis says more already. */
function nextBest(snapshot: BenchSnapshot, analysis: DevelopmentAnalysis): DevelopmentAnalysis | null {
  const { revisionId, stepId, selectedRunIds } = analysis;
  const revision = snapshot.revisions.find(({ id }) => id === revisionId);
  const last = newest(
    snapshot.analyses.filter((each) => each.revisionId === revisionId && each.stepId === stepId),
  );
  if (!revision || last?.id !== analysis.id) return null;
  const runs = runsOfRevision(snapshot, revision);
  const judged = { ...snapshot, revision, rule: ruleByNow(revision, stepId, snapshot) };
  if (developmentAnalysisIsStale({ ...judged, analysis, runs })) return null;
  return runDevelopmentAnalysis({
    ...judged,
    stepId,
    runs: runs.filter(({ id }) => selectedRunIds.includes(id)),
    rejected: rejectedPoints(snapshot, analysis),
    createdAt: timeAfter([analysis]),
  });
}

export const ANALYSIS_OPERATIONS = {
  generateAnalysis: inStep(
    'Generate deterministic analysis',
    ({ revision, step, snapshot, analysis: last }, runIds: readonly string[]) => {
      const analysis = runDevelopmentAnalysis({
        ...snapshot,
        revision,
        stepId: step.id,
        runs: snapshot.runs.filter(
          (run) => run.revisionId === revision.id && run.stepId === step.id && runIds.includes(run.id),
        ),
        rule: ruleByNow(revision, step.id, snapshot),
        rejected: rejectedPoints(snapshot, { revisionId: revision.id, stepId: step.id }),
        createdAt: timeAfter(last ? [last] : []),
      });
      return { keep: kept('analyses', analysis) };
    },
  ),
  /** It is about what the owner was reading, also when there is a newer analysis by now. */
  recordDecision: inPlan(
    'Record candidate decision',
    (
      { snapshot },
      analysis: DevelopmentAnalysis,
      candidateId: string | null,
      decision: DecisionChoice,
      note: string,
    ) => {
      const decided = decisionAfter(snapshot, { analysis, candidateId, decision, note });
      const decisions = [...snapshot.decisions, decided];
      const next = decision === 'rejected' ? nextBest({ ...snapshot, decisions }, analysis) : null;
      return { keep: [...kept('decisions', decided), ...(next ? kept('analyses', next) : [])] };
    },
  ),
  /** Where the owner would rather load another point than the one that the rule has found. */
  choosePoint: inStep('Choose a tested point', (place, testPointId: string) => {
    const { analysis: last, snapshot, revision, step } = place;
    assertCurrentAnalysisForCandidateDecision(last, isAnalysisStale(place));
    const createdAt = timeAfter([last!]);
    const round = roundCharges(revision, step).find(({ point }) => point.id === testPointId);
    const chosen = { id: testPointId, name: round ? roundName(round) : '' };
    const { analysis, candidate } = analysisWithChosenPoint(last!, chosen, createdAt);
    const decision = 'selected_for_confirmation';
    const decided = decisionAfter(snapshot, { analysis, candidateId: candidate.id, decision });
    return { keep: [...kept('analyses', analysis), ...kept('decisions', decided)] };
  }),
  /** The owner may have gone elsewhere while the server was at it. */
  keepAiAudit: inAccount('Generate AI audit', (_, audit: DevelopmentAiAudit) => ({
    keep: kept('audits', audit),
  })),
};

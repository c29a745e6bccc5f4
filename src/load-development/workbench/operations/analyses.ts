import { createDevelopmentDecision } from '../../model/analysis/decisions';
import { runDevelopmentAnalysis } from '../../model/analysis/run-analysis';
import type {
  DecisionChoice,
  DevelopmentAiAudit,
  DevelopmentAnalysis,
} from '../../model/records/outcome-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { timeAfter } from '../../model/values/newest';
import { at, kept } from '../operation';

const inStep = at('step');
const inPlan = at('plan');
const inAccount = at('account');

/** A decision that follows all others on its analysis: the latest one counts. */
export function decided(
  { decisions }: LoadDevelopmentSnapshot,
  choice: Parameters<typeof createDevelopmentDecision>[0],
) {
  const now = timeAfter(decisions.filter(({ analysisRunId }) => analysisRunId === choice.analysis.id));
  return { keep: kept('decisions', createDevelopmentDecision({ ...choice, now })) };
}

export const ANALYSIS_OPERATIONS = {
  generateAnalysis: inStep(
    'Generate deterministic analysis',
    ({ revision, step, snapshot, analysis: last }, runIds: readonly string[]) => {
      const analysis = runDevelopmentAnalysis({
        revision,
        stepId: step.id,
        runs: snapshot.runs.filter(
          (run) => run.revisionId === revision.id && run.stepId === step.id && runIds.includes(run.id),
        ),
        dispositions: snapshot.dispositions,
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
    ) => decided(snapshot, { analysis, candidateId, decision, note }),
  ),
  /** The owner may have gone elsewhere while the server was at it. */
  keepAiAudit: inAccount('Generate AI audit', (_, audit: DevelopmentAiAudit) => ({
    keep: kept('audits', audit),
  })),
};

import { createDevelopmentDecision } from '../../model/analysis/decisions';
import { runDevelopmentAnalysis } from '../../model/analysis/run-analysis';
import type {
  DecisionChoice,
  DevelopmentAiAudit,
  DevelopmentAnalysis,
} from '../../model/records/outcome-types';
import { at, kept } from '../operation';

const inStep = at('step');
const inPlan = at('plan');
const inAccount = at('account');

export const ANALYSIS_OPERATIONS = {
  generateAnalysis: inStep(
    'Generate deterministic analysis',
    ({ revision, step, snapshot }, runIds: readonly string[]) => {
      const analysis = runDevelopmentAnalysis({
        revision,
        stepId: step.id,
        runs: snapshot.runs.filter(
          (run) => run.revisionId === revision.id && run.stepId === step.id && runIds.includes(run.id),
        ),
        dispositions: snapshot.dispositions,
      });
      return { keep: kept('analyses', analysis) };
    },
  ),
  /** It is about what the owner was reading, also when there is a newer analysis by now. */
  recordDecision: inPlan(
    'Record candidate decision',
    (
      _,
      analysis: DevelopmentAnalysis,
      candidateId: string | null,
      decision: DecisionChoice,
      note: string,
    ) => ({
      keep: kept('decisions', createDevelopmentDecision({ analysis, candidateId, decision, note })),
    }),
  ),
  /** The owner may have gone elsewhere while the server was at it. */
  keepAiAudit: inAccount('Generate AI audit', (_, audit: DevelopmentAiAudit) => ({
    keep: kept('audits', audit),
  })),
};

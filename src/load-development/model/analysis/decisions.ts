import type { DecisionChoice, DevelopmentAnalysis, DevelopmentDecision } from '../records/outcome-types';
import { type CreationOptions, isoTime } from '../values/creation';
import { optionalText } from '../values/field-rules';
import { createDevelopmentId } from '../values/ids';

/** What the owner made of an analysis. Another mind is another decision. */
export function createDevelopmentDecision(
  choice: {
    analysis: DevelopmentAnalysis;
    candidateId?: string | null;
    decision: DecisionChoice;
    note?: string;
  } & CreationOptions,
): DevelopmentDecision {
  const { analysis, decision } = choice;
  const candidateId = choice.candidateId || null;
  if (candidateId && !analysis.candidates.some(({ id }) => id === candidateId)) {
    throw new Error('A development decision cannot reference a candidate outside its frozen analysis.');
  }
  if (decision === 'no_candidate_selected') {
    if (candidateId) throw new Error('A no-candidate decision cannot reference a candidate.');
  } else if (!candidateId) {
    throw new Error('This development decision requires a candidate.');
  }
  return {
    schemaVersion: 1,
    id: createDevelopmentId('decision', choice.randomSource),
    accountId: analysis.accountId,
    rifleProjectileProfileId: analysis.rifleProjectileProfileId,
    planId: analysis.planId,
    revisionId: analysis.revisionId,
    analysisRunId: analysis.id,
    candidateId,
    decision,
    note: optionalText(choice.note),
    createdAt: isoTime(choice.now),
  };
}

/*
 * Tells what the owner decided about an analysis, and on replay adds it to the cabinet's
 * decisions. The analysis travels along because the decision names a candidate, while the tested
 * point has to be read from that candidate.
 */
import type {
  DecisionChoice,
  DevelopmentAnalysis,
  DevelopmentDecision,
} from '../../model/records/outcome-types';
import { findPlan } from '../replayed-cabinet';
import type { ServerCommand } from '../server-command';
import { firstTime } from '../times';

/**
 * Neither word is enough alone: 'confirmed' stands for two choices, and so does 'none'.
 */
const CHOICES: Record<DecisionChoice, { status: string; decision: string }> = {
  selected_for_confirmation: { status: 'confirmed', decision: 'select' },
  deferred: { status: 'provisional', decision: 'none' },
  rejected: { status: 'rejected', decision: 'stop' },
  no_candidate_selected: { status: 'confirmed', decision: 'none' },
};

export interface GroundedDecision {
  decision: DevelopmentDecision;
  analysis: DevelopmentAnalysis;
}

export const recordDecision: ServerCommand<GroundedDecision> = {
  type: 'record_decision',
  key: ({ decision }) => decision.id,
  occurredAt: ({ decision }) => decision.createdAt,
  payload({ decision, analysis }, { identities }) {
    const { candidateId } = decision;
    // Without a candidate nothing is found, and testedPointId goes as null.
    const point = analysis.candidates.find(({ id }) => id === candidateId)?.centreTestPointId;
    return {
      id: decision.id,
      planId: decision.planId,
      analysisRunId: decision.analysisRunId,
      candidateWindowId: candidateId,
      testedPointId: point ? identities.resolve('point', analysis.revisionId, point) : null,
      ...CHOICES[decision.decision],
      rationale: decision.note,
      createdAt: firstTime(decision.createdAt),
      supersedesId: null,
    };
  },
  mayDiffer: [],
  replay(payload, cabinet) {
    // The result isn't used, but the look-up comes first: should it throw, no decision is added.
    findPlan(cabinet, payload.planId);
    cabinet.server.decisions.push(payload);
  },
};

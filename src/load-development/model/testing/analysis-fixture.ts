/*
 * Builds a finished analysis record for tests without analysing anything: the account, profile,
 * plan, revision and step come from the given revision, everything else is fixed. Every call
 * therefore gives the same analysis id.
 */
import type { DevelopmentAnalysis, DevelopmentCandidate } from '../records/outcome-types';
import type { DevelopmentRevision } from '../records/plan-types';

/** An analysis of the revision's first step with one candidate, at the given test point. */
export function analysisWithCandidate(
  revision: DevelopmentRevision,
  centreTestPointId: string,
  members: Partial<DevelopmentCandidate> = {},
): DevelopmentAnalysis {
  // The members come last and win over the defaults. Whoever replaces centreTestPointId there must
  // replace testPointIds too, as that still holds the point from the argument.
  const candidate: DevelopmentCandidate = {
    id: 'candidate-1',
    kind: 'group_precision',
    testPointIds: [centreTestPointId],
    centreTestPointId,
    title: 'Smallest group',
    finding: 'Met the limit in both runs.',
    evidenceLevel: 'repeated_pattern',
    exclusionSensitive: false,
    score: 12.5,
    requiresConfirmation: true,
    ...members,
  };
  // The revision needs at least one step, or reading its first id throws.
  return {
    schemaVersion: 1,
    id: 'analysis-1',
    accountId: revision.accountId,
    rifleProjectileProfileId: revision.rifleProjectileProfileId,
    planId: revision.planId,
    revisionId: revision.id,
    stepId: revision.steps[0]!.id,
    selectedRunIds: [],
    dispositionIds: [],
    status: 'candidate_found',
    pointAnalyses: [],
    candidates: [candidate],
    warnings: [],
    createdAt: '2026-08-20T12:00:00.000Z',
    inputFingerprint: 'input',
    analysisFingerprint: 'analysis',
  };
}

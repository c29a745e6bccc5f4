/*
 * Checks when proposedInstead names another candidate for a load whose step was analysed again.
 * Each row accepts a load from a first analysis at point-1, adds a second analysis of the same
 * revision, and expects either the new winner's centre point or nothing.
 */
import { expect, test } from 'vitest';
import { createDevelopmentDecision } from '../analysis/decisions';
import { analysisWithCandidate } from '../testing/analysis-fixture';
import { createReadyPlan, ladder } from '../testing/plan-fixture';
import { resolveAcceptedLoad } from './accepted-load';
import { proposedInstead } from './proposed-instead';

test.each([
  ['another charge wins', 'group_precision', 'point-2', false, 'point-2'],
  ['the same one does', 'group_precision', 'point-1', false, undefined],
  ['its owner has decided since', 'group_precision', 'point-2', true, undefined],
  ['it never was the winner', 'manual_review', 'point-2', false, undefined],
] as const)(
  'a load that came of results which were corrected since: %s',
  (_, kind, winner, isDecided, told) => {
    const { profile, revision } = createReadyPlan([ladder(['41', '41.5'])]);
    const decided = (analysis: ReturnType<typeof analysisWithCandidate>) =>
      createDevelopmentDecision({
        analysis,
        candidateId: 'candidate-1',
        decision: 'selected_for_confirmation',
      });
    const before = analysisWithCandidate(revision, 'point-1', { kind });
    const decision = decided(before);
    const load = resolveAcceptedLoad({ profile, revision, analysis: before, decision, name: 'Summer' });
    // Has an id of its own, so that the decision on the first analysis doesn't count as one on
    // this.
    const since = {
      ...analysisWithCandidate(revision, winner),
      id: 'analysis-2',
      createdAt: '2026-08-21T12:00:00Z',
    };
    // The first decision is there in every row, yet the first row still expects point-2: only a
    // decision on the newest analysis silences the proposal.
    const decisions = [decision, ...(isDecided ? [decided(since)] : [])];
    const instead = proposedInstead(load, { analyses: [before, since], decisions });
    expect(instead?.centreTestPointId).toBe(told);
  },
);

/*
 * Checks decisions from both ends: which ones may be made of an analysis at all, and what a series
 * of them leaves standing. All cases share one fixture analysis, whose candidate stands for
 * point-2. As it carries its revision and step, it also serves as the step that rejections are
 * asked for.
 */
import { expect, test } from 'vitest';
import type { DecisionChoice } from '../records/outcome-types';
import { analysisWithCandidate } from '../testing/analysis-fixture';
import { createReadyPlan } from '../testing/plan-fixture';
import { createDevelopmentDecision, rejectedPoints, standingSelection } from './decisions';

const analysis = analysisWithCandidate(createReadyPlan().revision, 'point-2');

// The third column is the expected error, null where the decision goes through. An empty candidate
// id counts as none, and a blank note is stored empty.
test.each<[DecisionChoice, string | null, string | null]>([
  ['selected_for_confirmation', 'candidate-1', null],
  ['no_candidate_selected', '', null],
  ['no_candidate_selected', 'candidate-1', 'A no-candidate decision cannot reference a candidate.'],
  ['rejected', null, 'This development decision requires a candidate.'],
  [
    'deferred',
    'candidate-2',
    'A development decision cannot reference a candidate outside its frozen analysis.',
  ],
])('decides %s on %j', (decision, candidateId, refusal) => {
  const decide = () => createDevelopmentDecision({ analysis, candidateId, decision, note: ' ' });
  if (refusal) expect(decide).toThrow(refusal);
  else
    expect(decide()).toMatchObject({
      candidateId: candidateId || null,
      analysisRunId: 'analysis-1',
      note: '',
    });
});

// The columns after the choices tell whether a selection stands and whether point-2 is rejected.
// Deferring ends a selection without rejecting anything, so both are false there.
test.each<[DecisionChoice[], boolean, boolean]>([
  [['selected_for_confirmation'], true, false],
  [['selected_for_confirmation', 'rejected'], false, true],
  [['selected_for_confirmation', 'deferred'], false, false],
  [['selected_for_confirmation', 'no_candidate_selected'], false, false],
  [['rejected', 'selected_for_confirmation'], true, false],
])('after %j a load can be made of the candidate: %j', (choices, isSelected, isRejected) => {
  // The index becomes the day, 20 for the first and 21 for the second, so the list is in order of
  // time.
  const decisions = choices.map((decision, i) =>
    createDevelopmentDecision({
      analysis,
      candidateId: decision === 'no_candidate_selected' ? null : 'candidate-1',
      decision,
      now: `2026-08-2${i}T10:00:00Z`,
    }),
  );
  // Reversed, the outcome must be the same: the time of a decision counts, not its place in the
  // array.
  for (const each of [decisions, [...decisions].reverse()]) {
    expect(standingSelection(analysis, each) !== null).toBe(isSelected);
    expect([...rejectedPoints({ analyses: [analysis], decisions: each }, analysis)]).toEqual(
      isRejected ? ['point-2'] : [],
    );
  }
});

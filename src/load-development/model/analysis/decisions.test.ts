import { expect, test } from 'vitest';
import type { DecisionChoice } from '../records/outcome-types';
import { analysisWithCandidate } from '../testing/analysis-fixture';
import { createReadyPlan } from '../testing/plan-fixture';
import { createDevelopmentDecision } from './decisions';

const analysis = analysisWithCandidate(createReadyPlan().revision, 'point-2');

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

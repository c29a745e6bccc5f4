/*
 * Makes a decision record from the server's payload, after checking that its plan, analysis and
 * candidate belong together. The analysis must be in the cabinet already, which is why
 * `deriveRecords` restores analyses before decisions.
 */
import { type Stored, textOf } from '../../../shared/stored-values';
import { optionalText, uuid, uuidOrNull } from '../../commands/field-checks';
import { findPlan, placeOf, type ReplayedCabinet } from '../../commands/replayed-cabinet';
import { firstTime } from '../../commands/times';
import type { DecisionChoice } from '../../model/records/outcome-types';
import { TEXT_LENGTH } from '../../model/values/field-rules';

/**
 * The order matters: without a candidate the answer is `no_candidate_selected`, even if the status
 * is `rejected`. With one, a rejection outweighs `select`, and anything else is `deferred`.
 */
function choiceOf({ status, decision }: Stored, candidateId: string | null): DecisionChoice {
  if (!candidateId) return 'no_candidate_selected';
  if (status === 'rejected') return 'rejected';
  return decision === 'select' ? 'selected_for_confirmation' : 'deferred';
}

export function restoreDecision(payload: Stored, cabinet: ReplayedCabinet): void {
  const plan = findPlan(cabinet, payload.planId);
  const analysis = cabinet.analyses.get(uuid(payload.analysisRunId, 'Canonical decision analysis ID'));
  // A missing analysis gives undefined here and is refused together with one of another plan.
  if (analysis?.planId !== plan.id) {
    throw new Error('Canonical decision referenced an unknown or crossed-scope analysis.');
  }
  const candidateId = uuidOrNull(payload.candidateWindowId, 'Canonical decision candidate ID');
  // No candidate is a valid decision; a named one must be among those of this very analysis.
  if (candidateId && !analysis.candidates.some((candidate) => candidate.id === candidateId)) {
    throw new Error('Canonical decision referenced a candidate outside its analysis.');
  }
  const id = uuid(payload.id, 'Canonical decision ID');
  cabinet.decisions.set(id, {
    ...placeOf(cabinet),
    id,
    planId: plan.id,
    revisionId: analysis.revisionId,
    analysisRunId: analysis.id,
    candidateId,
    decision: choiceOf(payload, candidateId),
    note: optionalText(payload.rationale, 'Canonical decision rationale', TEXT_LENGTH),
    createdAt: firstTime(textOf(payload.createdAt)),
  });
}

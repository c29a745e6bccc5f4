import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { makeId } from '../../shared/ids';
import { isSameContent } from '../../shared/same-content';
import { nowAfter } from '../../shared/times';
import { findRangeDay } from '../ledger/ledger-lookup';
import type { CalibrationLedger, CalibrationProposal } from '../ledger/ledger-types';
import type { Actor } from '../ledger/step';
import { baselineCalibrationProfileVersion } from '../profiles/baseline-profile';
import { selectBlindHoldoutEvidence } from '../range-day/results';
import { effectiveHoldoutEvaluation } from './blind-evaluation';
import { applyCalibration, beginCalibrationReview, rejectCalibration } from './decisions';
import { requirePassedHoldout } from './holdout-audit';
import { overruledDecision } from './overruled-decisions';
import { proposeCalibration } from './propose';
import { calibrationProposalStatus, fitDayIdOf } from './workflow';

interface Again extends Actor {
  rifle: RifleProfile;
  load: LoadProfile;
  reason: string;
}

/**
 * Puts a calibration that has ended in force again. A decision is final, so its candidate is proposed anew, with the proof that it has
 * passed, on what the records say by now.
 */
export function applyAgain(
  ledger: CalibrationLedger,
  ended: CalibrationProposal,
  { rifle, load, reason, at, actorId }: Again,
): CalibrationLedger {
  requirePassedHoldout(ledger, ended);
  const { schemaVersion, reviewFingerprint, ...content } = ended;
  const baseProfile = baselineCalibrationProfileVersion(ledger, rifle, load, at);
  const { bcG7: before } = baseProfile.values;
  if (before === ended.candidateValues.bcG7) throw new Error('Solutions use this G7 already.');
  const id = makeId('calibration-proposal');
  const proposed = proposeCalibration(ledger, {
    ...content,
    ...provenBy(ledger, ended),
    id,
    createdAt: at,
    createdBy: actorId,
    baseProfile,
    changes: ended.changes.map((change) => ({ ...change, before })),
  });
  const reviewAt = nowAfter(at, at);
  const reviewed = beginCalibrationReview(withoutReview(proposed, ended, { at, actorId }), id, {
    at: reviewAt,
    actorId,
  });
  return applyCalibration(reviewed, id, {
    at: nowAfter(reviewAt, reviewAt),
    actorId,
    reason,
    profileVersionId: makeId('profile-version'),
    reviewFingerprint: proposed.calibrationProposals.at(-1)!.reviewFingerprint,
  });
}

/** Another phone's decision may have left it without one of its own: nobody is to decide on it once more. */
function withoutReview(
  ledger: CalibrationLedger,
  ended: CalibrationProposal,
  actor: Actor,
): CalibrationLedger {
  const { id, reviewFingerprint } = ended;
  if (calibrationProposalStatus(id, ledger.calibrationWorkflowEvents) !== 'under_review') return ledger;
  return rejectCalibration(ledger, id, { ...actor, reviewFingerprint, reason: 'Applied as a new proposal.' });
}

/** The blind results that have confirmed it, as part of the proposal itself. */
function provenBy(
  ledger: CalibrationLedger,
  { id, evidence, holdoutReport }: CalibrationProposal,
): Pick<CalibrationProposal, 'evidence' | 'holdoutReport'> {
  const evaluation = effectiveHoldoutEvaluation(ledger, id);
  const day = findRangeDay(ledger, fitDayIdOf({ evidence }) ?? '');
  if (!evaluation || !day) return { evidence, holdoutReport };
  const { observationIds, errorBeforeRmsMoa, errorAfterRmsMoa } = evaluation;
  return {
    evidence: [...evidence, ...selectBlindHoldoutEvidence(day, ledger)],
    holdoutReport: {
      ...holdoutReport,
      status: 'passed',
      observationIds,
      errorBeforeMoa: errorBeforeRmsMoa,
      errorAfterMoa: errorAfterRmsMoa,
    },
  };
}

/**
 * Once it was reverted, or another phone's decision has undone it. Of the proposals with the same candidate, only the last: the others
 * have been applied again.
 */
export function canApplyAgain(ledger: CalibrationLedger, proposal: CalibrationProposal): boolean {
  const { calibrationProposals, calibrationWorkflowEvents } = ledger;
  const isUndone =
    calibrationProposalStatus(proposal.id, calibrationWorkflowEvents) === 'reverted' ||
    overruledDecision(ledger, proposal)?.type === 'applied';
  const isSame = ({ candidateValues }: CalibrationProposal) =>
    isSameContent(candidateValues, proposal.candidateValues);
  return isUndone && calibrationProposals.findLast(isSame)?.id === proposal.id;
}

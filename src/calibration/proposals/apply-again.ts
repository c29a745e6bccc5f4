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
import { applyCalibration, beginCalibrationReview } from './decisions';
import { requirePassedHoldout } from './holdout-audit';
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
  const reviewed = beginCalibrationReview(proposed, id, { at: reviewAt, actorId });
  return applyCalibration(reviewed, id, {
    at: nowAfter(reviewAt, reviewAt),
    actorId,
    reason,
    profileVersionId: makeId('profile-version'),
    reviewFingerprint: proposed.calibrationProposals.at(-1)!.reviewFingerprint,
  });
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

/** Of the proposals with the same candidate, only the last: the others have been applied again. */
export function canApplyAgain(
  { calibrationProposals, calibrationWorkflowEvents }: CalibrationLedger,
  { id, candidateValues }: CalibrationProposal,
): boolean {
  if (calibrationProposalStatus(id, calibrationWorkflowEvents) !== 'reverted') return false;
  const isSame = (other: CalibrationProposal) => isSameContent(other.candidateValues, candidateValues);
  return calibrationProposals.findLast(isSame)?.id === id;
}

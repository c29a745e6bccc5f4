/*
 * Carries a calibration proposal through its workflow: a proposed one enters review, a reviewed
 * one is applied or rejected, and an applied one can be reverted. Each of these steps first checks
 * the status that the ledger's events give the proposal, then its own conditions, and hands back a
 * ledger with one more workflow event. Applying and reverting also add a profile version, which
 * their event carries. Nothing is stored here between steps, so the caller has to pass the
 * returned ledger on to the next one.
 */
import {
  createCalibrationId,
  immutableSnapshot,
  requireIso,
  requireText,
} from '../../shared/record-integrity';
import { requireProposal } from '../ledger/ledger-lookup';
import type {
  CalibrationLedger,
  CalibrationProfileVersion,
  CalibrationProposal,
  CalibrationWorkflowEvent,
} from '../ledger/ledger-types';
import {
  continuesHead,
  createCalibrationProfileVersion,
  currentCalibrationProfileHead,
  isSameProfileVersion,
  type ProfileVersionInput,
} from '../ledger/profile-versions';
import type { StepInput } from '../range-day/lifecycle';
import { effectiveHoldoutEvaluation } from './blind-evaluation';
import { requirePassedHoldout } from './holdout-audit';
import {
  appendWorkflowEvent,
  calibrationProposalStatus,
  isAwaitingHoldout,
  type ProposalStatus,
} from './workflow';

export interface ReviewInput extends StepInput {
  notes?: string;
}

export interface RejectInput extends StepInput {
  reason: string;
  /** Acknowledges the exact proposal that was read. */
  reviewFingerprint: string;
}

export interface RevertInput extends StepInput {
  reason: string;
  /**
   * The ID that the new version will get, not that of the version being undone. It must not be in
   * the ledger yet.
   */
  profileVersionId: string;
}

/**
 * Applying needs the fingerprint that a rejection needs, as well as the version ID that a revert
 * needs, because it both settles a review and creates a version.
 */
export type ApplyInput = RejectInput & RevertInput;

export function beginCalibrationReview(
  ledger: CalibrationLedger,
  proposalId: string,
  input: ReviewInput,
): CalibrationLedger {
  const proposal = requireProposalIn(
    ledger,
    proposalId,
    'proposed',
    'Only a newly proposed calibration can enter review.',
  );
  // A proposal that still waits for its blind hold-out can't enter review until the ledger has an
  // effective evaluation for it. Other proposals skip this condition.
  if (isAwaitingHoldout(proposal) && !effectiveHoldoutEvaluation(ledger, proposalId)) {
    throw new Error('Evaluate the post-freeze blind hold-out before REVIEW.');
  }
  // The event records the fingerprint of the proposal as it is now. Applying and rejecting later
  // compare against this copy, so without it neither could go ahead.
  return appendWorkflowEvent(ledger, {
    id: eventId(input),
    proposalId,
    type: 'review_started',
    at: requireIso(input.at, 'Review start time'),
    actorId: requireText(input.actorId, 'Reviewer ID'),
    reviewFingerprint: proposal.reviewFingerprint,
    notes: input.notes?.trim() ?? '',
  });
}

/** Puts the candidate in force: from now on the calculator uses it for this rifle and load. */
export function applyCalibration(
  ledger: CalibrationLedger,
  proposalId: string,
  input: ApplyInput,
): CalibrationLedger {
  const proposal = requireProposalIn(
    ledger,
    proposalId,
    'under_review',
    'Calibration must pass PROPOSE → REVIEW before APPLY.',
  );
  requireAcknowledged(ledger, proposal, input.reviewFingerprint);
  const { baseProfile, candidateValues, reviewFingerprint } = proposal;
  const head = currentCalibrationProfileHead(ledger, baseProfile.rifleId, baseProfile.loadId);
  // With no head yet for this rifle and load, there is nothing to conflict with. Otherwise the
  // proposal's base must continue the head, or applying would override a profile that the fit
  // never took into account.
  if (head && !continuesHead(baseProfile, head)) {
    throw new Error(
      'Calibration APPLY is blocked because this proposal is not based on the current profile head.',
    );
  }
  requirePassedHoldout(ledger, proposal);
  const reason = requireText(input.reason, 'Calibration apply reason');
  const profileVersion = nextVersion(proposal, input, baseProfile, candidateValues);
  const at = requireIso(input.at, 'Calibration apply time');
  // The event is appended to the ledger that already holds the new version, so the result contains
  // both. Passing the original ledger here would leave the event pointing to a version missing
  // from the list.
  return appendWorkflowEvent(withVersion(ledger, profileVersion), {
    id: eventId(input),
    proposalId,
    type: 'applied',
    at,
    actorId: requireText(input.actorId, 'Calibration apply actor ID'),
    reviewFingerprint,
    profileVersion,
    reason,
  });
}

export function rejectCalibration(
  ledger: CalibrationLedger,
  proposalId: string,
  input: RejectInput,
): CalibrationLedger {
  const proposal = requireProposalIn(
    ledger,
    proposalId,
    'under_review',
    'Calibration must pass PROPOSE → REVIEW before REJECT.',
  );
  requireAcknowledged(ledger, proposal, input.reviewFingerprint);
  return appendWorkflowEvent(ledger, {
    id: eventId(input),
    proposalId,
    type: 'rejected',
    at: requireIso(input.at, 'Calibration rejection time'),
    actorId: requireText(input.actorId, 'Calibration rejection actor ID'),
    reviewFingerprint: proposal.reviewFingerprint,
    reason: requireText(input.reason, 'Calibration rejection reason'),
  });
}

/** Goes back to the values before the proposal, as a new version: the history keeps both. */
export function revertAppliedCalibration(
  ledger: CalibrationLedger,
  proposalId: string,
  input: RevertInput,
): CalibrationLedger {
  // A reverted proposal no longer has the status "applied", so a second revert stops here.
  const proposal = requireProposalIn(
    ledger,
    proposalId,
    'applied',
    'Only an applied, non-reverted calibration can be reverted.',
  );
  const applied = stepOf(ledger, proposalId, 'applied')?.profileVersion;
  if (!applied) throw new Error('Applied profile version audit event is missing.');
  const { baseProfile } = proposal;
  const head = currentCalibrationProfileHead(ledger, baseProfile.rifleId, baseProfile.loadId);
  // Only the version that this proposal put in force may be undone, and only while it is still the
  // head. Otherwise the revert would also wipe out whatever came after it.
  if (!head || !isSameProfileVersion(head, applied)) {
    throw new Error('Calibration REVERT is blocked because a newer profile head exists.');
  }
  const reason = requireText(input.reason, 'Calibration revert reason');
  // The parent is the applied version, but the values are those of the base. If the base had a G7
  // of 0.30 and the applied version 0.27, the new version follows the applied one and has 0.30
  // again.
  const profileVersion = nextVersion(proposal, input, applied, baseProfile.values);
  const at = requireIso(input.at, 'Calibration revert time');
  return appendWorkflowEvent(withVersion(ledger, profileVersion), {
    id: eventId(input),
    proposalId,
    type: 'reverted',
    at,
    actorId: requireText(input.actorId, 'Calibration revert actor ID'),
    fromProfileVersionId: applied.id,
    profileVersion,
    reason,
  });
}

function requireProposalIn(
  ledger: CalibrationLedger,
  proposalId: string,
  status: ProposalStatus,
  refusal: string,
): CalibrationProposal {
  const proposal = requireProposal(ledger, proposalId);
  // The status is worked out from the event list rather than read from the proposal, so appending
  // an event is what moves a proposal on.
  if (calibrationProposalStatus(proposalId, ledger.calibrationWorkflowEvents) === status) return proposal;
  throw new Error(refusal);
}

/**
 * The type parameter ties the result to the requested event type, so callers can read fields such
 * as profileVersion without a cast. It finds the first match in list order, or undefined.
 */
function stepOf<Type extends CalibrationWorkflowEvent['type']>(
  { calibrationWorkflowEvents }: CalibrationLedger,
  proposalId: string,
  type: Type,
): Extract<CalibrationWorkflowEvent, { type: Type }> | undefined {
  const isStep = (
    event: CalibrationWorkflowEvent,
  ): event is Extract<CalibrationWorkflowEvent, { type: Type }> =>
    event.proposalId === proposalId && event.type === type;
  return calibrationWorkflowEvents.find(isStep);
}

function requireAcknowledged(
  ledger: CalibrationLedger,
  { id, reviewFingerprint }: CalibrationProposal,
  acknowledged: string,
): void {
  if (acknowledged !== reviewFingerprint) {
    throw new Error('The exact reviewed proposal fingerprint must be acknowledged.');
  }
  // The caller's fingerprint matching isn't enough: the one recorded when the review began must
  // match, too. A missing review event gives undefined here and is refused as well.
  if (stepOf(ledger, id, 'review_started')?.reviewFingerprint !== reviewFingerprint) {
    throw new Error('Proposal has not been reviewed in its exact current form.');
  }
}

/**
 * Rifle and load come from the proposal's base, while the parent only supplies its ID. That lets
 * applying and reverting share this: they differ just in the parent and values they pass.
 */
function nextVersion(
  { id, baseProfile }: CalibrationProposal,
  { profileVersionId, at, reason }: RevertInput,
  parent: CalibrationProfileVersion,
  values: ProfileVersionInput['values'],
): CalibrationProfileVersion {
  return createCalibrationProfileVersion({
    id: profileVersionId,
    parentVersionId: parent.id,
    rifleId: baseProfile.rifleId,
    loadId: baseProfile.loadId,
    createdAt: at,
    reason,
    sourceProposalId: id,
    values,
  });
}

/** A version of a decision is new by definition, unlike a baseline that two phones may both have made. */
function withVersion(ledger: CalibrationLedger, version: CalibrationProfileVersion): CalibrationLedger {
  if (ledger.profileVersions.some(({ id }) => id === version.id)) {
    throw new Error(`Profile version ${version.id} already exists.`);
  }
  return immutableSnapshot(
    { ...ledger, profileVersions: [...ledger.profileVersions, version] },
    'Calibration ledger',
  );
}

function eventId({ id }: StepInput): string {
  return id ?? createCalibrationId('cal-event');
}

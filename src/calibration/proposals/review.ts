/*
 * Carries out what a user decides about a proposal, from the blind evaluation to applying,
 * rejecting or reverting it. `PROPOSAL_ACTIONS` holds the wording and the handler of each action,
 * and `decideProposal` runs the handler only after comparing the action with the status that the
 * ledger's events give now. Handlers answer with a new ledger, and the evaluation adds a notice.
 * Stored reasons and `noteOf` share `WITHOUT_NOTE`, so a filled-in sentence isn't shown as
 * somebody's own words.
 */
import type { Notice } from '../../core/asking';
import type { Attempt } from '../../core/steps';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { makeId } from '../../shared/ids';
import type {
  CalibrationLedger,
  CalibrationProposal,
  CalibrationWorkflowEvent,
} from '../ledger/ledger-types';
import { type Actor, attempt, type LedgerStep } from '../ledger/step';
import { applyAgain } from './apply-again';
import { appendBlindHoldoutEvaluation, effectiveHoldoutEvaluation } from './blind-evaluation';
import {
  applyCalibration,
  beginCalibrationReview,
  rejectCalibration,
  revertAppliedCalibration,
} from './decisions';
import { calibrationProposalStatus, fitDayIdOf, type ProposalStatus } from './workflow';

export type ProposalAction = 'evaluate' | 'review' | 'apply' | 'reject' | 'revert' | 'apply_again';

/**
 * `at` and `actorId` come from `Actor`. `proposal` is the one the user has read, which may be
 * behind the ledger.
 */
interface Decision extends Actor {
  proposal: CalibrationProposal;
  /** As the records stand now: what was dialled counts by the click of the rifle. */
  rifle?: RifleProfile;
  load?: LoadProfile;
  /** The decision / audit note, as typed. */
  note: string;
}

/** What the history says of a decision for which nobody gave a reason. */
const WITHOUT_NOTE = {
  applied: 'User explicitly applied the reviewed calibration proposal.',
  rejected: 'User explicitly rejected the reviewed calibration proposal.',
  reverted: 'User explicitly reverted to the previous immutable profile values.',
} as const;

/** What somebody wrote of a decision; empty where nobody did. */
export function noteOf(event: CalibrationWorkflowEvent): string {
  if (event.type === 'review_started') return event.notes;
  if (!('reason' in event)) return '';
  // An “applied” event that was stored with the sentence for “applied” gives an empty text; any
  // other reason comes back unchanged. Rewording a sentence in `WITHOUT_NOTE` would make older
  // events show the former one as a note.
  return event.reason === WITHOUT_NOTE[event.type] ? '' : event.reason;
}

/**
 * `failure` titles the refusal when `take` throws, and is handed to `attempt` together with it.
 */
interface ActionRule {
  label: string;
  look: 'primary' | 'secondary' | 'danger';
  failure: Notice;
  take(ledger: CalibrationLedger, decision: Decision): LedgerStep;
}

/** What can be decided about a proposal: how its button reads, and what it does. */
export const PROPOSAL_ACTIONS: Readonly<Record<ProposalAction, ActionRule>> = {
  evaluate: {
    label: 'EVALUATE RECORDED BLIND RESULT',
    look: 'secondary',
    failure: { title: 'Cannot evaluate blind result', message: 'Record the intact blind row first.' },
    take: evaluateBlindHoldout,
  },
  review: {
    label: 'REVIEW EVIDENCE + CHANGES',
    look: 'primary',
    failure: { title: 'Cannot start review', message: 'Try again.' },
    take: (ledger, { proposal, note, ...actor }) => ({
      ledger: beginCalibrationReview(ledger, proposal.id, { ...newEvent(), ...actor, notes: note }),
    }),
  },
  apply: {
    label: 'APPLY',
    look: 'primary',
    failure: { title: 'Cannot apply proposal', message: 'Try again.' },
    // A note of blanks only trims to nothing and gets the standard sentence. The fingerprint is
    // taken from the proposal that was read, which ties the decision to that content.
    take: (ledger, { proposal, note, ...actor }) => ({
      ledger: applyCalibration(ledger, proposal.id, {
        ...newEvent(),
        ...actor,
        profileVersionId: makeId('profile-version'),
        reason: note.trim() || WITHOUT_NOTE.applied,
        reviewFingerprint: proposal.reviewFingerprint,
      }),
    }),
  },
  reject: {
    label: 'REJECT',
    look: 'danger',
    failure: { title: 'Cannot reject proposal', message: 'Try again.' },
    take: (ledger, { proposal, note, ...actor }) => ({
      ledger: rejectCalibration(ledger, proposal.id, {
        ...newEvent(),
        ...actor,
        reason: note.trim() || WITHOUT_NOTE.rejected,
        reviewFingerprint: proposal.reviewFingerprint,
      }),
    }),
  },
  revert: {
    label: 'REVERT TO PREVIOUS PROFILE',
    look: 'secondary',
    failure: { title: 'Cannot revert calibration', message: 'Try again.' },
    // Unlike applying and rejecting, this passes no review fingerprint. Like applying, it brings
    // an id for a new profile version, because going back adds a version rather than removing one.
    take: (ledger, { proposal, note, ...actor }) => ({
      ledger: revertAppliedCalibration(ledger, proposal.id, {
        ...newEvent(),
        ...actor,
        profileVersionId: makeId('profile-version'),
        reason: note.trim() || WITHOUT_NOTE.reverted,
      }),
    }),
  },
  apply_again: {
    label: 'APPLY AGAIN',
    look: 'secondary',
    failure: { title: 'Cannot apply it again', message: 'Try again.' },
    take(ledger, { proposal, rifle, load, note, ...actor }) {
      // Both are optional in a decision and may have been deleted since; only this action insists
      // on having them.
      if (!rifle || !load) throw new Error('Its rifle or load is no longer there.');
      const reason = note.trim() || WITHOUT_NOTE.applied;
      return { ledger: applyAgain(ledger, proposal, { rifle, load, reason, ...actor }) };
    },
  },
};

/** How a proposal has ended while somebody still read of it, and what can follow. */
const DECIDED: Partial<Record<ProposalStatus, readonly [next: ProposalAction, sentence: string]>> = {
  applied: [
    'revert',
    'This calibration was applied meanwhile, and solutions use it. To end it, press REVERT TO PREVIOUS PROFILE.',
  ],
  rejected: [
    'apply_again',
    'This candidate was rejected meanwhile, and solutions don’t use it. For another one, shoot a new Range Day.',
  ],
  reverted: [
    'apply_again',
    'This calibration was reverted meanwhile, and solutions don’t use it. To use it again, press APPLY AGAIN.',
  ],
};

/** Takes the next step with the proposal that the user has read. Another phone may have decided on it since. */
export function decideProposal(
  ledger: CalibrationLedger,
  action: ProposalAction,
  decision: Decision,
): Attempt<LedgerStep> {
  const { failure, take } = PROPOSAL_ACTIONS[action];
  return attempt(failure, () => {
    // Read from the events of the current ledger, not from the proposal as it was on screen.
    const status = calibrationProposalStatus(decision.proposal.id, ledger.calibrationWorkflowEvents);
    // A status that isn't in `DECIDED` falls back to the action itself, so the comparison passes.
    // With “apply” on a proposal rejected meanwhile, `next` is “apply_again” and the sentence is
    // thrown; “revert” on an applied one goes through.
    const [next, sentence] = DECIDED[status] ?? [action];
    if (next !== action) throw new Error(sentence);
    return take(ledger, decision);
  });
}

/**
 * Called anew for each decision, so that no two events share an id. The table above may name it
 * before this line because its handlers run only later.
 */
const newEvent = () => ({ id: makeId('cal-event') });

function evaluateBlindHoldout(
  ledger: CalibrationLedger,
  { proposal, rifle, at, actorId }: Decision,
): LedgerStep {
  const { id } = proposal;
  // The day comes from the evidence of the proposal; without one there is no planned blind row to
  // evaluate.
  const rangeDayId = fitDayIdOf(proposal);
  if (!rangeDayId) throw new Error('The proposal has no auditable Range Day link.');
  // The evaluation and the event about it are separate records, so each gets an id.
  const next = appendBlindHoldoutEvaluation(ledger, id, rangeDayId, {
    id: makeId('holdout-evaluation'),
    eventId: makeId('cal-event'),
    evaluatedAt: at,
    actorId,
    rifle,
  });
  // Has to be read from `next`: the evaluation just appended isn't in `ledger`, and the `!` relies
  // on it being there.
  const { status, errorBeforeRmsMoa, errorAfterRmsMoa } = effectiveHoldoutEvaluation(next, id)!;
  const errors = `RMS error ${errorBeforeRmsMoa.toFixed(3)} → ${errorAfterRmsMoa.toFixed(3)} MOA.`;
  // A failed validation is stored just like a passed one; only the notice differs. Errors of
  // 0.8123 and 0.2041 read “RMS error 0.812 → 0.204 MOA.”
  return {
    ledger: next,
    notice:
      status === 'passed'
        ? {
            title: 'Blind validation passed',
            message: `${errors} The candidate may now enter REVIEW. Your clicks stay the same until you press APPLY there.`,
          }
        : {
            title: 'Blind validation failed',
            message: `${errors} APPLY is blocked; REVIEW may only lead to REJECT.`,
          },
  };
}

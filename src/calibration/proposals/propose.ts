/*
 * Checks a proposal against the ledger and, if it holds, appends it together with its base profile
 * and a “proposed” event. Each evidence link is first held to `LINK_RULES`, which compare it with
 * the stored observation, shot and Range Day row; a proposal that awaits its blind result must
 * also rest on one active day whose blind set is still sealed. All checks run before the new
 * ledger is built, so a refusal leaves nothing half stored.
 */
import { createCalibrationId, recordFingerprint } from '../../shared/record-integrity';
import { instantOf } from '../ledger/event-order';
import { check, type Rule } from '../ledger/integrity-rule';
import { appendCalibrationProfileVersion } from '../ledger/ledger';
import { findRangeDay, findShot } from '../ledger/ledger-lookup';
import type { CalibrationEvidenceLink, CalibrationLedger, CalibrationProposal } from '../ledger/ledger-types';
import { isSameProfileVersion } from '../ledger/profile-versions';
import { calibrationRangeDayStatus, isBlindSetRevealed } from '../range-day/lifecycle';
import { isInspected } from '../range-day/results';
import { createCalibrationProposal, type ProposalInput } from './proposal';
import { appendWorkflowEvent, freezeOfCandidate, isAwaitingHoldout } from './workflow';

/** Puts new calculator values up for review, together with the evidence that the ledger itself holds for them. */
export function proposeCalibration(ledger: CalibrationLedger, input: ProposalInput): CalibrationLedger {
  // The checks below read the created proposal, not the input, so what is checked is what gets
  // stored.
  const proposal = createCalibrationProposal(input);
  // A rule pairs a message with a test that is true where the link breaks it. Later rules rely on
  // records that earlier ones look for, so their order matters.
  for (const link of proposal.evidence) check(link.observationId, link, LINK_RULES, { ledger, proposal });
  const fitLinks = proposal.evidence.filter(({ inclusion }) => inclusion === 'fit');
  // A residual of a hold-out link is a stray, too: only links included as “fit” count here.
  const stray = proposal.residuals.find(
    ({ observationId }) => !fitLinks.some((link) => link.observationId === observationId),
  );
  if (stray) throw new Error(`Residual ${stray.observationId} is not linked to fitting evidence.`);
  if (isAwaitingHoldout(proposal)) requireSealedRangeDay(ledger, proposal, fitLinks);
  if (ledger.calibrationProposals.some(({ id }) => id === proposal.id)) {
    throw new Error(`Calibration proposal ${proposal.id} already exists.`);
  }
  const { baseProfile } = proposal;
  // A base profile that isn't stored yet passes. One stored under the same id must have the same
  // content, since earlier records refer to it by that id.
  const stored = ledger.profileVersions.find(({ id }) => id === baseProfile.id);
  if (stored && !isSameProfileVersion(stored, baseProfile)) {
    throw new Error('Base profile version ID has conflicting immutable content.');
  }
  // The event repeats the time, person and fingerprint of the proposal, so the history and the
  // record can't disagree about them.
  const { id: proposalId, createdAt: at, createdBy: actorId, reviewFingerprint } = proposal;
  const id = createCalibrationId('cal-event');
  return appendWorkflowEvent(
    {
      ...appendCalibrationProfileVersion(ledger, baseProfile),
      calibrationProposals: [...ledger.calibrationProposals, proposal],
    },
    { id, proposalId, type: 'proposed', at, actorId, proposalFingerprint: reviewFingerprint },
  );
}

interface Source {
  ledger: CalibrationLedger;
  proposal: CalibrationProposal;
}

const observationOf = ({ observationId }: CalibrationEvidenceLink, { ledger }: Source) =>
  ledger.dopeObservations.find(({ id }) => id === observationId);

/**
 * One of the two ids is enough. A link with a day but no row therefore still has to pass the row
 * rules, and fails there because `rowOf` finds nothing.
 */
const isOnRangeDay = ({ rangeDayId, rangeDayRowId }: CalibrationEvidenceLink) =>
  Boolean(rangeDayId || rangeDayRowId);

const rowOf = ({ rangeDayId, rangeDayRowId }: CalibrationEvidenceLink, { ledger }: Source) =>
  findRangeDay(ledger, rangeDayId)?.rows.find(({ id }) => id === rangeDayRowId);

/** Every link names a result that the ledger holds, in the role that was planned for it. */
const LINK_RULES: readonly Rule<CalibrationEvidenceLink, Source>[] = [
  ['Calibration evidence observation <id> was not found.', (link, source) => !observationOf(link, source)],
  [
    'Calibration evidence <id> is linked to the wrong historical shot.',
    (link, source) =>
      !findShot(source.ledger, link.shotEventId) ||
      observationOf(link, source)?.shotEventId !== link.shotEventId,
  ],
  [
    'Calibration evidence <id> does not preserve its original locked role.',
    (link, source) =>
      [observationOf(link, source), findShot(source.ledger, link.shotEventId)].some(
        (record) => record?.evidenceRole !== link.originalRole,
      ),
  ],
  [
    'NOT INSPECTED observation <id> cannot enter a calibration proposal.',
    (link, source) => !isInspected(observationOf(link, source)!),
  ],
  [
    'Calibration evidence <id> does not match its locked Range Day row.',
    (link, source) => {
      // Links from outside a Range Day have no row to match; the last rule keeps blind roles away
      // from them.
      if (!isOnRangeDay(link)) return false;
      const row = rowOf(link, source);
      const shot = findShot(source.ledger, link.shotEventId);
      // Three things must agree: the row exists on that day, the shot was fired for this very row,
      // and the row was planned in the role that the link calls original.
      return !row || shot?.rangeDayRowId !== row.id || row.evidenceRole !== link.originalRole;
    },
  ],
  [
    'Calibration evidence <id> has an unverified effective role.',
    (link, source) =>
      isOnRangeDay(link) &&
      (rowOf(link, source)?.evidenceRole !== link.effectiveRole || link.blindStatusRemovedAt !== null),
  ],
  [
    'Blind hold-out <id> was not recorded after this proposal candidate was frozen.',
    (link, source) => {
      if (!isOnRangeDay(link) || link.inclusion !== 'holdout') return false;
      // The freeze is looked up by the fingerprint of these candidate values, so a day frozen for
      // other values doesn't count.
      const frozen = recordFingerprint(source.proposal.candidateValues);
      const freeze = freezeOfCandidate(findRangeDay(source.ledger, link.rangeDayId)!, frozen);
      // A result counts from the instant of the freeze on: with a freeze at 10:00, one observed at
      // 09:59 is refused and one at 10:00 passes.
      return !freeze || instantOf(freeze.at) > instantOf(observationOf(link, source)?.observedAt);
    },
  ],
  [
    'Blind evidence requires its auditable Range Day and locked row.',
    (link) =>
      !isOnRangeDay(link) && [link.originalRole, link.effectiveRole].some((role) => role === 'blind_holdout'),
  ],
];

/**
 * Guards the blind test: the day must be able to judge the candidate by a shot that was planned
 * beforehand and that nobody has seen the result of.
 */
function requireSealedRangeDay(
  ledger: CalibrationLedger,
  { baseProfile }: CalibrationProposal,
  fitLinks: readonly CalibrationEvidenceLink[],
): void {
  // The set drops repeats. Links of days A, A, A give `dayId` A and no others; A, A, B leave B
  // over and are refused, as is a fit link without a day among them. With no fit links at all,
  // `dayId` is undefined.
  const [dayId, ...otherIds] = new Set(fitLinks.map(({ rangeDayId }) => rangeDayId));
  if (!dayId || otherIds.length > 0) {
    throw new Error('A new calibration proposal needs one auditable Range Day with a planned blind set.');
  }
  const day = findRangeDay(ledger, dayId);
  if (!day || calibrationRangeDayStatus(day) !== 'active') {
    throw new Error('The proposal must be created before its Range Day candidate is frozen.');
  }
  // The candidate is a change to the profile that the day was shot with; measured against another
  // baseline, its before and after values would mean nothing.
  if (day.profileVersionId !== baseProfile.id) {
    throw new Error("The proposal baseline is not the Range Day's immutable locked profile.");
  }
  if (!day.rows.some(({ evidenceRole }) => evidenceRole === 'blind_holdout')) {
    throw new Error('A pre-locked intact blind hold-out set is required before PROPOSE.');
  }
  if (isBlindSetRevealed(day, ledger)) {
    throw new Error('Blind hold-out evidence was revealed before PROPOSE and candidate freeze.');
  }
}

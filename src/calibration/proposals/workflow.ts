import { immutableSnapshot } from '../../shared/record-integrity';
import { requireProposal } from '../ledger/ledger-lookup';
import type {
  CalibrationLedger,
  CalibrationProposal,
  CalibrationRangeDay,
  CalibrationWorkflowEvent,
  RangeDayEvent,
} from '../ledger/ledger-types';

export type ProposalStatus = 'proposed' | 'under_review' | 'applied' | 'rejected' | 'reverted';

const STATUS_OF_STEP: readonly [step: CalibrationWorkflowEvent['type'], status: ProposalStatus][] = [
  ['reverted', 'reverted'],
  ['applied', 'applied'],
  ['rejected', 'rejected'],
  ['review_started', 'under_review'],
];

export function calibrationProposalStatus(
  proposalId: string,
  events: readonly CalibrationWorkflowEvent[],
): ProposalStatus {
  const steps = new Set(events.filter((event) => event.proposalId === proposalId).map(({ type }) => type));
  return STATUS_OF_STEP.find(([step]) => steps.has(step))?.[1] ?? 'proposed';
}

/** Whether a candidate of the pair was judged, and neither applied nor rejected yet. */
export const isDecisionDue = (
  { calibrationProposals, calibrationWorkflowEvents: events }: CalibrationLedger,
  rifleId: string,
  loadId: string,
): boolean =>
  calibrationProposals.some(
    ({ id, baseProfile }) =>
      baseProfile.rifleId === rifleId &&
      baseProfile.loadId === loadId &&
      ['proposed', 'under_review'].includes(calibrationProposalStatus(id, events)) &&
      events.some(({ type, proposalId }) => type === 'holdout_evaluated' && proposalId === id),
  );

export function calibrationAuditHistory(
  ledger: CalibrationLedger,
  proposalId: string,
): CalibrationWorkflowEvent[] {
  requireProposal(ledger, proposalId);
  return ledger.calibrationWorkflowEvents.filter((event) => event.proposalId === proposalId);
}

/** A further step in the life of a proposal. */
export function appendWorkflowEvent(
  ledger: CalibrationLedger,
  event: CalibrationWorkflowEvent,
): CalibrationLedger {
  if (ledger.calibrationWorkflowEvents.some(({ id }) => id === event.id)) {
    throw new Error(`Workflow event ${event.id} already exists.`);
  }
  return immutableSnapshot(
    { ...ledger, calibrationWorkflowEvents: [...ledger.calibrationWorkflowEvents, event] },
    'Calibration ledger',
  );
}

/** A candidate of a fit: what judges it is recorded later, as an event of its own. */
export function isAwaitingHoldout({ holdoutReport }: CalibrationProposal): boolean {
  return holdoutReport.required && holdoutReport.status === 'not_run';
}

/** The Range Day whose results a proposal was fitted to. */
export function fitDayIdOf({ evidence }: Pick<CalibrationProposal, 'evidence'>): string | undefined {
  return evidence.find(({ inclusion }) => inclusion === 'fit')?.rangeDayId;
}

type Freeze = Extract<RangeDayEvent, { type: 'candidate_frozen' }>;

const freezesOf = ({ events }: CalibrationRangeDay): Freeze[] =>
  events.flatMap((event) => (event.type === 'candidate_frozen' ? [event] : []));

/** The moment at which a proposal's values were settled on a Range Day. */
export const freezeOf = (day: CalibrationRangeDay, id: string): Freeze | undefined =>
  freezesOf(day).find(({ proposalId }) => proposalId === id);

/** The same of values that several proposals may have. */
export const freezeOfCandidate = (day: CalibrationRangeDay, fingerprint: string): Freeze | undefined =>
  freezesOf(day).find(({ candidateFingerprint }) => candidateFingerprint === fingerprint);

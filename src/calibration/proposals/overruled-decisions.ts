import { remembered } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import type {
  CalibrationLedger,
  CalibrationProposal,
  CalibrationWorkflowEvent,
} from '../ledger/ledger-types';
import { isContradicted } from '../ledger/legacy-evidence';
import { calibrationProposalStatus } from './workflow';

export type Decision = Extract<CalibrationWorkflowEvent, { type: 'applied' | 'rejected' | 'reverted' }>;

export const isDecision = (record: Partial<Decision>): record is Decision =>
  !!record.proposalId && ['applied', 'rejected', 'reverted'].includes(record.type ?? '');

/** The decisions that couldn't stand beside another phone's, the last one of each proposal. */
const contradictedDecisions = remembered(
  (legacyEvidence: CalibrationLedger['legacyEvidence']): ReadonlyMap<string, Decision> => {
    const decisions = legacyEvidence
      .filter(isContradicted)
      .map(({ snapshot }) => snapshot as Partial<Decision>)
      .filter(isDecision)
      .sort((a, b) => (a.at < b.at ? -1 : 1));
    return new Map(decisions.map((decision) => [decision.proposalId, decision]));
  },
);

/** The one of them that was taken for this proposal, as long as it stands decided otherwise: both phones may have said the same. */
export function overruledDecision(ledger: CalibrationLedger, proposal: CalibrationProposal): Decision | null {
  const { calibrationProposals, calibrationWorkflowEvents: events, legacyEvidence } = ledger;
  const decision = contradictedDecisions(legacyEvidence).get(proposal.id);
  if (!decision) return null;
  if (decision.type !== 'applied') {
    return calibrationProposalStatus(proposal.id, events) === 'applied' ? decision : null;
  }
  /** Also as a new proposal of the same candidate. Whoever reverted it before knew nothing of this decision. */
  const isApplied = calibrationProposals
    .filter(({ candidateValues }) => isSameContent(candidateValues, proposal.candidateValues))
    .some(({ id }) => {
      const steps = events.filter(({ proposalId }) => proposalId === id);
      return (
        steps.some(({ type }) => type === 'applied') &&
        !steps.some(({ type, at }) => type === 'reverted' && at < decision.at)
      );
    });
  return isApplied ? null : decision;
}

export interface Overruled {
  proposal: CalibrationProposal;
  decision: Decision;
  /** The proposal itself couldn't stand: another phone had entered a result that it rests on differently. */
  isLost: boolean;
}

export const overruledDecisions = remembered((ledger: CalibrationLedger): readonly Overruled[] => {
  const { calibrationProposals, legacyEvidence } = ledger;
  return [...contradictedDecisions(legacyEvidence).keys()].flatMap((id) => {
    const isMeant = (record: { id?: unknown }) => record.id === id;
    const standing = calibrationProposals.find(isMeant);
    const lost = legacyEvidence.find((entry) => isContradicted(entry) && isMeant(entry.snapshot))?.snapshot;
    const proposal = standing ?? (lost as CalibrationProposal | undefined);
    const decision = proposal && overruledDecision(ledger, proposal);
    return decision ? { proposal, decision, isLost: !standing } : [];
  });
});

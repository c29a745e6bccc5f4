import { listPart } from '../document/items/item-part';
import { listOf } from '../shared/stored-values';
import type { ProposalRecord } from './proposal-types';
import { normalizeProposals } from './repair-proposals';

export const proposals = listPart<ProposalRecord>(
  (stored, _document, { documentTime }) => normalizeProposals(stored, documentTime),
  // A decision is final: the copy that still waits for one never takes its place.
  (local, remote) => (local.status === 'pending' ? remote : local),
);

/** What was written in the chat that older releases had: kept as it is, though nothing shows it. */
export const chatMessages = listPart<unknown>((stored) => listOf(stored));

import { listPart } from '../document/items/item-part';
import { listOf } from '../shared/stored-values';
import type { ProposalRecord } from './proposals/proposal-types';
import { normalizeProposals } from './proposals/repair-proposals';

export const proposals = listPart<ProposalRecord>(
  (stored, _document, { documentTime }) => normalizeProposals(stored, documentTime),
  // A decision is final: neither a copy that still waits for one nor a second decision takes its place.
  (local, remote) => (remote.status === 'pending' ? local : remote),
);

/** What was written in the chat that older releases had: kept as it is, though nothing shows it. */
export const chatMessages = listPart<unknown>((stored) => listOf(stored));

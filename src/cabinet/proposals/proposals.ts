/*
 * Sorts proposals into the places where they wait for a decision, and holds the words shown there.
 * A proposal's kind alone picks its destination; its status decides whether it is listed at all.
 * The payload preview tells in the same step whether the values can be displayed, which its caller
 * needs before offering approval.
 */
import type { ProposalKind, ProposalRecord } from './proposal-types';

/** Where a proposal waits: beside the record screen that it concerns. */
export type ProposalDestination = 'reloading' | 'dope' | 'profile' | 'workspace';

export const PROPOSAL_QUEUES: Readonly<Record<ProposalDestination, { title: string; description: string }>> =
  {
    reloading: {
      title: 'Reloading proposals',
      description: 'Review each proposed batch or round before it becomes a saved reloading record.',
    },
    dope: {
      title: 'DOPE proposals',
      description: 'Confirm the measured result and historical solution before saving any DOPE.',
    },
    profile: {
      title: 'Profile proposals',
      description: 'Review every proposed rifle or load change before it can alter the active setup.',
    },
    workspace: {
      title: 'Previous proposals',
      description: 'Older unclassified proposals remain available here until approved or rejected.',
    },
  };

/**
 * 'chat' is also what `normalizeProposals` puts in for a source it doesn't know, so its label has
 * to suit those too.
 */
export const PROPOSAL_SOURCE_LABELS: Readonly<Record<ProposalRecord['source'], string>> = {
  voice: 'VOICE',
  photo: 'WORKFLOW PHOTO',
  chat: 'PREVIOUS ASSISTED INPUT',
};

/** What leads to the form of a change that a proposal only speaks of. */
export const PROPOSAL_FORM_LABELS: Readonly<Partial<Record<ProposalKind, string>>> = {
  reload: 'ENTER THE BATCH',
  dope: 'ENTER THE RESULT',
  profile: 'ENTER IT IN THE LOAD',
};

/**
 * The type demands an entry for each kind, so a new kind doesn't compile until it has a
 * destination.
 */
const DESTINATIONS: Readonly<Record<ProposalKind, ProposalDestination>> = {
  reload: 'reloading',
  dope: 'dope',
  profile: 'profile',
  note: 'workspace',
};

export function proposalDestination({ kind }: Pick<ProposalRecord, 'kind'>): ProposalDestination {
  // The types call this fallback needless, but a kind from outside the union would give undefined
  // here, and `partitionPendingProposals` would then throw on its push.
  return DESTINATIONS[kind] ?? 'workspace';
}

export type ProposalsByDestination = Record<ProposalDestination, ProposalRecord[]>;

/** What still waits for a decision, by its destination. */
export function partitionPendingProposals(proposals: readonly ProposalRecord[]): ProposalsByDestination {
  // Every destination starts with a list of its own, so readers get an empty array and not
  // undefined where nothing waits.
  const pending: ProposalsByDestination = { reloading: [], dope: [], profile: [], workspace: [] };
  for (const proposal of proposals) {
    // The lists hold the given proposals themselves, not copies, in the order they came in.
    if (proposal.status === 'pending') pending[proposalDestination(proposal)].push(proposal);
  }
  return pending;
}

/**
 * Sorts the whole list on each call; whoever needs several destinations at once does better with
 * one call of `partitionPendingProposals`.
 */
export function pendingProposalsForDestination(
  proposals: readonly ProposalRecord[],
  destination: ProposalDestination,
): ProposalRecord[] {
  return partitionPendingProposals(proposals)[destination];
}

/** The proposed values as the user reads them. What can't be shown can't be approved. */
export function payloadPreview({ payload }: Pick<ProposalRecord, 'payload'>): {
  reviewable: boolean;
  text: string;
} {
  try {
    // `JSON.stringify` throws on a circular reference or a BigInt, which is what the catch is for.
    // An empty payload is no failure: it reads `{}`.
    return { reviewable: true, text: JSON.stringify(payload, null, 2) };
  } catch {
    return {
      reviewable: false,
      text: 'The stored proposal payload cannot be displayed. Reject it or inspect the source record; approval is blocked.',
    };
  }
}

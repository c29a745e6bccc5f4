/*
 * Rebuilds each stored proposal as a complete `ProposalRecord`, whatever release wrote it. Each
 * field takes a valid stored value first, then for some an older field, and a fixed default last,
 * so later code needn't check for gaps.
 */
import { listNormalizer } from '../../document/repair/item-list';
import { canonicalTime } from '../../document/repair/values';
import { firstText } from '../../shared/first-text';
import { isRecord, listOf, type Stored, textOf } from '../../shared/stored-values';
import type { ProposalRecord } from './proposal-types';

/**
 * The union exists only at compile time, so its members are listed here to be searched. `find`
 * returns the listed member, already typed, and not the unchecked stored value.
 */
const KINDS: readonly ProposalRecord['kind'][] = ['reload', 'dope', 'profile', 'note'];
/**
 * A status that isn't listed becomes 'pending': the user is asked again, and nothing counts as
 * decided by accident.
 */
const STATUSES: readonly ProposalRecord['status'][] = ['pending', 'approved', 'rejected'];

/** Older releases named the kind of record that a proposal was for. */
const KIND_OF_ENTITY = new Map<string, ProposalRecord['kind']>([
  ['reloadBatch', 'reload'],
  ['dopeRecord', 'dope'],
  ['rifle', 'profile'],
  ['load', 'profile'],
]);

/**
 * An unknown kind ends as 'note', which has no values to set. A missing id is made from the
 * position, such as `legacy-proposal-3`, so it holds only as long as the order does.
 */
export const normalizeProposals = listNormalizer(
  (stored, position, documentTime: string): ProposalRecord => ({
    id: firstText(stored.id).trim() || `legacy-proposal-${position}`,
    kind:
      KINDS.find((kind) => kind === stored.kind) ??
      KIND_OF_ENTITY.get(textOf(stored.entity).trim()) ??
      'note',
    title: firstText(stored.title, 'Review previous proposed record'),
    summary: firstText(
      stored.summary,
      warningsOf(stored),
      'A previous assisted proposal still needs your confirmation.',
    ),
    payload: [stored.payload, stored.values].find(isRecord) ?? {},
    source: stored.source === 'voice' || stored.source === 'photo' ? stored.source : 'chat',
    status: STATUSES.find((status) => status === stored.status) ?? 'pending',
    imageUri: typeof stored.imageUri === 'string' && stored.imageUri ? stored.imageUri : undefined,
    createdAt: canonicalTime(stored.createdAt) ?? documentTime,
  }),
);

/**
 * Blank warnings are dropped before joining, so "low light", " " and "check" become "low light ·
 * check" without a doubled separator.
 */
const warningsOf = (stored: Stored): string =>
  listOf(stored.warnings)
    .map((warning) => textOf(warning).trim())
    .filter(Boolean)
    .join(' · ');

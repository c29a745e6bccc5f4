import {
  assertDeletionTombstoneAccountScope,
  normalizePersonalItemDeletionTombstones,
} from '../../document/items/tombstones';
import type { LocalData } from '../../document/local-data';
import { ownerName, ownerNames } from '../../document/owner-addresses';

/** The account whose record is being synchronised; its e-mail addresses name it too. */
export interface StateAccountContext {
  accountId?: string | null;
  accountAliases?: readonly string[];
}

/** The record as the server gets it: with the account's id, which outlasts every address. */
export const withOwnerAccount = (state: LocalData, ownerAccountId: string | undefined): LocalData =>
  ({ ...state, ownerAccountId }) as LocalData;

function namesOfOwner(state: LocalData): string[] {
  const { ownerAccountId } = state as { ownerAccountId?: unknown };
  return ownerAccountId ? [ownerName(ownerAccountId)] : ownerNames(state.settings);
}

/** Refuses a record that belongs to somebody else, before anything of it is kept or sent. */
export function assertStateAccount(
  state: LocalData,
  { accountId, accountAliases }: StateAccountContext,
): void {
  if (!accountId) return;
  const allowed = [accountId, ...(accountAliases ?? [])].map(ownerName);
  const names = namesOfOwner(state);
  if (names.length > 0 && !names.some((name) => allowed.includes(name))) {
    throw new Error('TallowVane state crossed the verified account boundary.');
  }
  const tombstones = normalizePersonalItemDeletionTombstones(state.personalItemTombstones);
  assertDeletionTombstoneAccountScope(tombstones, accountId);
}

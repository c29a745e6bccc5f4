import { preferStored } from '../../shared/prefer-stored';
import { requireIso } from '../../shared/record-integrity';
import { sha256Text } from '../../shared/sha256';
import { isRecord, numberOrNull, textOf } from '../../shared/stored-values';
import { compareText } from '../../shared/text-order';
import { type PersonalItemKind, personalItemCollectionKey } from './kinds';

/** What remains of a record that was deleted for good: enough to know it again, nothing of what it said. */
export interface PersonalItemDeletionTombstone {
  schemaVersion: 1;
  kind: PersonalItemKind;
  accountScopeHash: string;
  idHash: string;
  deletedAt: string;
  revision: number;
}

type Tombstones = readonly PersonalItemDeletionTombstone[];

const SHA_256 = /^[0-9a-f]{64}$/i;
const CALENDAR_DATE = /^\d{4}-\d\d-\d\d$/;

const isKind = (kind: string): kind is PersonalItemKind => personalItemCollectionKey(kind) !== undefined;

const scopeHashes = new Map<string, string>();

export function personalItemAccountScopeHash(accountId: string): string {
  const account = textOf(accountId).trim().toLowerCase();
  if (!account) throw new Error('A verified account id is required for permanent deletion.');
  const scopeHash = scopeHashes.get(account) ?? sha256Text(`quenlark-personal-item-account-v1|${account}`);
  scopeHashes.set(account, scopeHash);
  return scopeHash;
}

type IdHasher = (id: unknown) => string;
const idHashers = new Map<string, IdHasher>();

/**
 * Gives the id hashes of one kind of record under one account. Every change of the document asks for those of
 * the records it touched, so each is computed once.
 */
function idHasher(accountScopeHash: string, kind: string): IdHasher {
  if (!SHA_256.test(accountScopeHash)) throw new Error('Permanent-delete account scope hash is invalid.');
  if (!isKind(kind)) throw new Error('Permanent-delete item kind is invalid.');
  const prefix = `quenlark-personal-item-id-v1|${accountScopeHash.toLowerCase()}|${kind}|`;
  const known = idHashers.get(prefix);
  if (known) return known;

  const hashes = new Map<string, string>();
  const hasher = (id: unknown) => {
    const itemId = textOf(id).trim();
    if (!itemId) throw new Error('A personal-item id is required for permanent deletion.');
    const hash = hashes.get(itemId) ?? sha256Text(prefix + itemId);
    hashes.set(itemId, hash);
    return hash;
  };
  idHashers.set(prefix, hasher);
  return hasher;
}

export function personalItemIdHashForScope(accountScopeHash: string, kind: string, id: string): string {
  return idHasher(accountScopeHash, kind)(id);
}

export function personalItemIdHash(accountId: string, kind: string, id: string): string {
  return personalItemIdHashForScope(personalItemAccountScopeHash(accountId), kind, id);
}

const normalLists = new WeakSet<object>();

/**
 * The list in its one form: an entry an identity, the latest, in the same order on every phone. A list with a
 * bad entry is refused, because a deleted record must never return through a repair.
 */
export function normalizePersonalItemDeletionTombstones(value: unknown): Tombstones {
  if (value === undefined || value === null) return [];
  if (!Array.isArray(value)) throw new Error('Permanent-delete tombstones must be an array.');
  if (normalLists.has(value)) return value;

  const latest = new Map<string, PersonalItemDeletionTombstone>();
  value.forEach((entry, index) => {
    const tombstone = normalTombstone(entry, `Permanent-delete tombstone ${index + 1}`);
    const identity = identityKey(tombstone);
    const held = latest.get(identity);
    if (held?.revision === tombstone.revision && held.deletedAt !== tombstone.deletedAt) {
      throw new Error('The same permanent-delete tombstone revision has conflicting immutable content.');
    }
    if (!held || tombstone.revision > held.revision) latest.set(identity, tombstone);
  });
  const sorted = [...latest].sort(([a], [b]) => compareText(a, b)).map(([, tombstone]) => tombstone);
  const normal = preferStored(value, sorted);
  normalLists.add(normal);
  return normal;
}

/** What can stand in such a list under this account, and what can't. */
export function readableTombstones(
  value: unknown,
  accountId: string,
): { tombstones: Tombstones; unreadable: unknown[] } {
  const deletions = new Map<string, PersonalItemDeletionTombstone>();
  const unreadable: unknown[] = [];
  for (const entry of Array.isArray(value) ? value : [value ?? []].flat()) {
    try {
      const tombstone = normalTombstone(entry, 'Permanent-delete tombstone');
      assertDeletionTombstoneAccountScope([tombstone], accountId);
      const deletion = `${identityKey(tombstone)}|${tombstone.revision}`;
      // Told twice with two times, it is one deletion all the same.
      if (!deletions.has(deletion)) deletions.set(deletion, tombstone);
    } catch {
      unreadable.push(entry);
    }
  }
  return { tombstones: normalizePersonalItemDeletionTombstones([...deletions.values()]), unreadable };
}

function normalTombstone(entry: unknown, name: string): PersonalItemDeletionTombstone {
  if (!isRecord(entry)) throw new Error(`${name} is malformed.`);
  if (entry.schemaVersion !== 1) throw new Error(`${name} has an unsupported schema.`);
  const kind = textOf(entry.kind);
  if (!isKind(kind)) throw new Error(`${name} has an invalid kind.`);
  const accountScopeHash = textOf(entry.accountScopeHash).toLowerCase();
  const idHash = textOf(entry.idHash).toLowerCase();
  if (!SHA_256.test(accountScopeHash) || !SHA_256.test(idHash)) {
    throw new Error(`${name} has an invalid identity hash.`);
  }
  const revision = numberOrNull(entry.revision);
  if (!Number.isSafeInteger(revision) || revision! < 1) throw new Error(`${name} has an invalid revision.`);
  const { deletedAt } = entry;
  const isDate = typeof deletedAt === 'string' && CALENDAR_DATE.test(deletedAt);
  return preferStored(entry, {
    schemaVersion: 1,
    kind,
    accountScopeHash,
    idHash,
    deletedAt: requireIso(isDate ? `${deletedAt}T00:00:00Z` : deletedAt, `${name} deletion time`),
    revision: revision!,
  });
}

const identityKey = (tombstone: PersonalItemDeletionTombstone): string =>
  `${tombstone.accountScopeHash}|${tombstone.kind}|${tombstone.idHash}`;

export function assertDeletionTombstoneAccountScope(tombstones: Tombstones, accountId: string): void {
  const scopeHash = personalItemAccountScopeHash(accountId);
  if (tombstones.some((tombstone) => tombstone.accountScopeHash !== scopeHash)) {
    throw new Error('Permanent-delete tombstones crossed the verified account boundary.');
  }
}

/** The deletions of both sides: none is lost and none goes back to an earlier revision. */
export function mergePersonalItemDeletionTombstones(
  local: unknown,
  remote: unknown,
  accountId: string,
): Tombstones {
  const merged = normalizePersonalItemDeletionTombstones([
    ...normalizePersonalItemDeletionTombstones(local),
    ...normalizePersonalItemDeletionTombstones(remote),
  ]);
  assertDeletionTombstoneAccountScope(merged, accountId);
  return merged;
}

/** The deleted records of one kind under one account. */
interface Deleted {
  hashOf: IdHasher;
  idHashes: Set<string>;
}

const deletedByKind = new WeakMap<Tombstones, Map<string, Deleted[]>>();

function deletedOfKind(tombstones: Tombstones, kind: string): Deleted[] {
  const byKind = deletedByKind.get(tombstones) ?? new Map<string, Deleted[]>();
  deletedByKind.set(tombstones, byKind);
  const known = byKind.get(kind);
  if (known) return known;

  const byScope = new Map<string, Deleted>();
  for (const tombstone of tombstones) {
    if (tombstone.kind !== kind) continue;
    const { accountScopeHash, idHash } = tombstone;
    const deleted = byScope.get(accountScopeHash) ?? {
      hashOf: idHasher(accountScopeHash, kind),
      idHashes: new Set<string>(),
    };
    deleted.idHashes.add(idHash);
    byScope.set(accountScopeHash, deleted);
  }
  const found = [...byScope.values()];
  byKind.set(kind, found);
  return found;
}

/** Whether a tombstone names the record; whose tombstones they are must be settled before. */
export function isPermanentlyDeletedPersonalItem(tombstones: Tombstones, kind: string, id: string): boolean {
  return deletedOfKind(tombstones, kind).some(({ hashOf, idHashes }) => idHashes.has(hashOf(id)));
}

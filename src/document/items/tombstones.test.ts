/*
 * Checks how deletions are recorded by hash, normalized, merged and looked up. A shared builder
 * makes valid entries, which single cases then bend. Both account and record id go into an entry's
 * identity, so the expected results rest on how each is cleaned before hashing.
 */
import { expect, test } from 'vitest';
import { sha256Text } from '../../shared/sha256';
import {
  assertDeletionTombstoneAccountScope,
  isPermanentlyDeletedPersonalItem,
  mergePersonalItemDeletionTombstones,
  normalizePersonalItemDeletionTombstones,
  type PersonalItemDeletionTombstone,
  personalItemAccountScopeHash,
  personalItemIdHash,
} from './tombstones';

/**
 * Overrides come last and the cast hides their types, so a test can plant malformed fields. A
 * changed id or account must go through its own parameter to keep the hashes consistent.
 */
function tombstone(changed: object = {}, id = 'rifle-1', accountId = 'Account-1') {
  return {
    schemaVersion: 1,
    kind: 'rifle',
    accountScopeHash: personalItemAccountScopeHash(accountId),
    idHash: personalItemIdHash(accountId, 'rifle', id),
    deletedAt: '2026-05-01T06:07:08.000Z',
    revision: 1,
    ...changed,
  } as PersonalItemDeletionTombstone;
}

test('names an account and a record by their hashes alone', () => {
  const account = sha256Text('quenlark-personal-item-account-v1|account-1');
  expect(personalItemAccountScopeHash(' Account-1 ')).toBe(account);
  // The account is trimmed and lowercased, the record id only trimmed: Rifle-1 keeps its capital.
  expect(personalItemIdHash('account-1', 'rifle', ' Rifle-1 ')).toBe(
    sha256Text(`quenlark-personal-item-id-v1|${account}|rifle|Rifle-1`),
  );
});

// Entries are counted from 1 in the messages. The kind toString is a name that plain objects
// inherit, so a lookup through the prototype would accept it. 2 ** 53 is the first whole number
// past the safe range.
test.each<[list: unknown, message: string]>([
  [{}, 'Permanent-delete tombstones must be an array.'],
  [[null], 'Permanent-delete tombstone 1 is malformed.'],
  [
    [tombstone(), tombstone({ schemaVersion: '1' })],
    'Permanent-delete tombstone 2 has an unsupported schema.',
  ],
  [[tombstone({ kind: 'toString' })], 'Permanent-delete tombstone 1 has an invalid kind.'],
  [[tombstone({ idHash: 'abc' })], 'Permanent-delete tombstone 1 has an invalid identity hash.'],
  ...[0, -1, 1.5, 2 ** 53, 'x', null].map((revision): [unknown, string] => [
    [tombstone({ revision })],
    'Permanent-delete tombstone 1 has an invalid revision.',
  ]),
  ...[5, 'yesterday', undefined].map((deletedAt): [unknown, string] => [
    [tombstone({ deletedAt })],
    'Permanent-delete tombstone 1 deletion time must be an ISO date/time.',
  ]),
  [
    [tombstone(), tombstone({ deletedAt: '2026-05-02' })],
    'The same permanent-delete tombstone revision has conflicting immutable content.',
  ],
])('refuses the list %j', (list, message) => {
  expect(() => normalizePersonalItemDeletionTombstones(list)).toThrow(message);
});

test('keeps one entry an identity, the latest, in its canonical form and order', () => {
  // Two hours ahead of UTC, 01:00 on 3 May is 23:00 on 2 May. Uppercase hashes and a revision
  // given as text must still meet the plain entry of revision 2, and win with 3.
  const upperCase = tombstone({
    idHash: tombstone().idHash.toUpperCase(),
    revision: '3',
    deletedAt: '2026-05-03T01:00:00+02:00',
  });
  const other = tombstone({ deletedAt: '2026-05-01' }, 'rifle-2');
  const normal = normalizePersonalItemDeletionTombstones([upperCase, tombstone({ revision: 2 }), other]);
  // Compared as sets, since the order follows the hashes and not the ids.
  expect(new Set(normal)).toEqual(
    new Set([
      tombstone({ revision: 3, deletedAt: '2026-05-02T23:00:00.000Z' }),
      tombstone({ deletedAt: '2026-05-01T00:00:00.000Z' }, 'rifle-2'),
    ]),
  );
  expect(normalizePersonalItemDeletionTombstones([...normal].reverse())).toEqual(normal);
  // A list already normalized comes back as the same array, which lookups cached by list identity
  // depend on.
  expect(normalizePersonalItemDeletionTombstones(normal)).toBe(normal);
});

test('merges both sides without losing a deletion, and only for the account itself', () => {
  const local = [tombstone({ revision: 3 }), tombstone({}, 'rifle-2')];
  const remote = [tombstone(), tombstone({}, 'rifle-3')];
  const merged = mergePersonalItemDeletionTombstones(local, remote, 'account-1');
  expect(merged).toEqual(mergePersonalItemDeletionTombstones(remote, local, 'account-1'));
  // For rifle-1, revision 3 beats the remote 1; rifle-2 and rifle-3 each stand on one side only.
  expect(merged.map(({ revision }) => revision).sort()).toEqual([1, 1, 3]);

  const foreign = [tombstone({}, 'rifle-1', 'account-2')];
  expect(() => mergePersonalItemDeletionTombstones(local, foreign, 'account-1')).toThrow(
    'Permanent-delete tombstones crossed the verified account boundary.',
  );
  // Even an empty list needs an account id, because the scope is hashed before any entry is
  // compared.
  expect(() => assertDeletionTombstoneAccountScope([], ' ')).toThrow(
    'A verified account id is required for permanent deletion.',
  );
});

test('recognises a deleted record by its kind and id', () => {
  const tombstones = [tombstone()];
  expect(isPermanentlyDeletedPersonalItem(tombstones, 'rifle', ' rifle-1 ')).toBe(true);
  expect(isPermanentlyDeletedPersonalItem(tombstones, 'rifle', 'Rifle-1')).toBe(false);
  expect(isPermanentlyDeletedPersonalItem(tombstones, 'load', 'rifle-1')).toBe(false);
  // With no tombstone of the kind, nothing hashes the id, so a blank one gives false; below, a
  // rifle tombstone exists and the blank id throws.
  expect(isPermanentlyDeletedPersonalItem([], 'rifle', '')).toBe(false);
  expect(() => isPermanentlyDeletedPersonalItem(tombstones, 'rifle', ' ')).toThrow(
    'A personal-item id is required for permanent deletion.',
  );
});

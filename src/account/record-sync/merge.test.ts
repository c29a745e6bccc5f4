import { expect, test } from 'vitest';
import { personalItemAccountScopeHash, personalItemIdHash } from '../../document/items/tombstones';
import type { CommonGround } from '../../document/join/sides';
import { normalizePersonalItemData } from '../../document/normalize';
import { parseBetaStateEnvelope } from './envelope';
import { applyRestoredCabinetState } from './merge';

const context = { accountId: 'account-1' };
const at = (minute: number) => `2026-05-01T08:${String(minute).padStart(2, '0')}:00.000Z`;
const record = (id: string, minute: number, members: object = {}) => ({
  id,
  createdAt: at(0),
  updatedAt: at(minute),
  ...members,
});
const documentOf = (members: object) => normalizePersonalItemData({ updatedAt: at(1), ...members }, context);
const merge = (local: object, remote: object, ground: CommonGround | null = null) =>
  applyRestoredCabinetState(documentOf({ pendingSync: true, ...local }), documentOf(remote), ground, context);

test('everything that either side has is in the merged record, which waits for its upload', () => {
  const merged = merge(
    { rifles: [record('a', 1), record('b', 1)], updatedAt: at(3) },
    { rifles: [record('c', 1), record('b', 2)], updatedAt: at(4) },
  );
  expect(merged.rifles.map(({ id, updatedAt }) => [id, updatedAt])).toEqual([
    ['a', at(1)],
    ['b', at(2)],
    ['c', at(1)],
  ]);
  expect(merged).toMatchObject({ pendingSync: true, updatedAt: at(4) });
});

test('the only side that changed a record keeps its word, whatever the clocks say', () => {
  const ground = { agreed: new Set([`dope ${at(9)} `]), sent: new Set<string>() };
  const old = { dopeRecords: [record('dope', 9, { notes: 'old' })] };
  const late = { dopeRecords: [record('dope', 2, { notes: 'changed by a slow clock' })] };
  expect(merge(old, late, ground).dopeRecords).toEqual(late.dopeRecords);
  expect(merge(late, old, ground).dopeRecords).toEqual(late.dopeRecords);
});

test('a reload batch that both sides changed stops the merge, unless one of them is in Trash', () => {
  const here = { reloadBatches: [record('batch', 2, { rounds: 50 })] };
  const there = { reloadBatches: [record('batch', 3, { rounds: 48 })] };
  expect(() => merge(here, there)).toThrow('Reload batch batch changed on both sync sides');
  const trashed = { reloadBatches: [record('batch', 4, { rounds: 50, trashedAt: at(4) })] };
  expect(merge(trashed, there).reloadBatches).toMatchObject([
    { rounds: 50, lifecycle: { state: 'trashed' } },
  ]);

  const twice = { reloadBatches: [record('batch', 1), record('batch', 1)] };
  expect(() => merge(twice, there)).toThrow('Local reload batches contains duplicate ID batch');
});

test('a record deleted on both phones is one deletion, and no copy of it returns', () => {
  const deletedAt = (minute: number) => ({
    personalItemTombstones: [
      {
        schemaVersion: 1,
        kind: 'load',
        accountScopeHash: personalItemAccountScopeHash('account-1'),
        idHash: personalItemIdHash('account-1', 'load', 'gone'),
        deletedAt: at(minute),
        revision: 7,
      },
    ],
  });
  const merged = merge(deletedAt(5), deletedAt(4));
  expect(merged.personalItemTombstones).toMatchObject([{ deletedAt: at(4) }]);
  expect(merge(deletedAt(5), { loads: [record('gone', 9)] }).loads).toEqual([]);
});

test('a decided proposal does not ask again, and the latest captures survive the limit', () => {
  const proposal = (status: string) => ({ proposals: [{ id: 'p', status, createdAt: at(1) }] });
  expect(merge(proposal('pending'), proposal('approved')).proposals[0]?.status).toBe('approved');
  expect(merge(proposal('rejected'), proposal('pending')).proposals[0]?.status).toBe('rejected');

  const captures = (minute: number) => ({
    deviceCaptures: Array.from({ length: 300 }, (_, i) => ({ id: `${minute}-${i}`, capturedAt: at(minute) })),
  });
  expect(merge(captures(9), captures(2)).deviceCaptures.at(-1)).toMatchObject({ capturedAt: at(9) });
});

test('a restored record replaces the own one, but loses nothing that nobody deleted', () => {
  const own = documentOf({ loads: [record('kept', 1)], settings: { windUnit: 'mph', lastSyncAt: at(1) } });
  const restore = (remote: object) => applyRestoredCabinetState(own, documentOf(remote), null, context);
  expect(() => restore({ loads: [] })).toThrow('loads would lose a saved record');
  const restored = restore({ loads: [record('kept', 2)], settings: { windUnit: 'mps' }, pendingSync: true });
  expect(restored).toMatchObject({
    loads: [{ updatedAt: at(2) }],
    settings: { windUnit: 'mps', lastSyncAt: at(1) },
    pendingSync: false,
  });
});

test("a new account's empty record takes no preference away", () => {
  const own = { settings: { distanceUnit: 'yd' }, rifles: [record('a', 1)] };
  const { state } = parseBetaStateEnvelope({ revision: 1, state: { rifles: [], loads: [] } }, context)!;
  expect(merge(own, state).settings.distanceUnit).toBe('yd');
});

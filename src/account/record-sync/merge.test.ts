import { expect, test } from 'vitest';
import { personalItemAccountScopeHash, personalItemIdHash } from '../../document/items/tombstones';
import { normalizePersonalItemData } from '../../document/normalize';
import { settingsPart } from '../../document/settings';
import { worksheetSettings } from '../../reloading/document-parts';
import { parseBetaStateEnvelope } from './envelope';
import { keptApart } from './kept-apart';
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
const merge = (local: object, remote: object) =>
  applyRestoredCabinetState(documentOf({ pendingSync: true, ...local }), documentOf(remote), context);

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

test('the server’s order stands, or two phones would correct each other for ever', () => {
  const [a, b] = [record('a', 1), record('b', 1)];
  expect(merge({ dopeRecords: [a, b] }, { dopeRecords: [b, a] }).dopeRecords).toEqual([b, a]);
});

test('of a reload batch that both phones changed, both accounts are kept, by the same names on each', () => {
  const batch = (minute: number, rounds: number) =>
    record('reload-1', minute, {
      rounds,
      recordV2: { id: 'reload-1', pages: [{ id: 'reload-1-page-1' }], notes: 'reload-10 was better' },
    });
  const [here, there] = [{ reloadBatches: [batch(2, 50)] }, { reloadBatches: [batch(3, 48)] }];
  const [kept, copy] = merge(here, there).reloadBatches;
  expect(kept).toMatchObject({ id: 'reload-1', rounds: 48 });
  expect(copy).toMatchObject({ rounds: 50, copyOf: 'reload-1' });
  expect(copy).toMatchObject({
    recordV2: { id: copy!.id, pages: [{ id: `${copy!.id}-page-1` }], notes: 'reload-10 was better' },
  });
  expect(merge(there, here).reloadBatches).toEqual([kept, copy]);
  // Meeting again makes no third one.
  expect(merge({ reloadBatches: [kept, copy] }, here).reloadBatches).toHaveLength(2);

  const twice = { reloadBatches: [record('reload-1', 1), record('reload-1', 1)] };
  expect(() => merge(twice, there)).toThrow('Local reload batches contains duplicate ID reload-1');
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

test('the server’s record is taken as it is, unless it lacks something that nobody deleted', () => {
  const own = documentOf({ loads: [record('kept', 1)], settings: { windUnit: 'mph', lastSyncAt: at(1) } });
  const restore = (remote: object) => applyRestoredCabinetState(own, documentOf(remote), context);
  expect(restore({ loads: [] })).toMatchObject({ loads: [{ id: 'kept' }], pendingSync: true });
  const restored = restore({ loads: [record('kept', 2)], settings: { windUnit: 'mps' }, pendingSync: true });
  expect(restored).toMatchObject({
    loads: [{ updatedAt: at(2) }],
    settings: { windUnit: 'mps', lastSyncAt: at(1) },
    pendingSync: false,
  });
});

test('a rifle that another phone has put in Trash is in use no longer', () => {
  const rifle = record('r', 1, { name: 'One' });
  const lineage = { upload: 'first', marks: 'first' };
  const own = documentOf({ rifles: [rifle], activeRifleId: 'r', lineage });
  const there = documentOf({ rifles: [rifle], lineage });
  const trashed = documentOf({ rifles: [{ ...rifle, trashedAt: at(2) }], activeRifleId: '', lineage });
  expect(applyRestoredCabinetState(own, there, context).activeRifleId).toBe('r');
  expect(applyRestoredCabinetState(own, trashed, context).activeRifleId).toBe('');
});

test("a new account's empty record takes no preference away", () => {
  const own = { settings: { distanceUnit: 'yd' }, rifles: [record('a', 1)] };
  const { state } = parseBetaStateEnvelope({ revision: 1, state: { rifles: [], loads: [] } }, context)!;
  expect(merge(own, state).settings.distanceUnit).toBe('yd');
});

test.each(['local', 'remote', 'both'] as const)(
  'worksheets that two phones numbered alike are both kept, because sheets of both were printed: %s',
  (changer) => {
    const worksheet = (label: string) =>
      documentOf({
        settings: {
          reloadWorksheetTemplates: [{ id: 'sheet', revision: 2, fields: [{ key: 'own', label }] }],
        },
      });
    const [local, remote] = [worksheet('Primer depth'), worksheet('Neck tension')];
    // Whoever designed the next one may have known only half of what was united before.
    const sides = { local: local.settings, remote: remote.settings, changedBy: () => changer };
    const settings = settingsPart(worksheetSettings).join(sides);
    expect(keptApart({ ...local, settings })).toEqual([
      expect.stringContaining('Revision 2 of the worksheet'),
    ]);
    const kept = JSON.stringify(settings);
    expect(kept).toContain('Primer depth');
    expect(kept).toContain('Neck tension');
  },
);

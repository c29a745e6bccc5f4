import { expect, test } from 'vitest';
import { personalItemAccountScopeHash, personalItemIdHash } from './items/tombstones';
import { normalizePersonalItemData } from './normalize';

const TIME = '2026-05-01T06:07:08.000Z';
const deleted = (kind: string, id: string) => ({
  schemaVersion: 1,
  kind,
  accountScopeHash: personalItemAccountScopeHash('anna'),
  idHash: personalItemIdHash('anna', kind, id),
  deletedAt: TIME,
  revision: 1,
});

test('a record deleted for good stays away, also when it was in use', () => {
  const stored = {
    activeRifleId: 'rifle-1',
    activeLoadId: 'load-1',
    rifles: [{ id: 'rifle-1' }, { id: 'rifle-2' }, {}],
    loads: [{ id: 'load-1', rifleId: 'rifle-1' }],
    dopeRecords: [{ id: 'rifle-1' }],
    personalItemTombstones: [deleted('rifle', 'rifle-1')],
  };
  const document = normalizePersonalItemData(stored, { accountId: 'Anna' });
  expect(document.rifles.map(({ id }) => id)).toEqual(['rifle-2', expect.stringMatching(/^rifle-/)]);
  expect(document).toMatchObject({ activeRifleId: '', activeLoadId: '', loads: [{}], dopeRecords: [{}] });

  const brought = { ...document, rifles: [{ ...document.rifles[0]!, id: 'rifle-1' }, ...document.rifles] };
  expect(normalizePersonalItemData(brought).rifles).toHaveLength(2);
  const thrownAway = { ...document, personalItemTombstones: [deleted('rifle', 'rifle-2')] };
  expect(normalizePersonalItemData(thrownAway).rifles).toHaveLength(1);
});

test("refuses another account's deletions once the account is known", () => {
  const stored = { personalItemTombstones: [deleted('rifle', 'rifle-1')] };
  expect(() => normalizePersonalItemData(stored)).not.toThrow();
  expect(() => normalizePersonalItemData(stored, { accountId: 'ben' })).toThrow(
    'Permanent-delete tombstones crossed the verified account boundary.',
  );
});

test('records that are built anew keep their lifecycle', () => {
  const stored = { reloadingEquipment: [{ name: 'Press', deletedAt: TIME }] };
  expect(normalizePersonalItemData(stored).reloadingEquipment).toMatchObject([
    {
      archivedAt: TIME,
      trashedAt: TIME,
      lifecycle: { state: 'trashed', restoreTo: 'active', changedAt: TIME },
    },
  ]);
});

test('a damaged lineage counts as none, and so keeps no phone from synchronising', () => {
  expect(normalizePersonalItemData({ lineage: { marks: 7 } }).lineage).toBeUndefined();
});

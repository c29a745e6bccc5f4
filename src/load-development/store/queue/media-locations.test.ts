/*
 * Runs the media queue and the table of local copies against a store that holds one run with one
 * photo. Both tests start from the same helper, and the steps in each build on the rows that the
 * earlier steps left.
 */
import { expect, test } from 'vitest';
import { createRun } from '../../model/testing/plan-fixture';
import { openPlannedStore } from '../testing/open-store';
import { FILE_HASH, photoOf } from '../testing/whole-workspace';

async function openPhoto() {
  const store = await openPlannedStore();
  const run = createRun(store);
  await store.repository.saveRun(run);
  const photo = photoOf(run);
  await store.repository.saveEvidence(photo);
  return { ...store, photo };
}

test('a file is offered until the server has it', async () => {
  const { repository, photo } = await openPhoto();
  const { listPendingMediaTransfers, markMediaTransfer } = repository;
  expect(await listPendingMediaTransfers()).toMatchObject([{ recordId: photo.id, lastError: null }]);
  // A file marked as too large stays on the list, and its 2000-character error is cut to the first
  // 1000.
  await markMediaTransfer('evidence', photo.id, 'too_large', 'x'.repeat(2000));
  expect(await listPendingMediaTransfers()).toMatchObject([{ lastError: 'x'.repeat(1000) }]);
  await markMediaTransfer('evidence', photo.id, 'uploaded');
  expect(await listPendingMediaTransfers()).toEqual([]);
});

test('finds the checked copy of a file wherever it moved, and never another file', async () => {
  const { repository, photo } = await openPhoto();
  const { accountId, id: recordId } = photo;
  const copy = { accountId, recordType: 'evidence' as const, recordId, contentHash: FILE_HASH };
  const find = (hash: string) => repository.findMediaLocation('evidence', recordId, hash);
  await repository.saveMediaLocation({ ...copy, localUri: 'file:///1.jpg' });
  await repository.saveMediaLocation({ ...copy, localUri: 'file:///2.jpg' });
  const other = 'b'.repeat(64);
  // The record already has a row with another hash, so this save changes nothing and throws
  // nothing: the old hash still finds 2.jpg, and the new one finds null.
  await repository.saveMediaLocation({ ...copy, contentHash: other, localUri: 'file:///3.jpg' });
  expect([await find(FILE_HASH.toLowerCase()), await find(other)]).toEqual(['file:///2.jpg', null]);
  // Each case spoils one member of an otherwise valid copy, so each of the three checks must
  // refuse by itself.
  for (const members of [{ accountId: 'account-2' }, { localUri: ' ' }, { contentHash: 'short' }]) {
    await expect(
      repository.saveMediaLocation({ ...copy, localUri: 'file:///4.jpg', ...members }),
    ).rejects.toThrow('A media location must match the authenticated owner');
  }
});

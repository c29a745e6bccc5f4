import { expect, test } from 'vitest';
import { COLLECTIONS, RECORD_KINDS } from '../../kinds/kinds';
import { createRun } from '../../model/testing/plan-fixture';
import { createDevelopmentId } from '../../model/values/ids';
import { createLoadDevelopmentRepository } from '../repository';
import { ACCOUNT } from '../testing/account';
import { openPlannedStore } from '../testing/open-store';
import { FILE_HASH, photoOf } from '../testing/whole-workspace';

const SERVER_WORDS = new Map(
  COLLECTIONS.map((name) => [RECORD_KINDS[name].command.entityType, RECORD_KINDS[name].pulledAs]),
);

/** A phone that has sent all that it holds, and what the server's history says of that. */
async function openSentStore() {
  const store = await openPlannedStore();
  const { database, repository, revision, acknowledgement } = store;
  const run = createRun({ revision, acknowledgement });
  const photo = photoOf(run);
  await repository.saveRun(run);
  await repository.saveEvidence(photo);
  const renamed = { ...run, label: 'Windy' };
  await repository.saveRun(renamed);
  const heard = new Set<string>();
  const send = async () => {
    const outbox = await repository.listOutstandingOutbox(500);
    for (const { id, entityType, entityId } of outbox) {
      heard.add(id).add(`${SERVER_WORDS.get(entityType)}:${entityId}`);
      await repository.markOutboxDelivered(id);
    }
    return outbox.map(({ id }) => id);
  };
  const sent = await send();
  await repository.markMediaTransfer('evidence', photo.id, 'uploaded');
  /** What goes to the server after it was compared with the phone. */
  const queued = async (options?: { onlyChangeable: boolean }) => {
    await (await createLoadDevelopmentRepository(database, ACCOUNT)).queueUnheardRecords(heard, options);
    const outbox = await repository.listOutstandingOutbox(500);
    return outbox.map(({ entityType, payloadJson }) => [entityType, JSON.parse(payloadJson)]);
  };
  return { ...store, run, renamed, photo, heard, sent, queued };
}

test('a server that knows everything is told nothing', async () => {
  const { queued } = await openSentStore();
  expect(await queued()).toEqual([]);
});

test('what a server has lost of this phone goes to it again as it is now, once', async () => {
  const { renamed, heard, sent, queued } = await openSentStore();
  // Of the run it still has the first version.
  heard.delete(sent.at(-1)!);
  expect(await queued({ onlyChangeable: true })).toEqual([['run', renamed]]);
  expect(await queued()).toEqual([['run', renamed]]);
});

test('what may have changed since goes first, also where another phone changed it', async () => {
  const { repository, plan, photo, heard, queued } = await openSentStore();
  const canonicalCommandId = createDevelopmentId('outbox');
  const paused = { ...plan, status: 'paused' };
  await repository.noteShownCommands([...heard]);
  await repository.applyRemoteProjection('development_plan', paused, { canonicalCommandId });
  const localUri = 'file:///here/photo.jpg';
  const { id: recordId } = photo;
  const file = { accountId: ACCOUNT, recordType: 'evidence', recordId, contentHash: FILE_HASH } as const;
  await repository.saveMediaLocation({ ...file, localUri });
  heard.delete(`raw_observation:${recordId}`);
  expect(await queued({ onlyChangeable: true })).toEqual([['plan', paused]]);
  expect(await queued()).toEqual([
    ['plan', paused],
    ['evidence', photo],
  ]);
  expect(await repository.listPendingMediaTransfers()).toMatchObject([{ recordId, localUri }]);
});

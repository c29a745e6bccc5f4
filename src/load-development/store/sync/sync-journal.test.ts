/*
 * Drives the journal of pushes through a repository and reads the effects back from the queue. The
 * tests take a push through preparing, confirming and rejecting, repeat steps to show that nothing
 * happens twice, and then contradict what was written down. Others cover the order of the queue,
 * the snapshot captured together with it, and what a repository created anew on the same database
 * still knows. `openQueue` builds a push over the outstanding commands but leaves it to the test
 * to prepare it.
 */
import { expect, test } from 'vitest';
import { createRun } from '../../model/testing/plan-fixture';
import { createLoadDevelopmentRepository } from '../repository';
import { ACCOUNT } from '../testing/account';
import { openPlannedStore, queuedCommands } from '../testing/open-store';

/** A store whose commands are all about to be pushed. */
async function openQueue() {
  const store = await openPlannedStore();
  const { database, repository } = store;
  const ids = (await repository.listOutstandingOutbox()).map(({ id }) => id);
  const push = { transactionId: 'push-1', requestBodyJson: '{}', outboxIds: ids };
  // Reads the rows directly to show the attempts too: "in_flight 1" after the first preparation,
  // "in_flight 2" once refused commands have been prepared again.
  const states = () =>
    database
      .all('SELECT state, attempt_count FROM ld_outbox ORDER BY rowid')
      .map(({ state, attempt_count }) => `${state} ${attempt_count}`);
  return { ...store, ids, push, states };
}

test('commands go in the order in which they were queued, whatever the clock said', async () => {
  const { database, repository, revision, acknowledgement } = await openPlannedStore();
  // The commands queued so far now look later than the run saved next, so sorting by time would
  // put the run's command first.
  database.exec("UPDATE ld_outbox SET created_at = '2099-01-01T00:00:00.000Z'");
  await repository.saveRun(createRun({ revision, acknowledgement }));
  const operations = async () => (await repository.listOutbox()).map(({ operation }) => operation);
  expect(await operations()).toEqual(queuedCommands(database));
  const [first, second, third] = await repository.listOutbox();
  // Three commands leave the front of the queue in different ways. The one in flight and the one
  // failed until 2099 are held back, while the one whose time came in 2001 may go, so the list
  // starts at the third.
  await repository.markOutboxInFlight(first!.id);
  await repository.markOutboxFailed(second!.id, 'No answer', '2099-01-01');
  await repository.markOutboxFailed(third!.id, 'No answer', '2001-01-01');
  expect(await operations()).toEqual(queuedCommands(database).slice(2));
  // What is held back is still outstanding: five commands of the planned store and one for the
  // run.
  expect((await repository.listOutstandingOutbox(1000)).length).toBe(6);
  // A limit of 0 still gives one command.
  expect((await repository.listOutbox(0)).length).toBe(1);
});

test('a push is written down once, and confirmed once', async () => {
  const { repository, push, states } = await openQueue();
  const prepared = await repository.prepareSyncTransaction(push);
  expect(prepared).toMatchObject({ ...push, state: 'pending', confirmedAt: null });
  // The repeat returns the stored entry without marking the commands again, which is why the
  // attempts below stay at 1.
  expect(await repository.prepareSyncTransaction(push)).toEqual(prepared);
  expect(await repository.loadPendingSyncTransaction()).toEqual(prepared);
  expect(states()).toEqual(Array(5).fill('in_flight 1'));

  const confirmation = { ...push, receiptJson: '{"taken":true}' };
  await repository.confirmSyncTransaction(confirmation);
  await repository.confirmSyncTransaction(confirmation);
  expect(states()).toEqual(Array(5).fill('delivered 1'));
  expect(await repository.loadPendingSyncTransaction()).toBeNull();
  await expect(repository.confirmSyncTransaction({ ...push, receiptJson: '{}' })).rejects.toThrow(
    'A confirmed sync transaction cannot be assigned different receipt bytes.',
  );
  // The state is compared before the receipt, so a confirmed push can't be rejected whatever the
  // receipt says.
  await expect(repository.rejectSyncTransaction({ ...push, receiptJson: '{}' })).rejects.toThrow(
    'Only a pending sync transaction can be rejected.',
  );
});

test('what the server refused goes again, and a late yes is no delivery', async () => {
  const { repository, push, states } = await openQueue();
  await repository.prepareSyncTransaction(push);
  await repository.rejectSyncTransaction({ ...push, receiptJson: '{"taken":false}' });
  // Attempts are counted when commands are sent, not when they fail, so the refusal leaves the
  // count at 1.
  expect(states()).toEqual(Array(5).fill('failed 1'));
  expect((await repository.listOutbox())[0]?.lastError).toBe(
    'Server proved atomic rollback for transaction push-1.',
  );
  // The commands need a new transaction ID: preparing "push-1" again would find its ended entry
  // and send nothing.
  const again = { ...push, transactionId: 'push-2' };
  await repository.prepareSyncTransaction(again);
  // The late confirmation names the rejected entry. Were it accepted, commands now in flight with
  // "push-2" would be marked as delivered.
  await expect(repository.confirmSyncTransaction(push)).rejects.toThrow(
    'Only a pending sync transaction can be confirmed.',
  );
  expect(states()).toEqual(Array(5).fill('in_flight 2'));
});

test('refuses a push that isn’t the one written down', async () => {
  const { repository, ids, push } = await openQueue();
  // The third case holds one ID twice, since the space in front is trimmed before the IDs are
  // compared.
  const preparations: [push: Partial<typeof push>, refusal: string][] = [
    [{ transactionId: ' ' }, 'A durable sync transaction ID is required.'],
    [{ requestBodyJson: ' ' }, 'A durable sync transaction requires immutable request bytes.'],
    [{ outboxIds: [ids[0]!, ` ${ids[0]}`] }, 'must capture zero to 500 unique outbox IDs.'],
    [{ outboxIds: ['unknown'] }, 'can only capture active outbox IDs belonging to this account.'],
  ];
  for (const [change, refusal] of preparations) {
    await expect(repository.prepareSyncTransaction({ ...push, ...change })).rejects.toThrow(refusal);
  }
  // This succeeds under the same ID because the refused preparations left no entry behind.
  await repository.prepareSyncTransaction(push);
  // Each attempt departs from the written push in one point. Reversing the IDs is enough, as their
  // order belongs to the entry.
  const later: [attempt: Promise<unknown>, refusal: string][] = [
    [
      repository.prepareSyncTransaction({ ...push, transactionId: 'push-2' }),
      'Another durable sync transaction is still pending for this account.',
    ],
    [
      repository.prepareSyncTransaction({ ...push, requestBodyJson: '[]' }),
      'cannot be reused with different request bytes or outbox IDs.',
    ],
    [
      repository.confirmSyncTransaction({ ...push, transactionId: 'push-2' }),
      'This durable sync transaction does not belong to the authenticated account.',
    ],
    [
      repository.confirmSyncTransaction({ ...push, outboxIds: [...ids].reverse() }),
      "Server receipts do not match this transaction's captured outbox IDs.",
    ],
  ];
  for (const [attempt, refusal] of later) await expect(attempt).rejects.toThrow(refusal);
  // One command is settled outside the journal, and the confirmation then fails for the whole
  // push.
  await repository.markOutboxDelivered(ids[0]!);
  await expect(repository.confirmSyncTransaction(push)).rejects.toThrow(
    'Captured outbox work changed before its server receipt could be confirmed.',
  );
});

test('records and commands are captured at one moment', async () => {
  const { repository, revision, acknowledgement } = await openQueue();
  // The save isn't awaited yet, so the captures are requested while it may still be running.
  const saved = repository.saveRun(createRun({ revision, acknowledgement }));
  const captures = Array.from({ length: 5 }, () => repository.captureSyncSnapshot());
  await saved;
  for (const { snapshot, outbox } of await Promise.all(captures)) {
    // A capture may fall before or after the save. Both counts are then 0 or both are 1; a run
    // without its command, or the reverse, would mean that the two were read at different moments.
    const announced = outbox.filter(({ operation }) => operation === 'create_test_run');
    expect(announced).toHaveLength(snapshot.runs.length);
  }
});

test('the queue is read on from behind a command, and the last push is remembered', async () => {
  const { database, repository, ids, push, revision, acknowledgement } = await openQueue();
  const after = async (id: string | null) =>
    (await repository.captureSyncSnapshot(2, id)).outbox.map((command) => command.id);
  // Five commands are read two at a time: from the front, from behind the second, and from behind
  // the last, where nothing is left.
  expect([await after(null), await after(ids[1]!), await after(ids.at(-1)!)]).toEqual([
    ids.slice(0, 2),
    ids.slice(2, 4),
    [],
  ]);
  const restarted = () => createLoadDevelopmentRepository(database, ACCOUNT);
  expect(await (await restarted()).lastConfirmedCommand()).toBeNull();
  const run = createRun({ revision, acknowledgement });
  await repository.saveRun(run);
  const [command] = await repository.listOutstandingOutbox(500).then((queue) => queue.slice(-1));
  // The bodies carry the two members that `lastConfirmedCommand` extracts from the first command.
  const bodies = [ids[0]!, command!.id].map((commandId) =>
    JSON.stringify({ commands: [{ commandId, scope: { workspaceId: 'workspace' } }] }),
  );
  await repository.prepareSyncTransaction({ ...push, requestBodyJson: bodies[0]! });
  await repository.confirmSyncTransaction(push);
  // The clock was set back meanwhile.
  const next = { transactionId: 'push-2', outboxIds: [command!.id], requestBodyJson: bodies[1]! };
  await repository.prepareSyncTransaction(next);
  // This confirmation is dated before the first one but must still win, so the last push can't be
  // found by its time.
  await repository.confirmSyncTransaction({ ...next, confirmedAt: '2001-01-01' });
  await repository.saveRun({ ...run, notes: 'Not sent yet' });
  const reopened = await restarted();
  expect(await reopened.lastConfirmedCommand()).toEqual({ commandId: command!.id, workspaceId: 'workspace' });
  // The run comes back without the note, as it was when its push was confirmed. An unknown ID is
  // left out of the map.
  expect(await reopened.listHeardRuns([run.id, 'unknown'])).toEqual(new Map([[run.id, run]]));
});

/*
 * Drives commit, heads and pull with phones that talk to a started server. A phone makes commands,
 * wraps them into a request and sends it; the tests then compare the receipts with what a pull
 * returns. Most of them read the cursor, the place in the account's log, to see whether anything
 * was written. One test keeps its data in a folder, so that a second server can go on from it.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { SyncCommand } from '../../src/load-development/commands/envelope';
import { createDevelopmentId } from '../../src/load-development/model/values/ids';
import type { AtomicSyncRequest } from '../../src/load-development/sync/pass/protocol';
import { startServer, startServerWithOwner } from '../testing';
import { openBarePhone, ROLLED_BACK } from './testing';

/**
 * Notes share this one plan, so each committed note raises the same version by one.
 */
const PLAN = createDevelopmentId('plan');
const note = (text: string) => ['record_note', { planId: PLAN, text }] as const;

test('what one phone commits the other pulls, verbatim and in the order of the log', async () => {
  const server = await startServerWithOwner();
  // Two devices of one account, which therefore share a log.
  const [first, second] = [
    await openBarePhone(server, server.owner),
    await openBarePhone(server, server.owner),
  ];
  // Quotes, an emoji, a NUL and half a surrogate pair are what a detour over plain UTF-8 text
  // would spoil; the lone half survives only as a JSON escape. The empty text must not pass for a
  // missing one.
  const commands = ['1.50', 'ümlaut "\ud83c\udfaf" \0 \ud800', ''].map((text) =>
    first.command(...note(text)),
  );
  const receipt = await first.commit(...commands);
  const later = second.command('record_setup', {});
  await second.commit(later);

  // Places in the log and versions of the plan agree here only because every command so far
  // belongs to the same plan.
  expect(receipt.receipts.map(({ cursor, committedVersion }) => [cursor, committedVersion])).toEqual([
    [1, 1],
    [2, 2],
    [3, 3],
  ]);
  // Three commands on one plan give a single head, with the last version.
  expect(receipt.heads).toEqual([{ aggregateType: 'plan', aggregateId: PLAN, version: 3 }]);
  // The pull starts at the beginning, so the second phone also gets its own command back, at place
  // 4.
  const page = await second.pull();
  expect(page).toMatchObject({ nextCursor: 4, hasMore: false });
  expect(page.changes.map(({ payload }) => payload.command)).toEqual([...commands, later]);
});

test('a commit is kept whole or not at all, and its refusal says so by name', async () => {
  const server = await startServerWithOwner();
  const phone = await openBarePhone(server, server.owner);
  const kept = phone.command(...note('kept'));
  await phone.commit(kept);
  // Its expected version is taken now, at 1. The commit on the next line moves the plan to 2,
  // which makes this request outdated.
  const late = await phone.requestOf([phone.command(...note('late'))]);
  await phone.commit(phone.command(...note('faster')));

  const request = async (...commands: SyncCommand[]) => phone.requestOf(commands);
  // This valid command goes first in most requests below. Were a refused commit kept in part, it
  // would turn up in the log.
  const good = phone.command(...note('good'));
  // The cast lets members through that the type forbids, such as an extra one or a time that isn't
  // a time.
  const changed = (members: object) => ({ ...phone.command(...note('bad')), ...members }) as SyncCommand;
  // Each request has one thing wrong with it, beside the code that must name it. The conflict of
  // commands uses the ID of the kept command with another text.
  const cases: [string, AtomicSyncRequest][] = [
    ['version_conflict', late],
    ['command_conflict', await request(good, { ...kept, payload: { planId: PLAN, text: 'other' } })],
    ['commit_invalid', await request(good, changed({ extra: 1 }))],
    ['commit_invalid', await request(good, changed({ occurredAt: 'Saturday' }))],
    ['commit_invalid', await request(good, changed({ scope: { ...phone.scope, rifleId: PLAN } }))],
    ['commit_invalid', await request(good, phone.command('accept_load_from_decision', { planId: PLAN }))],
    ['commit_invalid', { ...(await request(good)), expectedVersions: [] }],
    ['commit_invalid', { ...(await request(good)), expectedVersions: Array(501).fill({}) }],
    ['commit_invalid', { ...(await request(good)), commands: [] }],
    ['workspace_unknown', await request(changed({ scope: { ...phone.scope, workspaceId: PLAN } }))],
    ['device_unknown', { ...(await request(good)), deviceId: PLAN }],
  ];
  for (const [code, sent] of cases) {
    const { transactionId } = sent;
    const details = { atomicOutcome: 'rolled_back', transactionId };
    // The second argument is printed on a failure, so that it shows which of the requests it was.
    await expect(phone.send(sent), JSON.stringify(sent)).rejects.toMatchObject({ code, details });
  }
  // Such a body is refused while it is read, yet the refusal must still name the transaction. The
  // route has the ID from the Idempotency-Key header.
  const tooLarge = await request(phone.command(...note('o'.repeat(750_000))));
  await expect(phone.send(tooLarge)).rejects.toMatchObject({
    status: 413,
    details: { transactionId: tooLarge.transactionId },
  });
  // Only "kept" and "faster" are in the log after all the refusals.
  expect((await phone.pull()).nextCursor).toBe(2);
});

test('nobody asks for more changes at once than a commit holds', async () => {
  const server = await startServerWithOwner();
  const { api } = await openBarePhone(server, server.owner);
  const ask = (body: object) => api('/v1/load-development/sync/heads', { method: 'POST', body });
  // Blank entries will do, as the length of a list is checked before its entries are looked at:
  // 501 is refused and 500 is the most that passes.
  for (const name of ['aggregates', 'commandIds']) {
    await expect(ask({ [name]: Array(501).fill('') })).rejects.toMatchObject({ status: 400 });
    expect(await ask({ [name]: Array(500).fill('') })).toMatchObject({ heads: expect.any(Array) });
  }
});

test('a commit whose reply was lost gets that reply, also from a server that was started again', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'commits-'));
  onTestFinished(() => rmSync(dataFolder, { recursive: true }));
  const before = await startServerWithOwner({ dataFolder });
  const phone = await openBarePhone(before, before.owner);
  const command = phone.command(...note('once'));
  const request = await phone.requestOf([command]);
  // The server does the work of the next commit, but the phone never hears of it.
  before.server.faults.next('POST /load-development/sync/commit', { kind: 'lose-reply' });
  await expect(phone.send(request)).rejects.toThrow('could not be reached');
  // This moves the plan to version 2 before the restart. A reply that was worked out anew would
  // then differ from the first one.
  await phone.commit(phone.command(...note('another')));
  await before.stop();

  const after = startServer({ dataFolder });
  const another = await openBarePhone(after, before.owner);
  // Goes past the phone and returns the raw text, so that replies can be compared character by
  // character. The key is always that of the lost commit, whatever the body is.
  const replyTo = async (body: object) => {
    const { body: session } = await after.ask('GET /auth/load-development-session', undefined, before.owner);
    const headers = {
      Authorization: `Bearer ${session.accessToken}`,
      'Idempotency-Key': request.transactionId,
    };
    const address = '/api/v1/load-development/sync/commit';
    const reply = await after.server.request(address, {
      method: 'POST',
      headers,
      body: JSON.stringify(body),
    });
    return reply.text();
  };
  const reply = await replyTo(request);
  // Version 1 is what the plan had at the time of the commit, though it stands at 2 by now.
  expect(JSON.parse(reply).heads[0].version).toBe(1);
  // Even an empty body gets the reply, which shows that the key alone finds it.
  expect(await replyTo({})).toBe(reply);

  // The phone's backup was put on another one, which sends the same change under its own name.
  const { deviceId } = another.command(...note(''));
  // The command keeps its ID and differs only in the device. It gets its old receipt instead of a
  // conflict, and the log stays at 2.
  const again = await another.commit({ ...command, deviceId });
  expect(again.receipts).toEqual(JSON.parse(reply).receipts);
  expect((await another.pull()).nextCursor).toBe(2);
});

test('pages are short enough for a weak signal, and tell of a server that was set back', async () => {
  const server = await startServerWithOwner();
  const phone = await openBarePhone(server, server.owner);
  // Each command is more than half a page long: the first leaves room for a second, and the second
  // uses the page up.
  for (let i = 0; i < 3; i += 1) await phone.commit(phone.command(...note('o'.repeat(600_000))));
  expect(await phone.pull()).toMatchObject({ nextCursor: 2, hasMore: true, changes: [{}, {}] });
  expect(await phone.pull(0, 1)).toMatchObject({ nextCursor: 1, hasMore: true, changes: [{}] });
  expect(await phone.pull(2)).toMatchObject({ nextCursor: 3, hasMore: false, changes: [{}] });
  // A cursor of 9 lies behind the end of this log, so the reply sets the phone back to 3.
  expect(await phone.pull(9)).toEqual({ nextCursor: 3, hasMore: false, changes: [] });
});

test('an account meets nothing of another one', async () => {
  const server = await startServerWithOwner();
  const friend = await openBarePhone(server, await server.addMember('friend@example.com'));
  const owner = await openBarePhone(server, server.owner);
  const secret = owner.command(...note('secret'));
  await owner.commit(secret);

  // The friend's log still ends at 0 after the owner's commit, because places are counted for each
  // account.
  expect(await friend.pull()).toEqual({ nextCursor: 0, hasMore: false, changes: [] });
  const { scope } = owner;
  const body = { workspaceId: scope.workspaceId, aggregates: [], commandIds: [secret.commandId] };
  // Another account's command looks just like one that never existed; the workspace ID is merely
  // the one that was asked about.
  expect(await friend.api('/v1/load-development/sync/heads', { method: 'POST', body })).toEqual({
    workspaceId: scope.workspaceId,
    heads: [],
    commandStatuses: [{ commandId: secret.commandId, status: 'unknown' }],
  });
  // A command of the friend's own, but aimed at the owner's workspace.
  await expect(friend.commit({ ...friend.command(...note('theirs')), scope })).rejects.toMatchObject({
    code: 'workspace_unknown',
  });
});

test('a refusal on purpose looks like a true one', async () => {
  const server = await startServerWithOwner();
  const phone = await openBarePhone(server, server.owner);
  const request = await phone.requestOf([phone.command(...note('slow'))]);
  // The fault strikes one commit only, and the request is sent again unchanged below.
  server.server.faults.next('/load-development/sync/commit', ROLLED_BACK);
  await expect(phone.send(request)).rejects.toMatchObject({
    status: 409,
    details: { atomicOutcome: 'rolled_back', transactionId: request.transactionId },
  });
  // Version 1 shows that the refused attempt wrote nothing and that its transaction ID could be
  // used again.
  expect((await phone.send(request)).heads[0]?.version).toBe(1);
});

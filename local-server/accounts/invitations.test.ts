/*
 * Tests who may use the invitation routes and whether a table from an older server still works.
 * The first test sends requests to a whole server. The second builds the old table by hand and
 * opens the stores directly on it, with a fixed clock.
 */
import { randomBytes } from 'node:crypto';
import { expect, onTestFinished, test } from 'vitest';
import { nodeDatabases } from '../../src/platform/database.node';
import { OWNER, startServerWithOwner } from '../testing';
import { openAccounts } from './accounts';
import { openInvitations } from './invitations';

test('only the owner sees and changes the register', async () => {
  const { ask, owner, addMember } = await startServerWithOwner();
  const member = await addMember('friend@example.com');
  const { body } = await ask('GET /invites', undefined, owner);
  // Adding the member has left an invitation in the list, so the paths name a real one and the 403
  // can't be mistaken for a missing id.
  const path = `/invites/${body.invitations[0].id}`;
  for (const request of ['GET /invites', `POST ${path}/reissue`, `POST ${path}/revoke`]) {
    expect(await ask(request, undefined, member)).toMatchObject({ status: 403 });
  }
  for (const email of ['friend@example.com', OWNER.email]) {
    expect(await ask('POST /invites', { email }, owner)).toMatchObject({ status: 409 });
  }
  expect(await ask('POST /invites/other/reissue', {}, owner)).toMatchObject({ status: 404 });
});

test('goes on with the invitations of an older server', () => {
  const database = nodeDatabases('').open(':memory:');
  onTestFinished(() => database.close());
  // The old table lacks the four later columns, which `openInvitations` has to add before its
  // statements can name them.
  database.exec(`CREATE TABLE invitations (id TEXT PRIMARY KEY, email TEXT NOT NULL UNIQUE, code_digest TEXT NOT NULL,
    created_at TEXT NOT NULL, expires_at TEXT NOT NULL, accepted_at TEXT, accepted_by TEXT)`);
  // Serves as both the start and the end, a month before the store's clock, so the invitation has
  // expired. With no `updated_at` in the old row, the creation time stands in for it.
  const made = '2026-05-01T06:00:00.000Z';
  database.run(`INSERT INTO invitations VALUES ('one', 'friend@example.com', '', ?, ?, NULL, NULL)`, [
    made,
    made,
  ]);
  const store = { database, now: () => Date.parse('2026-06-01T06:00:00.000Z'), random: randomBytes };
  // Needed first, because the invitations are read with a join on the accounts table.
  openAccounts(store);
  const invitations = openInvitations(store);
  expect(invitations.list()).toMatchObject([{ id: 'one', status: 'expired', updatedAt: made }]);
  // The old row is used again under its id with a new code and a new end, which makes it active.
  expect(invitations.create('friend@example.com').invitation).toMatchObject({ id: 'one', status: 'active' });
});

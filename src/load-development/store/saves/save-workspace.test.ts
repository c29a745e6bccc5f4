/*
 * Checks how a workspace gets its scope and what becomes of the command that was queued when it
 * was created. The helper saves a profile and then forces that command into a given state, as if
 * the server had or hadn't been reached. The tests compare the profile that comes back, its date
 * and the queue as lines of text, and go through the refusals.
 */
import { expect, test } from 'vitest';
import { createWorkspace } from '../../model/testing/plan-fixture';
import { createLoadDevelopmentRepository } from '../repository';
import { ACCOUNT } from '../testing/account';
import { emptyDatabase } from '../testing/open-store';
import { scope } from '../testing/whole-workspace';

const at = (seconds: number) => `2026-05-01T10:00:${String(seconds).padStart(2, '0')}.000Z`;

/** A workspace whose first command is in this state. */
async function openWorkspace(state = 'pending', attempts = 0) {
  const database = emptyDatabase();
  const repository = await createLoadDevelopmentRepository(database, ACCOUNT);
  const profile = { ...createWorkspace(), updatedAt: at(0) };
  await repository.saveProfile(profile);
  // Rewrites every command in the outbox, which is enough here as the database is new and holds
  // only the one from saving the profile. Its date of 10:00:05 is later than the profile's
  // 10:00:00, which matters to the test of dates.
  database.run('UPDATE ld_outbox SET state = ?, attempt_count = ?, created_at = ?', [state, attempts, at(5)]);
  const commands = () =>
    database
      .all(
        `SELECT operation, state, json_extract(payload_json, '$.canonicalScope') IS NOT NULL AS scoped
          FROM ld_outbox ORDER BY rowid`,
      )
      .map((row) => `${row.operation} ${row.state} ${row.scoped ? 'with' : 'without'} scope`);
  return { repository, profile, commands };
}

const CREATE = 'create_rifle_projectile_profile';
const RECONCILE = 'reconcile_rifle_projectile_profile pending with scope';

// An untried command gets the scope in place, so no second one is needed. One that failed after an
// attempt is superseded and followed by a new command. One that was delivered keeps its state, as
// it is finished, but is followed by a new command too.
test.each([
  ['pending', 0, [`${CREATE} pending with scope`]],
  ['failed', 1, [`${CREATE} superseded without scope`, RECONCILE]],
  ['delivered', 1, [`${CREATE} delivered without scope`, RECONCILE]],
])(
  "the server hears of a workspace's scope once, after a command that is %s",
  async (state, attempts, queue) => {
    const { repository, profile, commands } = await openWorkspace(state, attempts);
    const scoped = await repository.reconcileProfileCanonicalScope(profile, scope, at(9));
    expect(scoped).toEqual({ ...profile, canonicalScope: scope, updatedAt: at(9) });
    expect(commands()).toEqual(queue);
    // The second call asks for 10:00:20 and still gets the profile dated 10:00:09: a scope that is
    // attached already neither moves the date nor queues anything.
    expect(await repository.reconcileProfileCanonicalScope(profile, scope, at(20))).toEqual(scoped);
    expect(commands()).toEqual(queue);
    expect((await repository.loadSnapshot()).profiles).toEqual([scoped]);
    const other = { ...scope, rifleId: 'rifle-2' };
    await expect(repository.reconcileProfileCanonicalScope(profile, other)).rejects.toThrow(
      'Canonical profile scope cannot be reassigned after reconciliation.',
    );
  },
);

// The wanted time is 10:00:03, but the command in flight was created at 10:00:05, so the date
// becomes one millisecond more than that.
test('a workspace with its scope is dated after all that the server may have seen of it', async () => {
  const { repository, profile } = await openWorkspace('in_flight');
  const { updatedAt } = await repository.reconcileProfileCanonicalScope(profile, scope, at(3));
  expect(updatedAt).toBe('2026-05-01T10:00:05.001Z');
});

test('a scope is given only to the stored workspace of its owner', async () => {
  const { repository, profile } = await openWorkspace();
  // Each attempt breaks one rule and keeps the others, so that its own refusal is the one that
  // shows. The last gets as far as the reckoning of dates, where “noon” can't be parsed.
  const refused: [attempt: Promise<unknown>, refusal: string][] = [
    [
      repository.reconcileProfileCanonicalScope(profile, { ...scope, ownerUserId: 'account-2' }),
      'Canonical profile scope cannot cross the verified account boundary.',
    ],
    [
      repository.reconcileProfileCanonicalScope({ ...profile, id: 'missing' }, scope),
      'Canonical scope cannot be attached to a missing rifle/projectile profile.',
    ],
    [
      repository.reconcileProfileCanonicalScope({ ...profile, scopeFingerprint: 'other' }, scope),
      'Canonical scope reconciliation cannot change profile identity or rifle/projectile ownership.',
    ],
    [
      repository.reconcileProfileCanonicalScope(profile, scope, 'noon'),
      'Canonical scope reconciliation requires valid profile timestamps.',
    ],
  ];
  for (const [attempt, refusal] of refused) await expect(attempt).rejects.toThrow(refusal);
});

/*
 * Checks that a plan commit ends with a known outcome despite refusals, retries, restarts and a
 * second connection. The store tests begin with a database that already holds one plan, branch and
 * revision. An interruption is imitated by writing down the intent without running the commit,
 * then opening a new repository on the same database. Snapshots, queued commands and later writes
 * show what became of it. The last test needs no store and feeds altered identities to the parser.
 */
import { expect, test } from 'vitest';
import { reviseDevelopmentPlan } from '../../model/plans/plans';
import type { PlanBundle } from '../plan-commits/plan-bundles';
import { createLoadDevelopmentRepository } from '../repository';
import { storeConnection } from '../tables/handle';
import { ACCOUNT } from '../testing/account';
import { openPlannedStore, queuedCommands } from '../testing/open-store';
import {
  type LoadDevelopmentCommitIdentity,
  LoadDevelopmentCommitNotAppliedError,
  LoadDevelopmentCommitOutcomeUnknownError,
  parseLoadDevelopmentCommitIdentity,
  planCommitIdentity,
} from './commit-identity';
import { PlanCommits } from './plan-commits';

type Store = Awaited<ReturnType<typeof openPlannedStore>>;

/**
 * Gives a successor of the stored revision on the same branch. Different titles make bundles that
 * compete with each other.
 */
const revise = ({ plan, branch, revision }: PlanBundle, title = 'Second look'): PlanBundle => ({
  ...reviseDevelopmentPlan({ plan, current: revision, patch: { title }, changeReason: 'Again' }),
  branch,
});

/**
 * Has to describe the same content as the identity that savePlanBundle builds; otherwise a retry
 * would count as a different commit and be refused.
 */
const identityOf = ({ plan, branch, revision }: PlanBundle) =>
  planCommitIdentity(
    ACCOUNT,
    revision.id,
    [
      { table: 'ld_revisions', id: revision.id, value: revision },
      { table: 'ld_plans', id: plan.id, value: plan },
      { table: 'ld_branches', id: branch.id, value: branch },
    ],
    { expectRevisionOutbox: true },
  );

/** Starts the app again after it ended in the middle of the commit. */
async function restartDuring(store: Store, bundle: PlanBundle) {
  const { database } = store;
  // Leaves only the intent row and doesn't touch the record tables, so the caller decides
  // beforehand whether the bundle is stored.
  await new PlanCommits(storeConnection(database, ACCOUNT)).retainDurableCommitIntent(identityOf(bundle));
  return createLoadDevelopmentRepository(database, ACCOUNT);
}

test('another revision under a stored id is refused, and the store goes on', async () => {
  const store = await openPlannedStore();
  const { database, repository, plan, branch, revision } = store;
  // Keeps the ID but changes the title. The write rule throws inside the transaction, and the
  // failure comes back as the cause of an error saying that nothing was applied.
  const commit = repository.savePlanBundle({ plan, branch, revision: { ...revision, title: 'Changed' } });
  await expect(commit).rejects.toThrow(LoadDevelopmentCommitNotAppliedError);
  await expect(commit).rejects.toMatchObject({
    cause: { message: `Immutable ld_revisions record ${revision.id} cannot be changed.` },
  });
  // Succeeds only if the refused commit was struck out; an intent left behind would block this one
  // as unresolved.
  await repository.savePlanBundle(revise(store));
  const restarted = await createLoadDevelopmentRepository(database, ACCOUNT);
  expect((await restarted.loadSnapshot()).revisions.map(({ title }) => title)).toEqual([
    'Find the charge',
    'Second look',
  ]);
});

test("another account's plan is refused before anything is written down", async () => {
  const store = await openPlannedStore();
  const bundle = revise(store);
  // Plan and profile still match, so the scope check passes and the refusal comes from the owner
  // check, which runs before the intent is stored.
  const foreign = { ...bundle, branch: { ...bundle.branch, accountId: 'account-2' } };
  await expect(store.repository.savePlanBundle(foreign)).rejects.toThrow(
    'Plan branch cannot be written across account boundaries.',
  );
  expect(store.database.all('SELECT * FROM ld_local_commit_intents')).toEqual([]);
});

test('a commit that is tried again writes nothing more', async () => {
  const store = await openPlannedStore();
  const commands = queuedCommands(store.database);
  // The store carries the plan, branch and revision that it was opened with, so it serves as a
  // bundle that is already saved.
  await store.repository.savePlanBundle(store);
  expect(queuedCommands(store.database)).toEqual(commands);
});

test('after an interrupted commit nothing is written until its outcome is known', async () => {
  const store = await openPlannedStore();
  const [bundle, other] = [revise(store), revise(store, 'Another')];
  const repository = await restartDuring(store, bundle);
  // An ordinary save is refused while the doubt lasts, and so is a different bundle, with a
  // message that names both operations.
  await expect(repository.savePlan(store.plan)).rejects.toThrow(
    `Load Development operation ${bundle.revision.id} has an unknown local commit outcome. Do not retry with a new ID.`,
  );
  await expect(repository.savePlanBundle(other)).rejects.toThrow(
    `Load Development operation ${bundle.revision.id} is still unresolved. Reconcile that exact ID and content before starting ${other.revision.id}.`,
  );
  // Loading settles the doubt: the interrupted revision isn't in the tables, so its intent is
  // struck out and the other bundle may follow.
  expect((await repository.loadSnapshot()).revisions).toEqual([store.revision]);
  await repository.savePlanBundle(other);
});

test.each([
  ['stored', true],
  ['not stored', false],
])('an interrupted commit that was %s can be tried again under its own id', async (_, wasStored) => {
  const store = await openPlannedStore();
  const bundle = revise(store);
  if (wasStored) await store.repository.savePlanBundle(bundle);
  const repository = await restartDuring(store, bundle);
  // If the bundle was stored, settling finds it and the work is skipped. If not, the intent is
  // cleared and the commit runs from the start.
  await repository.savePlanBundle(bundle);
  expect((await repository.loadSnapshot()).plans).toEqual([bundle.plan]);
  // One command comes from opening the store and one from the bundle. Three would mean that the
  // retry had written it twice.
  expect(queuedCommands(store.database).filter((command) => command === 'create_plan_revision')).toHaveLength(
    2,
  );
});

test('what no commit can be read from keeps nobody from the other records', async () => {
  const store = await openPlannedStore();
  // An empty object can't be parsed as an identity, so the row is deleted on opening instead of
  // blocking the save below.
  store.database.run("INSERT INTO ld_local_commit_intents VALUES (?, 'x', '{}', '')", [ACCOUNT]);
  const repository = await createLoadDevelopmentRepository(store.database, ACCOUNT);
  await repository.savePlan(store.plan);
});

test('a commit that another connection has settled is in no doubt, whatever became of its plan', async () => {
  const store = await openPlannedStore();
  const bundle = revise(store);
  const waiting = await restartDuring(store, bundle);
  const other = await createLoadDevelopmentRepository(store.database, ACCOUNT);
  // Both repositories found the same intent. This one settles it as not applied and deletes the
  // row, while the waiting one still holds the commit in memory.
  await other.loadSnapshot();
  await other.savePlanBundle(bundle);
  const paused = { ...bundle.plan, status: 'paused' as const };
  await other.savePlan(paused);
  // The paused plan no longer matches the held commit, so comparing content can't confirm it. That
  // the intent row is gone shows that the commit was settled elsewhere.
  expect((await waiting.loadSnapshot()).plans).toEqual([paused]);
  await waiting.savePlan(bundle.plan);
});

test('a commit that left half of itself stays in doubt', async () => {
  const store = await openPlannedStore();
  const bundle = revise(store);
  await store.repository.savePlanBundle(bundle);
  // The revision stays without its command, which is neither a full commit nor none. Here the
  // intent is still written down, so the doubt can't be resolved as in the test before.
  store.database.run("DELETE FROM ld_outbox WHERE operation = 'create_plan_revision'");
  const repository = await restartDuring(store, bundle);
  await expect(repository.loadSnapshot()).rejects.toThrow(LoadDevelopmentCommitOutcomeUnknownError);
});

/**
 * The members are spread last, so that a case can replace the account inside the payload.
 */
const record = (table: string, id: string, members = {}) => ({
  table,
  id,
  payloadJson: JSON.stringify({ accountId: ACCOUNT, id, ...members }),
});
const revision = record('ld_revisions', 'r');
const plan = record('ld_plans', 'p');
const outbox = {
  entityType: 'revision',
  entityId: 'r',
  operation: 'create_plan_revision',
  payloadJson: revision.payloadJson,
};
const deletedDraft = { planId: 'p', baseRevisionId: 'b', sequence: 1 };

// Each case replaces members of a valid identity and gives the end of the expected message. A
// trailing space in the account is refused, not trimmed, and the revision has to come first and
// only once.
test.each<[Partial<Record<keyof LoadDevelopmentCommitIdentity, unknown>>, string]>([
  [{ accountId: `${ACCOUNT} ` }, 'identity crossed its account or operation boundary.'],
  [{ records: [] }, 'identity has an invalid record set.'],
  [{ records: [{ ...revision, table: 'ld_runs' }] }, 'record is invalid.'],
  [
    { records: [record('ld_revisions', 'r', { accountId: 'account-2' })] },
    'payload crossed its account or record identity boundary.',
  ],
  [{ records: [plan, revision] }, 'identity has an invalid immutable revision anchor.'],
  [{ records: [revision, revision] }, 'identity has an invalid immutable revision anchor.'],
  [{ outbox: null }, 'outbox identity is invalid.'],
  [{ outbox: { ...outbox, payloadJson: '{}' } }, 'outbox identity does not match its revision.'],
  [{ deletedDraft: { ...deletedDraft, sequence: 1.5 } }, 'draft identity is invalid.'],
  [{ deletedDraft: { ...deletedDraft, planId: 'q' } }, 'draft does not match its plan record.'],
])('refuses a retained commit with %j', (members, fault) => {
  const identity = { accountId: ACCOUNT, operationId: 'r', records: [revision, plan], outbox, deletedDraft };
  // Proves that the unaltered identity is accepted, so that the error below can only come from the
  // replaced member.
  expect(parseLoadDevelopmentCommitIdentity(identity, ACCOUNT)).toEqual(identity);
  const parse = () => parseLoadDevelopmentCommitIdentity({ ...identity, ...members }, ACCOUNT);
  expect(parse).toThrow(`Stored local commit ${fault}`);
});

/*
 * Measures the load-development repository on an in-memory database. The cases share one store,
 * filled through fullStore by whichever case asks first, and some of them write to it, so a later
 * case finds the runs and plans that earlier ones saved. Cases that need an empty store open a
 * database of their own and take only the account from the shared one.
 */
import { createRun } from '../../src/load-development/model/testing/plan-fixture';
import { createDevelopmentId } from '../../src/load-development/model/values/ids';
import { createLoadDevelopmentRepository } from '../../src/load-development/store/repository';
import { fullAccount, withShots } from '../../src/load-development/store/testing/full-account';
import { createReadyBundle } from '../../src/load-development/store/testing/ready-plan';
import { nodeDatabases } from '../../src/platform/database.node';
import type { BenchCase } from '../harness';

const ACCOUNT = 'account-1';
const database = nodeDatabases('').open(':memory:');
/**
 * Makes a new repository over the same database, so it finds the stored rows but has taken no
 * snapshot itself.
 */
const open = () => createLoadDevelopmentRepository(database, ACCOUNT);

/** 5 workspaces, 50 plans, 500 revisions, 300 runs and 20,100 pieces of evidence. */
async function fillStore() {
  const account = fullAccount(ACCOUNT);
  const repository = await open();
  await repository.restoreCanonicalOwnerSnapshotAtomic(account);
  // The shared repository has read its rows once before a case gets it, which makes the next
  // snapshot its second.
  await repository.loadSnapshot();
  const [profile, acknowledgement] = [account.profiles[0]!, account.safetyAcknowledgements[0]!];
  return { account, repository, profile, acknowledgement, revision: account.revisions[0]! };
}

/** Filled when the first case asks for it, which the median leaves out. */
let filled: ReturnType<typeof fillStore> | null = null;
function fullStore() {
  // Keeps the promise and not its result, so callers that arrive during the filling wait for the
  // same one.
  filled ??= fillStore();
  return filled;
}

/** As another phone sends them: 300 saves of one run, each with a shot more, up to 50. */
async function pullSaves() {
  const { repository, ...plan } = await fullStore();
  const run = withShots(createRun(plan), 50);
  for (let save = 0; save < 300; save += 1) {
    // Saves 0 to 4 give 1 shot, save 5 gives 2, and from save 245 on it stays at 50. The limit
    // cuts the shots of each point separately.
    const shots = Math.min(50, 1 + Math.floor(save / 5));
    const results = run.results.map((result) => ({ ...result, shots: result.shots.slice(0, shots) }));
    // The note changes with every save, so two versions differ even where their shots are the
    // same.
    const version = { ...run, results, notes: `Save ${save}` };
    await repository.applyRemoteProjection('test_run', version, {
      canonicalCommandId: createDevelopmentId('outbox'),
    });
  }
}

export const cases: BenchCase[] = [
  {
    name: 'a full load-development store opened',
    async run() {
      await fullStore();
      await open();
    },
  },
  {
    name: 'its first snapshot',
    async run() {
      await fullStore();
      await (await open()).loadSnapshot();
    },
  },
  {
    name: 'its second snapshot, nothing changed',
    run: async () => (await fullStore()).repository.loadSnapshot(),
  },
  {
    name: 'all of it restored in an empty store',
    async run() {
      const { account } = await fullStore();
      // A second in-memory database with every call, or the restore would meet the records of the
      // shared store or of the call before.
      const empty = await createLoadDevelopmentRepository(nodeDatabases('').open(':memory:'), ACCOUNT);
      await empty.restoreCanonicalOwnerSnapshotAtomic(account);
    },
  },
  {
    name: 'a run with 67 new shots saved there, and a snapshot',
    async run() {
      const { repository, ...plan } = await fullStore();
      await repository.saveRun(withShots(createRun(plan), 67));
      await repository.loadSnapshot();
    },
  },
  {
    name: 'a new plan committed there',
    async run() {
      const { repository, profile, acknowledgement } = await fullStore();
      await repository.savePlanBundle(createReadyBundle(profile, acknowledgement));
    },
  },
  { name: '300 saves of a run with 50 shots pulled there', run: pullSaves },
  {
    name: 'all of it queued again for a server that has lost it',
    async run() {
      const { account } = await fullStore();
      const other = await createLoadDevelopmentRepository(nodeDatabases('').open(':memory:'), ACCOUNT);
      await other.restoreCanonicalOwnerSnapshotAtomic(account);
      // The empty set says that the server has heard of none of these records.
      await other.queueUnheardRecords(new Set());
    },
  },
];

import { createRun } from '../../src/load-development/model/testing/plan-fixture';
import { createLoadDevelopmentRepository } from '../../src/load-development/store/repository';
import { fullAccount, withShots } from '../../src/load-development/store/testing/full-account';
import { createReadyBundle } from '../../src/load-development/store/testing/ready-plan';
import { nodeDatabases } from '../../src/platform/database.node';
import type { BenchCase } from '../harness';

const ACCOUNT = 'account-1';
const database = nodeDatabases('').open(':memory:');
const open = () => createLoadDevelopmentRepository(database, ACCOUNT);

/** 5 workspaces, 50 plans, 500 revisions, 300 runs and 20,100 pieces of evidence. */
async function fillStore() {
  const account = fullAccount(ACCOUNT);
  const repository = await open();
  await repository.restoreCanonicalOwnerSnapshotAtomic(account);
  await repository.loadSnapshot();
  const [profile, acknowledgement] = [account.profiles[0]!, account.safetyAcknowledgements[0]!];
  return { account, repository, profile, acknowledgement, revision: account.revisions[0]! };
}

/** Filled when the first case asks for it, which the median leaves out. */
let filled: ReturnType<typeof fillStore> | null = null;
function fullStore() {
  filled ??= fillStore();
  return filled;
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
];

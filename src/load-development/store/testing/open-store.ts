import { nodeDatabases } from '../../../platform/database.node';
import type { DatabaseConnection } from '../../../platform/database-connection';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { createWorkspace } from '../../model/testing/plan-fixture';
import { createLoadDevelopmentRepository } from '../repository';
import { ACCOUNT } from './account';
import { quickConnection } from './quick-connection';
import { createReadyBundle } from './ready-plan';

let databases = 0;

export function emptyDatabase(): DatabaseConnection {
  databases += 1;
  return quickConnection(`store ${databases}`, nodeDatabases('').open(':memory:'));
}

/** A store in memory with a workspace, an accepted notice and a plan that is ready to load. */
export async function openPlannedStore({ step }: { step?: DevelopmentStep } = {}) {
  const database = emptyDatabase();
  const repository = await createLoadDevelopmentRepository(database, ACCOUNT);
  const profile = createWorkspace();
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  const bundle = createReadyBundle(profile, acknowledgement, { step });
  await repository.saveProfile(profile);
  await repository.saveSafetyAcknowledgement(acknowledgement);
  await repository.savePlanBundle(bundle);
  return { database, repository, profile, acknowledgement, ...bundle };
}

/** What this phone has to tell the server, in the order of the queue. */
export const queuedCommands = (database: DatabaseConnection): unknown[] =>
  database
    .all("SELECT operation FROM ld_outbox WHERE operation <> 'shown' ORDER BY rowid")
    .map(({ operation }) => operation);

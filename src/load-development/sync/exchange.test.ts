import { expect, test } from 'vitest';
import { startServerWithOwner } from '../../../local-server/testing';
import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { systemTimers } from '../../shared/timers';
import { createDevelopmentSafetyAcknowledgement } from '../model/plans/safety-notice';
import { createRifleProjectileProfile } from '../model/plans/workspace';
import { createRun, projectile, rifle } from '../model/testing/plan-fixture';
import { createReadyBundle } from '../store/testing/ready-plan';
import { createExchange, type ExchangePorts } from './exchange';
import type { SyncAttempt } from './lifecycle';
import { syncedPhone } from './testing/synced-phone';

const attempt: SyncAttempt = {
  attemptId: 'attempt',
  assertCurrent() {},
  untimed: (work) => work(),
  isFollowed: () => false,
};

test('a record of a newer app is put aside and named, and read after the update', async () => {
  const server = await startServerWithOwner();
  const [newer, older] = [await syncedPhone(server), await syncedPhone(server)];
  const profile = createRifleProjectileProfile({ accountId: newer.ownerUserId, rifle, projectile });
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  const bundle = createReadyBundle(profile, acknowledgement);
  await newer.repository.saveProfile(profile);
  await newer.repository.saveSafetyAcknowledgement(acknowledgement);
  await newer.repository.savePlanBundle(bundle);
  await newer.repository.saveRun(createRun({ revision: bundle.revision, acknowledgement }));
  await newer.sync();

  const beforeUpdate: LoadDevelopmentRequest = async (path, options) =>
    JSON.parse(JSON.stringify(await older.api(path, options)).replaceAll('"test_run"', '"wind_table"'));
  const { repository, secureStore, ownerUserId } = older;
  /** The app from its start to its end. */
  async function live(api: LoadDevelopmentRequest) {
    const ports = { ownerUserId, repository: () => repository, secureStore, timers: systemTimers };
    const { notices } = await createExchange(ports as Partial<ExchangePorts> as ExchangePorts).records(
      api,
      attempt,
    );
    const { plans, runs } = await repository.loadSnapshot();
    return { notices, plans: plans.length, runs: runs.length };
  }
  expect(await live(beforeUpdate)).toEqual({
    notices: ['Pulled Load Development projection type wind_table is unsupported.'],
    plans: 1,
    runs: 0,
  });
  expect(await live(older.api)).toEqual({ notices: [], plans: 1, runs: 1 });
});

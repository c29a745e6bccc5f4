/*
 * Runs the records half of an exchange between phones and a local server, and looks at what it
 * tells the owner and what it leaves in the repository. Phones of one server share its account but
 * have their own stores, so what one syncs reaches the other through the server alone. The later
 * tests wrap the api to see or hold back the requests that read the history from cursor 0, which a
 * recount mark brings about.
 */
import { expect, test } from 'vitest';
import { startServerWithOwner } from '../../../local-server/testing';
import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { systemTimers } from '../../shared/timers';
import { createDevelopmentSafetyAcknowledgement } from '../model/plans/safety-notice';
import { createRifleProjectileProfile } from '../model/plans/workspace';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import { createRun, projectile, rifle } from '../model/testing/plan-fixture';
import { createDevelopmentId } from '../model/values/ids';
import { createReadyBundle } from '../store/testing/ready-plan';
import { createExchange, type ExchangePorts } from './exchange';
import type { SyncAttempt } from './lifecycle';
import { type SyncedPhone, syncedPhone } from './testing/synced-phone';

/**
 * An attempt that is never overtaken: assertCurrent doesn't throw, and untimed work simply runs.
 */
const attempt: SyncAttempt = {
  attemptId: 'attempt',
  assertCurrent() {},
  untimed: (work) => work(),
  isFollowed: () => false,
};

/** What the app on this phone says of an exchange, from its start to its end. */
async function live(
  { repository, secureStore, ownerUserId, api }: SyncedPhone,
  request: LoadDevelopmentRequest = api,
) {
  // The ports for files and hashes are left out, as records never touches them; the double cast
  // lets the partial object through.
  const ports = { ownerUserId, repository: () => repository, secureStore, timers: systemTimers };
  // A new exchange holds no cursor in memory and loads the stored one, just as after a start of
  // the app.
  const { notices, elsewhere } = await createExchange(
    ports as Partial<ExchangePorts> as ExchangePorts,
  ).records(request, attempt);
  const { plans, runs } = await repository.loadSnapshot();
  return { notices, elsewhere, plans: plans.length, runs: runs.length };
}

/** A workspace with a plan and a run. */
async function develop({ repository }: SyncedPhone, profile: RifleProjectileProfile) {
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  const bundle = createReadyBundle(profile, acknowledgement);
  await repository.saveProfile(profile);
  await repository.saveSafetyAcknowledgement(acknowledgement);
  await repository.savePlanBundle(bundle);
  await repository.saveRun(createRun({ revision: bundle.revision, acknowledgement }));
}

test('a record of a newer app is put aside and named, and read after the update', async () => {
  const server = await startServerWithOwner();
  const [newer, older] = [await syncedPhone(server), await syncedPhone(server)];
  const profile = createRifleProjectileProfile({ accountId: newer.ownerUserId, rifle, projectile });
  await develop(newer, profile);
  await newer.sync();

  // Renames the type in the reply's text, quotes included, so that the run arrives as a kind of
  // record this app doesn't know.
  const beforeUpdate: LoadDevelopmentRequest = async (path, options) =>
    JSON.parse(JSON.stringify(await older.api(path, options)).replaceAll('"test_run"', '"wind_table"'));
  expect(await live(older, beforeUpdate)).toEqual({
    notices: ['Pulled Load Development projection type wind_table is unsupported.'],
    elsewhere: [],
    plans: 1,
    runs: 0,
  });
  // A refused record keeps the stored cursor from advancing, so this new exchange is sent the run
  // again, now under its real type.
  expect(await live(older)).toMatchObject({ notices: [], plans: 1, runs: 1 });
});

test('a workspace that two phones opened before they met is told in one sentence, and is no care', async () => {
  const server = await startServerWithOwner();
  const [first, second] = [await syncedPhone(server), await syncedPhone(server)];
  const profile = createRifleProjectileProfile({ accountId: first.ownerUserId, rifle, projectile });
  await develop(first, profile);
  const [id, workspaceId] = [createDevelopmentId('profile'), createDevelopmentId('workspace')];
  // The same rifle and projectile under other ids: to the server this is a second workspace, not a
  // change to the first.
  await develop(second, { ...profile, id, workspaceId });
  await first.sync();
  const told = {
    notices: [],
    elsewhere: [expect.stringMatching(/^Another phone has a workspace of its own for “Ridge rifle/)],
    plans: 1,
    runs: 1,
  };
  expect(await live(second)).toEqual(told);
  expect(await live(first)).toEqual(told);
  // Asked once more, as the sentence must neither vanish nor double when a later exchange begins;
  // the counts show that the other phone's plan and run are not mixed in.
  expect(await live(first)).toEqual(told);
});

test('a history that has to be read as a whole may take as long as it needs, and an unreadable mark ends no pass', async () => {
  const phone = await syncedPhone(await startServerWithOwner());
  const { repository, secureStore, ownerUserId, api } = phone;
  await develop(phone, createRifleProjectileProfile({ accountId: ownerUserId, rifle, projectile }));
  await phone.sync();
  // The landmark is JSON that was cut off; the pass below has to finish in spite of it.
  await secureStore.set(`tallowvane.sync.landmark.v1.${ownerUserId}`, '{"place":');
  const ports = { ownerUserId, repository: () => repository, secureStore, timers: systemTimers };
  const exchange = createExchange(ports as Partial<ExchangePorts> as ExchangePorts);
  // There is nothing to bring: the call only sets the recount mark, which makes the next pass read
  // the history as a whole.
  await exchange.bringRecords(async () => {});
  let isTimed = true;
  const timedPulls: string[] = [];
  await exchange.records(
    async (path, options) => {
      // Notes a pull from the beginning only when it is asked outside untimed, where a long
      // history could run out of time.
      if (isTimed && path.includes('cursor=0')) timedPulls.push(path);
      return api(path, options);
    },
    {
      ...attempt,
      async untimed(work) {
        isTimed = false;
        // The flag returns in finally, so requests after the untimed work count as timed again
        // even if that work fails.
        return work().finally(() => {
          isTimed = true;
        });
      },
    },
  );
  expect(timedPulls).toEqual([]);
});

test.each([
  ['ends before they are there', false],
  ['compares what was there before', true],
])('the server hears of records from elsewhere, also when a pass %s', async (_, isUnderWay) => {
  const phone = await syncedPhone(await startServerWithOwner());
  const { repository, secureStore, ownerUserId, api } = phone;
  await develop(phone, createRifleProjectileProfile({ accountId: ownerUserId, rifle, projectile }));
  await phone.sync();
  const ports = { ownerUserId, repository: () => repository, secureStore, timers: systemTimers };
  const exchange = createExchange(ports as Partial<ExchangePorts> as ExchangePorts);
  // Both are replaced at once, as a promise runs its executor immediately; slowApi therefore finds
  // the real resolvers.
  let [compare, goOn] = [() => {}, () => {}];
  const comparing = new Promise<void>((begin) => (compare = begin));
  const isThere = new Promise<void>((end) => (goOn = end));
  const slowApi: LoadDevelopmentRequest = async (path, options) => {
    if (path.includes('cursor=0')) compare();
    // Holds the comparison open until the records have come, so the pass ends after bringRecords
    // has set its second mark.
    if (path.includes('cursor=0') && isUnderWay) await isThere;
    return api(path, options);
  };
  let pass: Promise<unknown> = Promise.resolve();
  await exchange.bringRecords(async () => {
    pass = exchange.records(slowApi, attempt);
    // Bringing ends either with the whole pass or as soon as its first request from cursor 0 has
    // gone out.
    await (isUnderWay ? comparing : pass);
  });
  goOn();
  await pass;
  // The mark has to outlast the pass in both cases, or the next one wouldn't compare the history
  // with the new records.
  expect(await phone.recount.isSet()).toBe(true);
});

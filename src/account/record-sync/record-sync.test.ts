import { expect, onTestFinished, test } from 'vitest';
import type { LocalData, StoredRecord } from '../../document/local-data';
import { withOwnerAddress } from '../../document/owner-addresses';
import { FAIR, OFFLINE, openNetwork } from './testing/network';
import { type App, newPhone, type Phone, startApp } from './testing/phone';
import { createWorld } from './testing/world';

/** Phones of one account, with a server that does what the test says. */
async function openHousehold() {
  const world = createWorld(1);
  const network = await openNetwork(world);
  onTestFinished(network.close);

  async function buy(name: string) {
    const phone = await newPhone(name, network);
    const own = { phone, app: startApp(world, network, phone), restart };
    function restart() {
      own.app.documents.saveNow();
      own.app.kill();
      own.app = startApp(world, network, phone);
    }
    onTestFinished(() => own.app.kill());
    return own;
  }

  /** Writes down a batch, or changes what it says. */
  const load = ({ app }: { app: App }, id: string, rounds: number) =>
    app.documents.update((document) => {
      const batch = { id, rounds, updatedAt: world.nowIso() } as unknown as StoredRecord;
      return {
        ...document,
        reloadBatches: [...document.reloadBatches.filter((other) => other.id !== id), batch],
      };
    });
  const roundsOn = ({ app }: { app: App }) =>
    Object.fromEntries(app.documents.latest().reloadBatches.map(({ id, rounds }) => [id, rounds]));
  const isPending = ({ app }: { app: App }) => app.documents.latest().pendingSync;
  const syncNow = ({ app }: { app: App }) => world.until(app.sync.syncNow());
  const serverRecord = async ({ phone }: { phone: Phone }): Promise<LocalData> =>
    (await network.read(phone.token)).state;

  return { world, network, buy, load, roundsOn, isPending, syncNow, serverRecord };
}

test('what was entered goes up a little later, and is there on the next phone', async () => {
  const { world, network, buy, load, roundsOn, isPending } = await openHousehold();
  const first = await buy('first');
  await world.pass(1000);
  load(first, 'batch', 50);
  const enteredMs = world.nowMs();
  await world.pass(1500);
  const [upload] = network.requests.filter(({ method }) => method === 'PUT');
  expect(upload?.atMs).toBeGreaterThanOrEqual(enteredMs + 1200);
  expect(isPending(first)).toBe(false);

  const second = await buy('second');
  await world.pass(1000);
  expect(roundsOn(second)).toEqual({ batch: 50 });
  expect(second.app.sync.restoreStatus.getState()).toEqual({
    phase: 'ready',
    detail: 'Server revision 2 restored: 0 rifle(s), 0 load(s).',
  });
});

test('an edit made while an upload is under way stays queued and follows', async () => {
  const { world, buy, load, isPending, serverRecord } = await openHousehold();
  const phone = await buy('phone');
  await world.pass(1000);
  phone.phone.weather = { ...FAIR, longestWayMs: 3000 };
  load(phone, 'batch', 50);
  await world.pass(1250);
  load(phone, 'batch', 48);
  await world.pass(8000);
  expect(isPending(phone)).toBe(false);
  expect((await serverRecord(phone)).reloadBatches).toMatchObject([{ rounds: 48 }]);
});

test('while the server does not answer, an upload is tried every 15 seconds, one at a time', async () => {
  const { world, network, buy, load, isPending } = await openHousehold();
  const phone = await buy('phone');
  await world.pass(1000);
  phone.phone.weather = { ...OFFLINE, stall: 1 };
  load(phone, 'batch', 50);
  await world.pass(100_000);
  const tries = network.requests.filter(({ method }) => method === 'PUT').map(({ atMs }) => atMs);
  // Each waits 15 seconds for its answer, and the next one begins 15 seconds later.
  expect(tries.slice(1).map((atMs, i) => Math.round((atMs - tries[i]!) / 1000))).toEqual([30, 30, 30]);
  phone.phone.weather = FAIR;
  await world.pass(31_000);
  expect(isPending(phone)).toBe(false);
});

test('a batch edited on this phone alone is no conflict: not after a lost reply, nor a restart', async () => {
  const { world, buy, load, isPending, serverRecord } = await openHousehold();
  const phone = await buy('phone');
  load(phone, 'batch', 50);
  await world.pass(3000);
  phone.phone.weather = { ...FAIR, loseReply: 1 };
  load(phone, 'batch', 49);
  await world.pass(2000);
  expect((await serverRecord(phone)).reloadBatches).toMatchObject([{ rounds: 49 }]);

  phone.phone.weather = FAIR;
  load(phone, 'batch', 48);
  phone.restart();
  load(phone, 'batch', 47);
  await world.pass(5000);
  expect(isPending(phone)).toBe(false);
  expect((await serverRecord(phone)).reloadBatches).toMatchObject([{ rounds: 47 }]);
});

test('a batch changed on both phones is refused: nothing changes, nobody is overwritten, and the user is told', async () => {
  const { world, network, buy, load, roundsOn, syncNow, serverRecord } = await openHousehold();
  const [here, there] = [await buy('here'), await buy('there')];
  load(here, 'batch', 50);
  await world.pass(3000);
  await syncNow(there);
  here.phone.weather = OFFLINE;
  load(here, 'batch', 49);
  await world.pass(1000);
  load(there, 'batch', 48);
  load(there, 'other', 20);
  await world.pass(20_000);
  here.phone.weather = FAIR;
  await world.pass(60_000);

  const conflict = 'Reload batch batch changed on both sync sides';
  expect(here.app.sync.restoreStatus.getState().detail).toContain(conflict);
  expect(roundsOn(here)).toEqual({ batch: 49 });
  expect((await serverRecord(here)).reloadBatches).toHaveLength(2);
  expect(await syncNow(here)).toMatchObject({
    done: false,
    title: 'Sync queued',
    message: expect.stringContaining(conflict),
  });

  const before = network.requests.length;
  await world.pass(600_000);
  expect(network.requests).toHaveLength(before);
});

test("after the account's e-mail has changed, every phone goes on, also one that never heard of it", async () => {
  const { world, network, buy, load, roundsOn, syncNow, serverRecord } = await openHousehold();
  const [first, second] = [await buy('first'), await buy('second')];
  await world.pass(1000);
  await network.changeEmail(first.phone.token, 'new@example.com');
  first.app.documents.update((document) => ({
    ...document,
    settings: withOwnerAddress(document.settings, 'new@example.com'),
  }));
  await world.pass(3000);
  load(second, 'batch', 50);
  await world.pass(3000);
  expect(await syncNow(first)).toMatchObject({ done: true });
  expect(roundsOn(first)).toEqual({ batch: 50 });
  expect((await serverRecord(first)).settings.ownerUserId).toBe('new@example.com');
});

test('nothing goes to another server before somebody signs in there', async () => {
  const { world, network, buy, load, syncNow } = await openHousehold();
  const phone = await buy('phone');
  await world.pass(1000);
  const before = network.requests.length;
  phone.app.documents.update((document) => ({
    ...document,
    settings: { ...document.settings, serverAddress: 'https://elsewhere.example/api/v1' },
  }));
  load(phone, 'batch', 50);
  await world.pass(60_000);
  expect(await syncNow(phone)).toMatchObject({ title: 'Sign-in required' });
  expect(await phone.app.sync.restore()).toBe(false);
  expect(phone.app.sync.restoreStatus.getState()).toMatchObject({ phase: 'error' });
  expect(network.requests).toHaveLength(before);
});

test('range conditions outlast a restart, though they are uploaded only with the next record', async () => {
  const { world, buy, load } = await openHousehold();
  const phone = await buy('phone');
  load(phone, 'batch', 50);
  await world.pass(3000);
  const withWind = (document: LocalData) => ({
    ...document,
    environment: { ...document.environment, windSpeedKmh: 31 },
  });
  phone.app.documents.update(withWind, false);
  phone.restart();
  await world.pass(3000);
  expect(phone.app.sync.restoreStatus.getState().phase).toBe('ready');
  expect(phone.app.documents.latest().environment.windSpeedKmh).toBe(31);
});

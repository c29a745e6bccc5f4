import { cpSync, existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openBarePhone } from '../../../local-server/load-development/testing';
import { createLocalServer } from '../../../local-server/server';
import { createCore } from '../../core/core';
import type { LocalData } from '../../document/local-data';
import { createRifleProjectileProfile } from '../../load-development/model/plans/workspace';
import { projectile, rifle } from '../../load-development/model/testing/plan-fixture';
import { createLoadDevelopmentRepository } from '../../load-development/store/repository';
import { nodeDatabases } from '../../platform/database.node';
import { reached } from '../../shared/reached';
import { memorySecureStore, testPlatform } from '../../testing/test-platform';
import { createAccount } from '../account';
import { deriveLoadDevelopmentOwnerId } from '../development-session/owner-id';
import { createWorld } from '../record-sync/testing/world';

const OWNER = { email: 'owner@example.com', password: 'a long enough phrase' };
const STEPS = 40;
const MOST_PHONES = 6;
const QUESTION = 'Keep your earlier record?';

type Tool = LocalData['reloadingEquipment'][number];

/** A server whose data may be lost, copied and put back, and which may move to another address. */
function createMachine(folder: string) {
  let data = 0;
  const folderOf = (name: number | string) => join(folder, `server-${name}`);
  const start = () => createLocalServer({ dataFolder: folderOf(data), passwordCost: 1 });
  let server = start();
  let address = 'https://home-0.example/api/v1';

  async function restart(copy?: string): Promise<void> {
    await server.close();
    data += 1;
    if (copy) cpSync(folderOf(copy), folderOf(data), { recursive: true });
    server = start();
  }

  return {
    /** As a test asks it by hand. */
    async ask(request: string, body?: unknown, headers: Record<string, string> = {}) {
      const [method, path] = request.split(' ');
      const reply = await server.request(`${address}${path}`, {
        method,
        headers,
        body: JSON.stringify(body),
      });
      return {
        status: reply.status,
        headers: reply.headers,
        body: JSON.parse((await reply.text()) || 'null'),
      };
    },
    server: { request: (url: string, init?: RequestInit) => server.request(url, init) },
    address: () => address,
    http: async (url: string, init?: RequestInit) => {
      if (!url.startsWith(address)) throw new TypeError('Network request failed');
      return server.request(url, init);
    },
    hasCopy: () => existsSync(folderOf('copy')),
    setUpAnew: () => restart(),
    putBack: () => restart('copy'),
    async copy(): Promise<void> {
      await server.close();
      rmSync(folderOf('copy'), { recursive: true, force: true });
      cpSync(folderOf(data), folderOf('copy'), { recursive: true });
      server = start();
    },
    move(): void {
      address = address.replace(/\d+/, (number) => `${Number(number) + 1}`);
    },
    close: () => server.close(),
  };
}

type Machine = ReturnType<typeof createMachine>;

/** The app without its screens, on a phone of its own. */
async function startPhone(folder: string, name: string, machine: Machine) {
  const secureStore = memorySecureStore();
  const device = testPlatform({
    databases: nodeDatabases(join(folder, name)),
    http: machine.http,
    secureStore,
  });
  const core = createCore(device.platform);
  const account = core.subject(createAccount);
  await account.start();
  const stop = account.watch();
  return {
    name,
    account,
    shown: device.shown,
    document: core.documents.latest,
    accountId: () => core.session.getState().verifiedAccountId,
    isSignedIn: () => core.session.getState().authPhase === 'signedIn',

    /** Opens a workspace of load development, of which the server may or may not hear. */
    async developLoads(rifleId: string): Promise<void> {
      const accountId = deriveLoadDevelopmentOwnerId(core.session.getState().verifiedAccountId!);
      const profile = createRifleProjectileProfile({
        accountId,
        rifle: { ...rifle, id: rifleId },
        projectile: { ...projectile, rifleId },
      });
      const repository = await createLoadDevelopmentRepository(core.storage.database(), accountId);
      await repository.saveProfile(profile);
      const signedIn = { Authorization: `Bearer ${core.session.token()}` };
      await openBarePhone(machine, signedIn).catch(() => {});
    },

    /** Whose load development the phone holds that wouldn't come to the open account. */
    leftDevelopment(): unknown[] {
      const accountId = core.session.getState().verifiedAccountId!;
      const ids = [accountId, ...account.formerAccounts.settledIn(accountId)];
      const known = ids.map(deriveLoadDevelopmentOwnerId);
      const isThere = core.storage.database().first("SELECT 1 FROM sqlite_schema WHERE name = 'ld_profiles'");
      const held = isThere ? core.storage.database().all('SELECT DISTINCT account_id FROM ld_profiles') : [];
      return held.map(({ account_id }) => account_id).filter((id) => !known.includes(String(id)));
    },

    addTool(id: string): void {
      const tool = { id, name: id, updatedAt: new Date().toISOString() } as Tool;
      core.documents.update((document) => ({
        ...document,
        reloadingEquipment: [...document.reloadingEquipment, tool],
      }));
    },

    /** As the app tells its owner to do once the server has forgotten the sign-in. */
    async signInAgain(): Promise<void> {
      if (core.session.getState().authPhase === 'signedIn') {
        device.platform.dialogs.show = (request) => {
          device.shown.push(request);
          request.buttons?.find(({ label }) => label === 'SIGN OUT')?.onPress?.();
        };
        await account.signOut();
        // Only then does its owner see the sign-in form.
        await reached(core.session, ({ authPhase }) => authPhase === 'signedOut');
      }
      account.signInForm.setState({ ...OWNER, serverAddress: machine.address() });
      await account.signIn();
      // A server without an owner says so the first time.
      if (core.session.getState().authPhase !== 'signedIn') await account.signIn();
    },

    /** Until its owner has read what was changed before they signed in, none of that is sent. */
    readNotices(): void {
      core.documents.update((document) => ({ ...document, overruledEdits: [] }), false);
    },

    close(): void {
      stop();
      core.storage.database().close();
    },
  };
}

type Phone = Awaited<ReturnType<typeof startPhone>>;

/**
 * A family's server that is set up anew, put back and moved, as one seed decides it. Fails when a phone lacks something that
 * was entered on any of them once everybody has signed in again, or when the accounts part.
 */
export async function simulate(seed: number) {
  const world = createWorld(seed);
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-servers-'));
  const machine = createMachine(folder);
  const phones: Phone[] = [];
  const entered = new Set<string>();
  const story: string[] = [];
  const tell = (what: string) => void story.push(what);

  async function signIn(phone: Phone): Promise<void> {
    const before = phone.shown.length;
    await phone.signInAgain();
    phone.readNotices();
    const said = phone.shown.slice(before);
    tell(`${phone.name} signs in: ${phone.accountId()?.slice(0, 6)} ${said.map(({ title }) => title)}`);
    const question = said.find(({ title }) => title === QUESTION);
    if (!question) return;
    question.buttons?.find(({ label }) => label === 'KEEP THEM')?.onPress?.();
    for (let left = 100; phone.account.formerAccounts.getState().isLeft; left -= 1) {
      if (left === 0) throw new Error(`${phone.name} never gets its earlier record.`);
      await new Promise((resolve) => setTimeout(resolve, 10));
    }
    tell(`${phone.name} keeps its earlier record: ${phone.accountId()?.slice(0, 6)}`);
  }

  async function buyPhone(): Promise<void> {
    if (phones.length === MOST_PHONES) return;
    const phone = await startPhone(folder, 'ABCDEFGH'[phones.length]!, machine);
    phones.push(phone);
    await signIn(phone);
  }

  function addTool(phone: Phone): void {
    if (!phone.isSignedIn()) return;
    const id = `${phone.name}${story.length}`;
    phone.addTool(id);
    entered.add(id);
    tell(`${phone.name} adds ${id}`);
  }

  async function developLoads(phone: Phone): Promise<void> {
    if (!phone.isSignedIn()) return;
    await phone.developLoads(`${phone.name}${story.length}`);
    tell(`${phone.name} develops loads`);
  }

  const machineDoes = (what: 'setUpAnew' | 'copy' | 'putBack' | 'move') => async () => {
    if (what === 'putBack' && !machine.hasCopy()) return;
    await machine[what]();
    tell(`the server: ${what}`);
  };

  const happenings: [weight: number, happen: (phone: Phone) => unknown][] = [
    [10, addTool],
    [6, signIn],
    [6, ({ account }) => account.syncNow()],
    [4, buyPhone],
    [2, developLoads],
    [4, machineDoes('setUpAnew')],
    [2, machineDoes('copy')],
    [3, machineDoes('putBack')],
    [3, machineDoes('move')],
  ];

  try {
    await buyPhone();
    for (let step = 0; step < STEPS; step += 1) {
      const often = happenings.flatMap(([weight, happen]) => Array.from({ length: weight }, () => happen));
      await world.pick(often)!(world.pick(phones)!);
    }
    for (let round = 0; round < 2; round += 1) for (const phone of phones) await signIn(phone);
    for (let round = 0; round < 2; round += 1) for (const { account } of phones) await account.syncNow();
    for (const phone of phones) {
      const held = new Set(phone.document().reloadingEquipment.map(({ id }) => id));
      const missing = [...entered].filter((id) => !held.has(id));
      if (missing.length > 0) throw new Error(`${phone.name} lacks ${missing.join(', ')}.`);
      if (phone.document().pendingSync) throw new Error(`${phone.name} isn't in step.`);
      if (phone.accountId() !== phones[0]!.accountId()) throw new Error('The accounts have parted.');
    }
    for (const phone of phones) {
      if (phone.leftDevelopment().length > 0)
        throw new Error(`${phone.name} leaves load development behind.`);
    }
    return { story };
  } catch (error) {
    const { message } = error as Error;
    throw new Error(`Seed ${seed}: ${message}\n${story.join('\n')}`, { cause: error });
  } finally {
    for (const phone of phones) phone.close();
    await machine.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

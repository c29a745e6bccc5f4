/*
 * Starts and ends the app on a simulated phone whose data outlives it. Database, secrets and files
 * belong to the phone, while each start builds a new workbench, sync desk and archives around
 * them. One flag and one promise, `isRunning` and `end`, cut a dead app off: its statements,
 * requests and offered functions then reject instead of doing anything. Chance, timers and the
 * clock come from the surroundings that the phones share, so the clock has to be set to this phone
 * before its code goes on.
 */
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { createStore } from 'zustand/vanilla';
import type { DevelopmentConnection } from '../../../account/development-session/development-session';
import { createLoadDevelopmentRequest } from '../../../account/development-session/request';
import { createDevelopmentSyncState } from '../../../account/development-session/sync-state';
import { FAIR, OFFLINE, throughWeather, type Weather } from '../../../account/record-sync/testing/weather';
import type { World } from '../../../account/record-sync/testing/world';
import { nodeDatabases } from '../../../platform/database.node';
import { type LaterStatements, promised } from '../../../platform/database-connection';
import type { Fetcher } from '../../../shared/request-timeout';
import { sha256Bytes } from '../../../shared/sha256';
import type { Timers } from '../../../shared/timers';
import { memoryFiles } from '../../../testing/memory-files';
import { memorySecureStore } from '../../../testing/test-platform';
import { quickConnection } from '../../store/testing/quick-connection';
import { createWorkspaceArchives } from '../../workbench/desks/files/workspace-archives';
import { createOwnerRestore } from '../../workbench/desks/server/owner-restore';
import { createSyncDesk } from '../../workbench/desks/server/sync-desk';
import { createWorkbench } from '../../workbench/workbench';
import { answering } from './answers';
import type { Clock } from './clock';
import type { Service } from './service';

/** What all phones of the owner have around them. */
export interface Surroundings {
  world: World;
  clock: Clock;
  service: Service;
  /** Where the phones keep their databases. */
  folder: string;
  /** What the cabinet says of the rifles by now. */
  chamberings: Map<string, string>;
  /** The archives that were shared so far. */
  drawer: Uint8Array[];
}

/** What outlives the app. */
export interface Phone {
  /**
   * Also the file name of its database, so two phones in one folder need different names.
   */
  name: string;
  secrets: Map<string, string>;
  files: Map<string, Uint8Array>;
  weather: Weather;
  /** How far its clock is off. */
  clockErrorMs: number;
  /** How often the app ends at a statement of its database, before it or after it. */
  deaths: number;
}

export const newPhone = (name: string): Phone => ({
  name,
  secrets: new Map(),
  files: new Map(),
  weather: FAIR,
  clockErrorMs: 0,
  deaths: 0,
});

/** The phone's data under another name, as it is between two statements. */
export function copyPhone({ folder }: Surroundings, phone: Phone, name: string): Phone {
  // The maps are copied as well, so that what one phone adds or removes later doesn't show on the
  // other.
  copyFileSync(join(folder, phone.name), join(folder, name));
  return { ...phone, name, secrets: new Map(phone.secrets), files: new Map(phone.files) };
}

/**
 * Waits of 0 ms are raised to this.
 */
const SHORTEST_WAIT_MS = 1;
const LONGEST_RECONNECTION_MS = 60_000;

/**
 * Counts starts across all phones, which gives each database connection a name of its own, even
 * when the same phone starts again.
 */
let lives = 0;

/** The app on a phone, from its start to its end. */
export function startApp({ world, clock, service, folder, chamberings, drawer }: Surroundings, phone: Phone) {
  const { ownerUserId } = service;
  let isRunning = true;
  // Replaced at once, as a promise runs its executor while it is being made. `kill` can therefore
  // rely on it.
  let hangUp = (_reason: Error) => {};
  const end = new Promise<never>((_, reject) => {
    hangUp = reject;
  });
  // An app may be killed while nobody waits for `end`; without this handler Node would report an
  // unhandled rejection. Those who do wait still get the error.
  end.catch(() => {});
  const file = nodeDatabases(folder).open(phone.name);

  /** The system ends the app: from then on it writes, sends and hears nothing, and no transaction is finished. */
  function kill(): void {
    if (!isRunning) return;
    // The flag falls before the promise rejects, so whoever is woken by the rejection already
    // finds the app ended.
    isRunning = false;
    file.close();
    hangUp(new Error('The app has ended.'));
  }

  /** What the phone offers, for as long as the app runs. */
  const whileRunning = <Offer extends object>(offer: Offer): Offer =>
    Object.fromEntries(
      Object.entries(offer).map(([name, member]) => [
        name,
        typeof member === 'function'
          ? async (...given: unknown[]) => (isRunning ? member(...given) : end)
          : member,
      ]),
    ) as Offer;

  const mortal = (statements: LaterStatements): LaterStatements =>
    Object.fromEntries(
      Object.entries(statements).map(([name, statement]) => [
        name,
        async (...given: [string]) => {
          // Drawn once per statement; half of the deaths come before it and half after. In the
          // second case the statement has run, but its caller hears only that the app has ended.
          const isLast = world.chance(phone.deaths);
          if (isLast && world.chance(0.5)) kill();
          if (!isRunning) return end;
          const result = await statement(...given);
          if (isLast) kill();
          // Asked again, because the app may also have been ended from outside while the statement
          // was under way.
          return isRunning ? result : end;
        },
      ]),
    ) as unknown as LaterStatements;

  // The check after the wait looks at the `ms` that was asked for, not at the raised one: a wait
  // of 0 still calls back in a dead app, one of 5 doesn't.
  const timers: Timers = {
    after: (ms, run) =>
      world.timers.after(Math.max(ms, SHORTEST_WAIT_MS), () => {
        // Whoever only lets the screen move is let go on, and fails at what he does next.
        if (!isRunning && ms > 0) return;
        // Other phones may have set the shared clock during the wait.
        clock.show(phone);
        run();
      }),
  };

  // A null request means that there is no connection.
  const { setState, ...connection } = createStore<Pick<DevelopmentConnection, 'loadDevelopmentRequest'>>(
    () => ({ loadDevelopmentRequest: null }),
  );
  const fetcher: Fetcher = async (address, init) => {
    // Remembered at the start of the request. If the server is set back meanwhile, the request
    // gets a 503 or its reply is thrown away, so no answer from the former state reaches the app.
    const { setBacks } = service;
    const isSameServer = () => service.setBacks === setBacks;
    const way = throughWeather(world, phone, async (...request) =>
      isSameServer() ? service.request(...request) : new Response('{}', { status: 503 }),
    );
    try {
      // The race lets a request under way fail as soon as the app ends.
      const reply = await Promise.race([way(address, init), end]);
      if (isSameServer()) return reply;
      throw new TypeError('The connection ended with the server.');
    } catch (error) {
      // Any failure costs the connection, also one made by the weather alone; `lose` then plans
      // the next attempt.
      lose();
      throw error;
    } finally {
      clock.show(phone);
    }
  };
  function connect(): void {
    // Offline, this only puts the attempt off by 1 to 60 seconds. With a connection in place it
    // does nothing, so it may be called at any time.
    if (phone.weather === OFFLINE) connectLater();
    else if (!connection.getState().loadDevelopmentRequest) {
      const session = { ...service.session, ownerUserId, displayName: '', locale: '' };
      setState({ loadDevelopmentRequest: createLoadDevelopmentRequest(session, fetcher) });
    }
  }
  const connectLater = () => timers.after(world.between(1000, LONGEST_RECONNECTION_MS), connect);
  function lose(): void {
    // When several requests fail together, the first one clears the connection and the others stop
    // here, so only one reconnection is planned.
    if (!isRunning || !connection.getState().loadDevelopmentRequest) return;
    setState({ loadDevelopmentRequest: null });
    connectLater();
  }

  // The map is the phone's own, so the secrets are there again at the next start; only the access
  // to them ends with this app.
  const secureStore = whileRunning(memorySecureStore(phone.secrets));
  const { contents, ...offered } = memoryFiles(phone.files);
  const files = whileRunning(offered);
  lives += 1;
  const { dialogs, timesDeclined } = answering(world, () => clock.show(phone));
  const workbench = createWorkbench({
    ownerUserId,
    database: quickConnection(`${phone.name}, life ${lives}`, file, mortal(promised(file))),
    secureStore,
    dialogs,
  });
  const ports = {
    workbench,
    files,
    timers,
    secureStore,
    sha256: async (bytes: Uint8Array) => sha256Bytes(bytes),
    connection: { ...connection, getInitialState: connection.getState, reconnect: connect } as never,
  };
  const restore = createOwnerRestore(ports);
  const told = createDevelopmentSyncState({
    session: { onAccountChange: () => {} },
    platform: { timers },
  } as never);
  const sync = createSyncDesk({
    ...ports,
    planEditors: { showChosen: async () => {} },
    restore,
    told,
    appState: { current: () => 'active', add: () => () => {} },
    clock: { monotonicMs: world.nowMs },
    // Tells of the weather, not of the connection: a phone can be online and still wait for its
    // next attempt.
    isOnline: () => phone.weather !== OFFLINE,
    chamberingOf: (rifleId) => chamberings.get(rifleId),
  });

  // Sharing puts the bytes into the common drawer, and picking writes one of its archives into
  // this phone's cache. That is how an archive gets from one phone to another.
  const archives = createWorkspaceArchives({
    ...ports,
    printing: {} as never,
    askServer: {} as never,
    sharing: {
      available: async () => true,
      text: async () => 'shared',
      file: async (uri) => void drawer.push(await files.readBytes(uri)),
    },
    documentPicker: {
      async pick() {
        const uri = `${files.cache}picked`;
        await files.writeBytes(uri, world.pick(drawer)!);
        return [{ uri, name: 'picked', mediaType: null, size: null }];
      },
    },
    bringRecords: sync.bringRecords,
  });

  // The clock must be right before the workbench opens. Opening isn't awaited, so the caller gets
  // an app that may still be loading, and the connection follows up to five seconds later.
  clock.show(phone);
  void workbench.open();
  timers.after(world.between(1, 5000), connect);
  return {
    workbench,
    restore,
    sync,
    told,
    archives,
    files,
    connect,
    timesDeclined,
    kill,
    end,
    // A function, since the plain value would stay true after `kill`.
    isRunning: () => isRunning,
  };
}

export type App = ReturnType<typeof startApp>;

import { createStore } from 'zustand/vanilla';
import type { DatabaseConnection, Databases } from '../../platform/database';
import { errorText } from '../../shared/error-text';
import { textOf } from '../../shared/stored-values';
import { uuidFrom } from '../../shared/uuid';

// The app shares one connection to its database file with load development. This checks, on a file of its own,
// that the phone's database library bears that: letting go of one connection must not disturb another.

const PROBE_NAME = /^__tallowvane_sqlite_lifetime_[0-9a-f]{8}-(?:[0-9a-f]{4}-){3}[0-9a-f]{12}\.db$/i;
const MOST_COLLECTIONS = 20;

const INSERT = 'INSERT INTO probe (id, value) VALUES (?, ?)';
const UPDATE = 'UPDATE probe SET value = ? WHERE id = ?';
const SELECT = 'SELECT value FROM probe WHERE id = ?';

/** It names a file that is used once, so it needn't be unpredictable. */
function randomUuid(): string {
  const digits = Array.from({ length: 32 }, () => Math.floor(Math.random() * 16).toString(16));
  return uuidFrom(digits.join(''), 4);
}

export function createSqliteLifetimeDatabaseName(createUuid: () => string = randomUuid): string {
  const name = `__tallowvane_sqlite_lifetime_${textOf(createUuid()).toLowerCase()}.db`;
  if (!PROBE_NAME.test(name)) {
    throw new Error('The SQLite lifetime diagnostic UUID provider returned an invalid UUID.');
  }
  return name;
}

const reservedNames = new Set<string>();

export function reserveSqliteLifetimeDatabaseName(databaseName: string): string {
  const name = databaseName.trim().toLowerCase();
  if (!PROBE_NAME.test(name)) {
    throw new Error(
      'The SQLite lifetime diagnostic requires a fresh __tallowvane_sqlite_lifetime_<uuid>.db name.',
    );
  }
  if (reservedNames.has(name)) {
    throw new Error(
      'The SQLite lifetime diagnostic refuses to reuse an existing probe name in this process.',
    );
  }
  reservedNames.add(name);
  return name;
}

type ReleaseMode = 'explicit-release' | 'gc';

export interface SqliteLifetimeProbe {
  databaseName: string;
  releaseMode?: ReleaseMode;
}

export interface SqliteLifetimeProbeResult {
  databaseName: string;
  releaseMode: ReleaseMode;
  gcAvailable: boolean;
  releasedWrapperRejected: true | null;
  survivingSyncWrapper: 'passed';
  exclusiveTransaction: 'passed';
  isolatedConnectionReopen: 'passed';
  isolatedDatabaseFileRetained: true;
}

export interface ProbePorts {
  databases: Databases;
  /** Forces a garbage collection, where the runtime can. */
  collectGarbage?: () => void;
}

export async function runSqliteLifetimeHarness(
  { databases, collectGarbage = (globalThis as { gc?: () => void }).gc }: ProbePorts,
  { databaseName, releaseMode = 'explicit-release' }: SqliteLifetimeProbe,
): Promise<SqliteLifetimeProbeResult> {
  const name = reserveSqliteLifetimeDatabaseName(databaseName);
  if (releaseMode === 'gc' && !collectGarbage) {
    throw new Error('The GC lifecycle probe was not run because forced collection is unavailable.');
  }
  const surviving = databases.open(name);
  let isClosed = false;
  const closeSurviving = () => {
    isClosed = true;
    surviving.close();
  };

  try {
    surviving.exec('CREATE TABLE probe (id INTEGER PRIMARY KEY NOT NULL, value TEXT NOT NULL)');
    surviving.run(INSERT, [1, 'sync-before']);
    if (releaseMode === 'gc') {
      await collectReleasedWrapper(openAndForgetNativeWrapper(databases, name), collectGarbage!);
    } else {
      verifyReleasedWrapperIsRejected(databases.open(name));
    }

    surviving.run(UPDATE, ['sync-after-release', 1]);
    if (surviving.first(SELECT, [1])?.value !== 'sync-after-release') {
      throw new Error('The surviving synchronous wrapper returned an unexpected probe value after release.');
    }
    await surviving.later.exclusive((transaction) => transaction.run(UPDATE, ['exclusive-commit', 1]));
    if (surviving.first(SELECT, [1])?.value !== 'exclusive-commit') {
      throw new Error('The exclusive transaction did not persist its disposable probe value.');
    }
    closeSurviving();
    await verifyFreshConnection(databases.open(name));
  } catch (failure) {
    if (isClosed) throw failure;
    try {
      closeSurviving();
    } catch (closeFailure) {
      throw new AggregateError(
        [failure, closeFailure],
        'SQLite lifetime diagnostic failed and its surviving-wrapper close also failed.',
      );
    }
    throw failure;
  }
  return {
    databaseName: name,
    releaseMode,
    gcAvailable: collectGarbage !== undefined,
    releasedWrapperRejected: releaseMode === 'explicit-release' ? true : null,
    survivingSyncWrapper: 'passed',
    exclusiveTransaction: 'passed',
    isolatedConnectionReopen: 'passed',
    isolatedDatabaseFileRetained: true,
  };
}

function verifyReleasedWrapperIsRejected(connection: DatabaseConnection): void {
  connection.release();
  try {
    connection.first('SELECT 1');
  } catch {
    return;
  }
  throw new Error(
    'The explicitly released SQLite wrapper remained callable; the release boundary was not exercised.',
  );
}

const delay = () => new Promise((resolve) => setTimeout(resolve, 0));

const openAndForgetNativeWrapper = (databases: Databases, name: string) => new WeakRef(databases.open(name));

async function collectReleasedWrapper(
  wrapper: WeakRef<DatabaseConnection>,
  collectGarbage: () => void,
): Promise<void> {
  for (let attempt = 0; attempt < MOST_COLLECTIONS; attempt += 1) {
    await delay(); // what was looked at in this turn can't be collected before its end
    collectGarbage();
    await delay();
    if (!wrapper.deref()) return;
  }
  throw new Error('The GC lifecycle probe could not collect the second SQLite wrapper after 20 attempts.');
}

async function verifyFreshConnection(connection: DatabaseConnection): Promise<void> {
  try {
    if ((await connection.later.first(SELECT, [1]))?.value !== 'exclusive-commit') {
      throw new Error('The sole disposable connection returned an unexpected probe value.');
    }
  } finally {
    connection.close();
  }
}

/** The probe runs once until the app starts anew, whichever card began it. */
let wasStarted = false;

export interface DiagnosticCardState {
  status: string;
  isRunning: boolean;
  canRun: boolean;
}

/** What the card of the storage diagnostics shows, and what its button does. */
export function createSqliteLifetimeCard(ports: ProbePorts) {
  const store = createStore<DiagnosticCardState>(() => ({
    status: 'Not run. It creates and retains an isolated QA SQLite file; it never opens quenlark.db.',
    isRunning: false,
    canRun: !wasStarted,
  }));

  const probe = async (): Promise<string> => {
    try {
      const databaseName = createSqliteLifetimeDatabaseName();
      await runSqliteLifetimeHarness(ports, { databaseName });
      return `PASS: surviving wrapper, exclusive transaction, and isolated reopen passed (${databaseName}). This isolated QA database file is retained on device; restart before another run.`;
    } catch (error) {
      return `FAIL: ${errorText(error, String(error))}`;
    }
  };

  return {
    ...store,
    async run(): Promise<void> {
      if (wasStarted) return;
      wasStarted = true;
      store.setState({ status: 'Running explicit-release probe…', isRunning: true, canRun: false });
      store.setState({ status: await probe(), isRunning: false });
    },
  };
}

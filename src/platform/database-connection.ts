import { withSqliteCode } from './sqlite-code';
import { createTurns } from './turns';

export type SqlValue = string | number | null | Uint8Array;
export type SqlRow = Record<string, SqlValue>;

export interface Statements {
  /** Runs every statement of the script. */
  exec(script: string): void;
  run(sql: string, values?: SqlValue[]): { changes: number };
  first(sql: string, values?: SqlValue[]): SqlRow | null;
  all(sql: string, values?: SqlValue[]): SqlRow[];
}

export type LaterStatements = {
  [Name in keyof Statements]: (
    ...given: Parameters<Statements[Name]>
  ) => Promise<ReturnType<Statements[Name]>>;
};

export interface LaterDatabase extends LaterStatements {
  /**
   * Runs the work in one transaction: commits when it resolves, undoes everything when it rejects and passes
   * its error on unchanged. The work uses the transaction it is given, never the connection itself.
   */
  exclusive<Result>(work: (transaction: LaterStatements) => Promise<Result>): Promise<Result>;
}

/**
 * One connection to a database file; any number of them see the same data. Foreign keys are on.
 *
 * Calls of `later` wait for their turn, whichever connection they come from. The synchronous calls can't wait:
 * during an exclusive transaction they read what was last committed, and a write fails with SQLITE_BUSY.
 */
export interface DatabaseConnection extends Statements {
  later: LaterDatabase;
  /** Ends the connection; a transaction of `later` that has begun is finished first. */
  close(): void;
  /** Lets go of the connection's native side without closing it; the connection then refuses queries. */
  release(): void;
}

export interface Databases {
  /** Resolves when `open` may be called; rejects with a sentence for the user. */
  ready(): Promise<void>;
  /** Always a new connection; the file is made when it is missing. */
  open(fileName: string): DatabaseConnection;
}

/** A connection as the phone, the browser or Node provides it. */
export interface NativeConnection extends Statements {
  close(): void;
  release(): void;
  /** A second connection to the same file, for the calls of `later`. */
  openLater(): Promise<LaterConnection>;
}

type LaterConnection = LaterStatements & { close(): Promise<void> };

/** A synchronous connection in the form that `later` needs. */
export const promised = (connection: Statements & { close(): void }): LaterConnection => ({
  exec: async (script) => connection.exec(script),
  run: async (sql, values) => connection.run(sql, values),
  first: async (sql, values) => connection.first(sql, values),
  all: async (sql, values) => connection.all(sql, values),
  close: async () => connection.close(),
});

const takeTurn = createTurns(30_000, () =>
  withSqliteCode(new Error('database is locked: another transaction has not ended.')),
);

function attempt<Result>(call: () => Result): Result {
  try {
    return call();
  } catch (error) {
    throw withSqliteCode(error);
  }
}

async function attemptLater<Result>(call: () => Promise<Result>): Promise<Result> {
  try {
    return await call();
  } catch (error) {
    throw withSqliteCode(error);
  }
}

const laterStatements = (
  use: <Result>(call: (connection: LaterStatements) => Promise<Result>) => Promise<Result>,
): LaterStatements => ({
  exec: (script) => use((connection) => connection.exec(script)),
  run: (sql, values) => use((connection) => connection.run(sql, values)),
  first: (sql, values) => use((connection) => connection.first(sql, values)),
  all: (sql, values) => use((connection) => connection.all(sql, values)),
});

async function runTransaction<Result>(
  connection: LaterStatements,
  work: (transaction: LaterStatements) => Promise<Result>,
): Promise<Result> {
  let ended = false;
  /** Settles when every statement started so far has: one left running would land after the transaction. */
  let statements: Promise<unknown> = Promise.resolve();
  const end = async (statement: string) => {
    ended = true;
    await statements;
    await attemptLater(() => connection.exec(statement));
  };

  await attemptLater(() => connection.exec('BEGIN IMMEDIATE'));
  try {
    const result = await work(
      laterStatements(async (call) => {
        if (ended) throw new Error('This database transaction has ended.');
        const statement = attemptLater(() => call(connection));
        statements = Promise.allSettled([statements, statement]);
        return statement;
      }),
    );
    await end('COMMIT');
    return result;
  } catch (error) {
    // After some failures SQLite has undone the transaction itself. The first error is the one that counts.
    await end('ROLLBACK').catch(() => {});
    throw error;
  }
}

const FOREIGN_KEYS = 'PRAGMA foreign_keys = ON';

/** A connection for the app, made from what the phone, the browser or Node provides. */
export function createConnection(fileName: string, open: () => NativeConnection): DatabaseConnection {
  const native = attempt(open);
  let background: Promise<LaterConnection> | null = null;
  let ended = false;

  async function openBackground() {
    const connection = await native.openLater();
    await connection.exec(FOREIGN_KEYS);
    return connection;
  }

  const inTurn = <Result>(work: (connection: LaterConnection) => Promise<Result>) =>
    takeTurn(fileName, async () => {
      if (ended) throw new Error('This database connection is closed.');
      background ??= attemptLater(openBackground);
      background.catch(() => {
        background = null;
      });
      return work(await background);
    });

  const end = (endNative: () => void) => {
    endNative();
    ended = true;
    if (background) void takeTurn(fileName, async () => (await background)?.close());
  };

  attempt(() => native.exec(FOREIGN_KEYS));
  return {
    exec: (script) => attempt(() => native.exec(script)),
    run: (sql, values) => attempt(() => native.run(sql, values)),
    first: (sql, values) => attempt(() => native.first(sql, values)),
    all: (sql, values) => attempt(() => native.all(sql, values)),
    later: {
      ...laterStatements((call) => inTurn((connection) => attemptLater(() => call(connection)))),
      exclusive: (work) => inTurn((connection) => runTransaction(connection, work)),
    },
    close: () => end(native.close),
    release: () => end(native.release),
  };
}

/** Another page has the databases. */
export class DatabasesInUseError extends Error {
  constructor(
    message: string,
    /** Resolves once they can be opened again. */
    readonly untilFree: Promise<void>,
  ) {
    super(message);
  }
}

import startSqlite, {
  type Database,
  type PreparedStatement,
  type Sqlite3Static,
} from '@sqlite.org/sqlite-wasm';
import {
  type NativeConnection,
  promised,
  type SqlRow,
  type SqlValue,
  type Statements,
} from '../database-connection';
import { PAGE_BYTES } from './commit';
import { type MemoryFile, RESERVED } from './memory-file';

/** Starts SQLite from its program at the address, or from the one in its package. */
export function loadSqlite(address?: string): Promise<Sqlite3Static> {
  // It warns about files of its own that aren't used, and of failed statements, which the callers hear of anyway.
  Object.assign(globalThis, { sqlite3ApiConfig: { warn() {} } });
  const locateFile = address ? () => address : undefined;
  return (startSqlite as (options: object) => Promise<Sqlite3Static>)({ locateFile });
}

export interface Files {
  named(fileName: string): MemoryFile;
  /** Whether there is room to write. */
  canStore: boolean;
}

const FILE_SYSTEM = 'page-memory';

/** What a system has to offer SQLite besides files. */
const BORROWED = ['$xRandomness', '$xSleep', '$xCurrentTime', '$xCurrentTimeInt64', '$xFullPathname'];

function installFileSystem({ capi, vfs, wasm }: Sqlite3Static, files: Files) {
  const { SQLITE_OK, SQLITE_BUSY, SQLITE_FULL, SQLITE_IOERR_SHORT_READ, SQLITE_NOTFOUND } = capi;
  /** Each connection's file. SQLite names a connection by the address of its record. */
  const opened = new Map<number, MemoryFile>();
  const fileOf = (connection: number) => opened.get(connection)!;
  const memory = (address: number, length: number) => wasm.heap8u().subarray(address, address + length);

  const io = new capi.sqlite3_io_methods();
  vfs.installVfs({
    io: {
      struct: Object.assign(io, { $iVersion: 1 }),
      methods: {
        xClose(connection) {
          fileOf(connection).leave(connection);
          opened.delete(connection);
          return SQLITE_OK;
        },
        xRead(connection, to, length, at) {
          const found = fileOf(connection).read(memory(to, length), Number(at));
          return found === length ? SQLITE_OK : SQLITE_IOERR_SHORT_READ;
        },
        xWrite(connection, from, length, at) {
          try {
            fileOf(connection).write(memory(from, length), Number(at));
            return SQLITE_OK;
          } catch {
            return SQLITE_FULL;
          }
        },
        xTruncate(connection, size) {
          fileOf(connection).truncate(Number(size));
          return SQLITE_OK;
        },
        xSync: () => SQLITE_OK,
        xFileSize(connection, answer) {
          wasm.poke64(answer, BigInt(fileOf(connection).content.length));
          return SQLITE_OK;
        },
        xLock(connection, level) {
          if (level >= RESERVED && !files.canStore) return SQLITE_FULL;
          return fileOf(connection).lock(connection, level) ? SQLITE_OK : SQLITE_BUSY;
        },
        xUnlock(connection, level) {
          fileOf(connection).unlock(connection, level);
          return SQLITE_OK;
        },
        /** Asked only when there is a journal, which is never a file here. */
        xCheckReservedLock: () => SQLITE_OK,
        xFileControl: () => SQLITE_NOTFOUND,
        xSectorSize: () => PAGE_BYTES,
        xDeviceCharacteristics: () => 0,
      },
    },
  });

  const system = new capi.sqlite3_vfs();
  const standard = new capi.sqlite3_vfs(capi.sqlite3_vfs_find(null));
  vfs.installVfs({
    vfs: {
      name: FILE_SYSTEM,
      struct: Object.assign(system, {
        $iVersion: 2,
        $szOsFile: capi.sqlite3_file.prototype.structInfo.sizeof,
        $mxPathname: 256,
        ...Object.fromEntries(BORROWED.map((name) => [name, Reflect.get(standard, name)])),
      }),
      methods: {
        xOpen(_system, name, connection, flags, flagsAnswer) {
          opened.set(connection, files.named(wasm.cstrToJs(name)!.slice('/'.length)));
          const record = new capi.sqlite3_file(connection);
          record.$pMethods = io.pointer;
          record.dispose();
          wasm.poke32(flagsAnswer, flags);
          return SQLITE_OK;
        },
        xDelete: () => SQLITE_OK,
        /** Asked only about journals. */
        xAccess(_system, _name, _flags, answer) {
          wasm.poke32(answer, 0);
          return SQLITE_OK;
        },
      },
    },
  });
}

const encoder = new TextEncoder();
const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

/** Writes a text straight into SQLite's memory, which takes half the time that its package needs for a record. */
function placeText({ wasm }: Sqlite3Static, text: string): [address: number, length: number] {
  let room = text.length + 16;
  let address = wasm.alloc(room);
  let read = 0;
  let written = 0;
  for (;;) {
    const rest = read === 0 ? text : text.slice(read);
    const step = encoder.encodeInto(rest, wasm.heap8u().subarray(address + written, address + room));
    read += step.read;
    written += step.written;
    if (read === text.length) return [address, written];
    room += Math.ceil(room / 2);
    address = wasm.realloc(address, room);
  }
}

/**
 * Gives the function that reads the statement's present row. Its package would ask for the names of the columns again with
 * each row, and look through every text for its end: in long tables that takes most of the time.
 */
function rowReader({ capi, wasm }: Sqlite3Static, statement: PreparedStatement): () => SqlRow {
  const { sqlite3_column_text, sqlite3_column_bytes } = wasm.exports as Record<
    string,
    (statement: number, column: number) => number
  >;
  const address = statement.pointer as number;
  const names = statement.columnCount > 0 ? statement.getColumnNames() : [];
  function valueIn(column: number): SqlValue {
    if (capi.sqlite3_column_type(address, column) !== capi.SQLITE_TEXT) {
      return statement.get(column) as SqlValue;
    }
    const start = sqlite3_column_text!(address, column);
    return decoder.decode(wasm.heap8u().subarray(start, start + sqlite3_column_bytes!(address, column)));
  }
  return () => {
    const row: SqlRow = {};
    for (let column = 0; column < names.length; column += 1) row[names[column]!] = valueIn(column);
    return row;
  };
}

type Connection = Statements & { close(): void };

function statementsOf(sqlite3: Sqlite3Static, database: Database): Connection {
  const { sqlite3_bind_text, SQLITE_WASM_DEALLOC } = sqlite3.capi;

  function query<Result>(
    sql: string,
    values: SqlValue[],
    use: (statement: PreparedStatement) => Result,
  ): Result {
    const statement = database.prepare(sql);
    try {
      for (const [index, value] of values.entries()) {
        if (typeof value !== 'string') {
          statement.bind(index + 1, value);
        } else {
          const [address, length] = placeText(sqlite3, value);
          database.checkRc(sqlite3_bind_text(statement, index + 1, address, length, SQLITE_WASM_DEALLOC));
        }
      }
      return use(statement);
    } finally {
      statement.finalize();
    }
  }

  function allRows(statement: PreparedStatement): SqlRow[] {
    const readRow = rowReader(sqlite3, statement);
    const rows: SqlRow[] = [];
    while (statement.step()) rows.push(readRow());
    return rows;
  }

  return {
    exec: (script) => void database.exec(script),
    run: (sql, values = []) =>
      query(sql, values, (statement) => {
        allRows(statement);
        return { changes: database.changes() };
      }),
    first: (sql, values = []) =>
      query(sql, values, (statement) => (statement.step() ? rowReader(sqlite3, statement)() : null)),
    all: (sql, values = []) => query(sql, values, allRows),
    close: () => database.close(),
  };
}

const LONGEST_MS = 50;
const LONGEST_WAIT_MS = 250;

/** Until the page has answered what was pressed. A hidden one has nobody to answer, and would be put off for minutes. */
const untilIdle = () =>
  new Promise<void>((resolve) => {
    if (typeof requestIdleCallback === 'undefined' || document.hidden) resolve();
    else requestIdleCallback(() => resolve(), { timeout: LONGEST_WAIT_MS });
  });

/**
 * The calls of `later` keep the page's own thread busy here, thousands of records in a row. So the page may move between
 * them, though not in a transaction: nothing else could be saved meanwhile.
 */
function withPauses(connection: Connection, isInTransaction: () => boolean) {
  let began = 0;
  const afterPause =
    <Given extends unknown[], Result>(call: (...given: Given) => Promise<Result>) =>
    async (...given: Given): Promise<Result> => {
      if (!isInTransaction() && performance.now() - began > LONGEST_MS) {
        await untilIdle();
        began = performance.now();
      }
      return call(...given);
    };
  const { exec, run, first, all, close } = promised(connection);
  return {
    exec: afterPause(exec),
    run: afterPause(run),
    first: afterPause(first),
    all: afterPause(all),
    close,
  };
}

/** Gives the function that opens a connection to a file. */
export function createSqlite(sqlite3: Sqlite3Static, files: Files) {
  installFileSystem(sqlite3, files);

  function connect(fileName: string) {
    const database = new sqlite3.oo1.DB({ filename: fileName, vfs: FILE_SYSTEM });
    // What undoing a transaction takes stays in memory, and only a commit writes to the file.
    database.exec(
      `PRAGMA page_size = ${PAGE_BYTES}; PRAGMA journal_mode = MEMORY; PRAGMA cache_spill = OFF;`,
    );
    const isInTransaction = () => sqlite3.wasm.exports.sqlite3_get_autocommit(database.pointer) === 0;
    return { connection: statementsOf(sqlite3, database), isInTransaction };
  }

  return (fileName: string): NativeConnection => {
    const { connection } = connect(fileName);
    async function openLater() {
      const later = connect(fileName);
      return withPauses(later.connection, later.isInTransaction);
    }
    return { ...connection, release: connection.close, openLater };
  };
}

import type { LaterDatabase, LaterStatements } from '../../platform/database-connection';
import { isRecord } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { RECORD_KINDS } from '../kinds/kinds';
import { canonicalDevelopmentJson } from '../model/values/fingerprint';
import { BACK_FILLS } from './queue/media-transfers';
import { LOAD_DEVELOPMENT_DATABASE_VERSION, LOAD_DEVELOPMENT_SCHEMA_SQL, recordTable } from './tables/schema';

const SCHEMA_NAME = 'load_development';
/** Before this version, commands only said that a record had changed. */
const NAMED_COMMANDS_VERSION = 2;

/** Brings the tables up to date at every opening, whole or not at all, and then what is new in them. */
export async function migrateLoadDevelopmentDatabase(
  database: LaterDatabase,
  migratedAt = nowIso(),
): Promise<void> {
  let isDone = await database.exclusive(async (transaction) => {
    const version = await storedVersion(transaction);
    // A newer app's tables stay exactly as they are.
    if (version !== null && version > LOAD_DEVELOPMENT_DATABASE_VERSION) {
      throw new Error(`Load-development database version ${version} is newer than this app supports.`);
    }
    await freeRevisionNumbers(transaction);
    await transaction.exec(LOAD_DEVELOPMENT_SCHEMA_SQL);
    const areAllTended = await tendNewRows(transaction, migratedAt);
    if (version !== null && version < NAMED_COMMANDS_VERSION)
      await endNamelessCommands(transaction, migratedAt);
    if (version !== LOAD_DEVELOPMENT_DATABASE_VERSION) {
      await noteVersion(transaction, SCHEMA_NAME, LOAD_DEVELOPMENT_DATABASE_VERSION, migratedAt);
    }
    return areAllTended;
  });
  while (!isDone) isDone = await database.exclusive((transaction) => tendNewRows(transaction, migratedAt));
}

/** Null when there are no tables yet. */
async function storedVersion(transaction: LaterStatements): Promise<number | null> {
  const sql = "SELECT 1 FROM sqlite_schema WHERE type = 'table' AND name = 'ld_schema_meta'";
  return (await transaction.first(sql)) && notedVersion(transaction, SCHEMA_NAME);
}

async function notedVersion(transaction: LaterStatements, name: string): Promise<number | null> {
  const row = await transaction.first('SELECT version FROM ld_schema_meta WHERE name = ?', [name]);
  return row && Number(row.version);
}

const noteVersion = (transaction: LaterStatements, name: string, version: number, time: string) =>
  transaction.run('INSERT OR REPLACE INTO ld_schema_meta (name, version, migrated_at) VALUES (?, ?, ?)', [
    name,
    version,
    time,
  ]);

/** Earlier releases took only one revision of each number: not what another phone made of the same plan. */
async function freeRevisionNumbers(transaction: LaterStatements): Promise<void> {
  const sql = "SELECT 1 FROM sqlite_schema WHERE name = 'ld_revisions' AND sql LIKE '%UNIQUE%'";
  if (!(await transaction.first(sql))) return;
  const columns = [...Object.keys(RECORD_KINDS.revisions.columns), 'payload_json'].join(', ');
  // Rows of other tables refer to revisions: that is looked at once all of this is done.
  await transaction.exec(`PRAGMA defer_foreign_keys = ON;
    CREATE TABLE ld_earlier_revisions AS SELECT ${columns} FROM ld_revisions ORDER BY rowid;
    DROP TABLE ld_revisions;
    ${recordTable('revisions')};
    INSERT INTO ld_revisions (${columns}) SELECT ${columns} FROM ld_earlier_revisions ORDER BY rowid;
    DROP TABLE ld_earlier_revisions`);
}

type Tend = (transaction: LaterStatements, after: number, upTo: number) => Promise<unknown>;

/** What every row needs once, whoever wrote it. New and changed rows stand last in their tables. */
const TENDED: [table: string, tend: Tend, weight: number][] = [
  // A run may be as long as dozens of other records.
  ['ld_runs', completeRuns, 40],
  ...BACK_FILLS.map(({ table, sql }): [string, Tend, number] => [
    table,
    (transaction, ...rows) => transaction.run(sql, rows),
    1,
  ]),
];

/** After a restore there are thousands, and the browser's page can answer only between two transactions. */
const ROWS_AT_ONCE = 2000;

/** True once none is left. */
async function tendNewRows(transaction: LaterStatements, time: string): Promise<boolean> {
  let left = ROWS_AT_ONCE;
  for (const [table, tend, weight] of TENDED) {
    const last = await transaction.first(`SELECT max(rowid) AS place FROM ${table}`);
    const lastSeen = (await notedVersion(transaction, table)) ?? 0;
    const upTo = Math.min(Number(last?.place), lastSeen + Math.ceil(left / weight));
    if (upTo <= lastSeen) continue;
    await tend(transaction, lastSeen, upTo);
    await noteVersion(transaction, table, upTo, time);
    left -= weight * (upTo - lastSeen);
    if (left <= 0) return false;
  }
  return true;
}

async function completeRuns(
  transaction: LaterStatements,
  ...rows: [after: number, upTo: number]
): Promise<void> {
  const runs = await transaction.all(
    'SELECT id, payload_json FROM ld_runs WHERE rowid > ? AND rowid <= ?',
    rows,
  );
  for (const { id = null, payload_json } of runs) {
    const stored = String(payload_json);
    const complete = normalizeLegacyDevelopmentRunPayload(stored);
    if (complete === stored) continue;
    await transaction.run(
      'UPDATE ld_runs SET rowid = (SELECT max(rowid) + 1 FROM ld_runs), payload_json = ? WHERE id = ?',
      [complete, id],
    );
  }
}

const endNamelessCommands = (transaction: LaterStatements, time: string) =>
  transaction.run(
    `UPDATE ld_outbox SET state = 'superseded', last_error = ?, next_attempt_at = NULL, updated_at = ?
      WHERE operation = 'upsert'`,
    [
      'Legacy generic outbox item retained locally; reopen and save the record to create a canonical command intent.',
      time,
    ],
  );

/** Gives the results of a stored run the lists that older ones lack. The same text when they lack none. */
export function normalizeLegacyDevelopmentRunPayload(text: string): string {
  const run = parsed(text);
  if (!isRecord(run) || !Array.isArray(run.results)) return text;
  const results = run.results.map((result: unknown) => {
    if (!isRecord(result)) return result;
    const missing = ['captures', 'functionObservations'].filter((name) => !Array.isArray(result[name]));
    return missing.length === 0
      ? result
      : { ...result, ...Object.fromEntries(missing.map((name) => [name, []])) };
  });
  const isComplete = results.every((result, i) => result === (run.results as unknown[])[i]);
  return isComplete ? text : canonicalDevelopmentJson({ ...run, results });
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

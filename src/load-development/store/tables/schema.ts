/*
 * Builds the SQL that makes the tables and indexes of the store. The tables of the records are
 * derived from `RECORD_KINDS`, so a column, reference or index added to a kind shows up here by
 * itself; the tables for drafts, syncing and media are written out by hand. Everything ends in one
 * list with the tables ahead of their indexes, because SQLite can't index a table that isn't there
 * yet. Every statement says IF NOT EXISTS, so the list can run again on a database that has it
 * all.
 */
import { COLLECTIONS, RECORD_KINDS } from '../../kinds/kinds';
import { keyColumn, referencesOf } from '../../kinds/record-members';
import type { Collection } from '../../model/records/snapshot';

/** Rises when stored rows need work that can't be repeated at every opening: see `migration.ts`. */
export const LOAD_DEVELOPMENT_DATABASE_VERSION = 13;

/**
 * Columns are picked by name, whatever their kind: a new column that holds a number has to be
 * added here. As TEXT, SQLite would keep 10 as '10' and sort it before '9'.
 */
const NUMBERS = ['revision_number', 'revision'];

/**
 * Goes through the columns of the kind and writes one definition for each, then appends the unique
 * groups. The kind alone decides the result, so the same kind gives the same text each time.
 */
export function recordTable(name: Collection): string {
  const { table, columns, nullable = [], unique = [] } = RECORD_KINDS[name];
  // The keys are paths within the record, not column names, since references are declared by path.
  // Only those asked by 'row' become foreign keys; the others get no REFERENCES clause, so the
  // database won't enforce them.
  const parents = new Map(
    referencesOf(name)
      .filter(({ askedBy }) => askedBy === 'row')
      .map(({ path, to }) => [path, RECORD_KINDS[to].table]),
  );
  // `payload_json` comes last, behind the columns that repeat parts of the record. Its null path
  // says that no single member of the record fills it. Code that inserts without naming the
  // columns depends on this order.
  const lines = Object.entries({ ...columns, payload_json: null }).map(([column, path]) => {
    const parent = parents.get(path ?? '');
    // Parts that don't apply are false or undefined and drop out in the filter: a key column `id`
    // that isn't nullable becomes `id TEXT PRIMARY KEY NOT NULL`. NOT NULL is needed even there,
    // as SQLite lets a text key be null. A text key also leaves the rowid a number of its own,
    // which `changeRecord` raises and the snapshots read by.
    return [
      column,
      NUMBERS.includes(column) ? 'INTEGER' : 'TEXT',
      column === keyColumn(name) && 'PRIMARY KEY',
      !nullable.includes(column) && 'NOT NULL',
      parent && `REFERENCES ${parent} (id) ON DELETE RESTRICT`,
    ]
      .filter(Boolean)
      .join(' ');
  });
  // Each entry is a group: ['a', 'b'] becomes UNIQUE (a, b), which lets either value repeat but
  // not the pair.
  const constraints = unique.map((together) => `UNIQUE (${together.join(', ')})`);
  // SQLite compares the name alone. A table that exists keeps its old columns, so a changed kind
  // reaches phones already in use only through a migration.
  return `CREATE TABLE IF NOT EXISTS ${table} (${[...lines, ...constraints].join(', ')})`;
}

/**
 * These hold no record kinds, so snapshots never read them. Deleting a plan takes its drafts
 * along, while a profile or revision that a draft names can't be deleted.
 * `ld_local_commit_intents` has the account as its whole key: one intent for each account at a
 * time.
 */
const OTHER_TABLES = [
  `CREATE TABLE IF NOT EXISTS ld_schema_meta (
    name TEXT PRIMARY KEY NOT NULL,
    version INTEGER NOT NULL,
    migrated_at TEXT NOT NULL
  )`,
  // What is being typed on this phone. It is no record yet, and never leaves the phone.
  `CREATE TABLE IF NOT EXISTS ld_plan_editor_drafts (
    account_id TEXT NOT NULL,
    profile_id TEXT NOT NULL REFERENCES ld_profiles (id) ON DELETE RESTRICT,
    plan_id TEXT NOT NULL REFERENCES ld_plans (id) ON DELETE CASCADE,
    base_revision_id TEXT NOT NULL REFERENCES ld_revisions (id) ON DELETE RESTRICT,
    sequence INTEGER NOT NULL,
    payload_json TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    PRIMARY KEY (account_id, plan_id, base_revision_id)
  )`,
  `CREATE TABLE IF NOT EXISTS ld_outbox (
    id TEXT PRIMARY KEY NOT NULL,
    account_id TEXT NOT NULL,
    entity_type TEXT NOT NULL,
    entity_id TEXT NOT NULL,
    operation TEXT NOT NULL,
    payload_json TEXT NOT NULL,
    state TEXT NOT NULL,
    attempt_count INTEGER NOT NULL DEFAULT 0,
    next_attempt_at TEXT,
    last_error TEXT,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  )`,
  `CREATE TABLE IF NOT EXISTS ld_sync_journal (
    account_id TEXT NOT NULL,
    transaction_id TEXT NOT NULL,
    request_body_json TEXT NOT NULL,
    outbox_ids_json TEXT NOT NULL,
    state TEXT NOT NULL CHECK (state IN ('pending', 'confirmed', 'rejected')),
    created_at TEXT NOT NULL,
    confirmed_at TEXT,
    receipt_json TEXT,
    PRIMARY KEY (account_id, transaction_id)
  )`,
  `CREATE TABLE IF NOT EXISTS ld_local_commit_intents (
    account_id TEXT PRIMARY KEY NOT NULL,
    operation_id TEXT NOT NULL,
    identity_json TEXT NOT NULL,
    created_at TEXT NOT NULL
  )`,
  `CREATE TABLE IF NOT EXISTS ld_sync_conflicts (
    id TEXT PRIMARY KEY NOT NULL,
    account_id TEXT NOT NULL,
    entity_type TEXT NOT NULL,
    entity_id TEXT NOT NULL,
    local_fingerprint TEXT NOT NULL,
    remote_fingerprint TEXT NOT NULL,
    local_payload_json TEXT NOT NULL,
    remote_payload_json TEXT NOT NULL,
    pending_command_ids_json TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('unresolved', 'resolved_keep_local', 'resolved_accept_remote')),
    resolution_command_id TEXT,
    detected_at TEXT NOT NULL,
    resolved_at TEXT,
    UNIQUE (account_id, entity_type, entity_id, local_fingerprint, remote_fingerprint)
  )`,
  `CREATE TABLE IF NOT EXISTS ld_canonical_projection_receipts (
    account_id TEXT NOT NULL,
    command_id TEXT NOT NULL,
    entity_type TEXT NOT NULL
      CHECK (entity_type IN ('rifle_projectile_profile', 'development_plan', 'test_run')),
    entity_id TEXT NOT NULL,
    snapshot_fingerprint TEXT NOT NULL,
    PRIMARY KEY (account_id, command_id)
  )`,
  `CREATE TABLE IF NOT EXISTS ld_media_locations (
    account_id TEXT NOT NULL,
    record_type TEXT NOT NULL CHECK (record_type IN ('evidence', 'artifact')),
    record_id TEXT NOT NULL,
    content_hash TEXT NOT NULL,
    local_uri TEXT NOT NULL,
    verified_at TEXT NOT NULL,
    PRIMARY KEY (account_id, record_type, record_id)
  )`,
  `CREATE TABLE IF NOT EXISTS ld_media_transfers (
    account_id TEXT NOT NULL,
    profile_id TEXT NOT NULL,
    record_type TEXT NOT NULL CHECK (record_type IN ('evidence', 'artifact')),
    record_id TEXT NOT NULL,
    content_hash TEXT NOT NULL,
    mime_type TEXT NOT NULL,
    local_uri TEXT NOT NULL,
    state TEXT NOT NULL CHECK (state IN ('pending', 'uploaded', 'too_large')),
    last_error TEXT,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    PRIMARY KEY (account_id, record_type, record_id)
  )`,
];

/** Each for the rows of one account. */
const OTHER_INDEXES: [name: string, table: string, columns: string][] = [
  ['ld_plan_editor_drafts_scope_idx', 'ld_plan_editor_drafts', 'profile_id, plan_id, updated_at'],
  ['ld_outbox_pending_idx', 'ld_outbox', 'state, next_attempt_at, created_at'],
  ['ld_outbox_entity_idx', 'ld_outbox', 'entity_type, entity_id, state'],
  ['ld_sync_conflicts_owner_idx', 'ld_sync_conflicts', 'status, detected_at'],
  [
    'ld_canonical_projection_receipts_entity_idx',
    'ld_canonical_projection_receipts',
    'entity_type, entity_id',
  ],
  ['ld_media_transfers_pending_idx', 'ld_media_transfers', 'state, updated_at'],
];

/**
 * The columns stay one string, as the kind writes them. `account_id` is put in front later, for
 * these and the other indexes alike, so a kind shouldn't name it itself.
 */
const RECORD_INDEXES = COLLECTIONS.flatMap((name) => {
  const { table, indexes } = RECORD_KINDS[name];
  return Object.entries(indexes).map(([index, columns]): (typeof OTHER_INDEXES)[number] => [
    index,
    table,
    columns,
  ]);
});

/**
 * The first covers pending rows only: an account can have many confirmed or rejected transactions,
 * but inserting a second pending one fails.
 */
const UNIQUE_INDEXES = [
  `CREATE UNIQUE INDEX IF NOT EXISTS ld_sync_journal_one_pending_owner_idx
    ON ld_sync_journal (account_id) WHERE state = 'pending'`,
  `CREATE UNIQUE INDEX IF NOT EXISTS ld_local_commit_intents_operation_idx
    ON ld_local_commit_intents (account_id, operation_id)`,
];

/** Makes what is missing and leaves what is there. */
export const LOAD_DEVELOPMENT_SCHEMA_STATEMENTS: readonly string[] = Object.freeze([
  ...COLLECTIONS.map(recordTable),
  ...OTHER_TABLES,
  ...[...RECORD_INDEXES, ...OTHER_INDEXES].map(
    ([name, table, columns]) => `CREATE INDEX IF NOT EXISTS ${name} ON ${table} (account_id, ${columns})`,
  ),
  ...UNIQUE_INDEXES,
]);

/**
 * The join puts semicolons between the statements and the template adds the last one, so the text
 * can run as a single script.
 */
export const LOAD_DEVELOPMENT_SCHEMA_SQL = `${LOAD_DEVELOPMENT_SCHEMA_STATEMENTS.join(';\n')};`;

import type { SqlValue } from '../../platform/database-connection';
import { nowIso } from '../../shared/times';
import type { StoreHandle } from './handle';
import { type Collection, RECORD_KINDS, type RecordIn, type RecordKind } from './record-kinds';

/** The column by which the kind's records are known. */
export const keyColumn = (name: Collection): string => Object.keys(RECORD_KINDS[name].columns)[0]!;

/** What a column repeats of the record. */
export function columnValue<Name extends Collection>(
  name: Name,
  record: RecordIn<Name>,
  column: string,
): SqlValue {
  const kind: RecordKind<RecordIn<Name>> = RECORD_KINDS[name];
  return valueAt(record, kind.columns[column] ?? '');
}

export function valueAt(record: object, path: string): SqlValue {
  const value = path
    .split('.')
    .reduce<unknown>(
      (part, member) => (part as Record<string, unknown> | null | undefined)?.[member],
      record,
    );
  return (value as SqlValue | undefined) ?? null;
}

export const keyOf = <Name extends Collection>(name: Name, record: RecordIn<Name>): string =>
  String(columnValue(name, record, keyColumn(name)));

/** Looks by the id alone: an id that another account holds isn't free. */
export async function storedPayload(
  handle: StoreHandle,
  name: Collection,
  id: string,
): Promise<string | null> {
  const { table } = RECORD_KINDS[name];
  const row = await handle.first(`SELECT payload_json FROM ${table} WHERE ${keyColumn(name)} = ?`, [id]);
  return row && String(row.payload_json);
}

export interface RecordRow<Item> {
  record: Item;
  /** The text as which it is stored. */
  payload: string;
}

export async function storedRecord<Name extends Collection>(
  handle: StoreHandle,
  name: Name,
  id: string,
): Promise<RecordRow<RecordIn<Name>> | null> {
  const payload = await storedPayload(handle, name, id);
  return payload === null ? null : { record: JSON.parse(payload), payload };
}

/** What the columns repeat of the record, and the time of the save where it holds none. */
function columnValues<Name extends Collection>(
  name: Name,
  record: RecordIn<Name>,
  columns: readonly string[],
  savedAt: string,
): SqlValue[] {
  const kind: RecordKind<RecordIn<Name>> = RECORD_KINDS[name];
  return columns.map((column) =>
    kind.columns[column] === null ? savedAt : columnValue(name, record, column),
  );
}

/** One statement for all of them: each costs a phone several ways to the database and back. */
export async function insertRecords<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  records: readonly RecordRow<RecordIn<Name>>[],
  savedAt = nowIso(),
): Promise<void> {
  const { table, columns } = RECORD_KINDS[name];
  const names = Object.keys(columns);
  const rows = Array(records.length).fill(`(${'?, '.repeat(names.length)}?)`);
  await transaction.run(
    `INSERT INTO ${table} (${names.join(', ')}, payload_json) VALUES ${rows.join(', ')}`,
    records.flatMap(({ record, payload }) => [...columnValues(name, record, names, savedAt), payload]),
  );
}

/**
 * Puts the payload in place of the stored one, with the columns that the kind lets change. The row moves to the end of
 * its table, where the next snapshot looks for what is new.
 */
export async function changeRecord<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
  payload: string,
  savedAt = nowIso(),
): Promise<void> {
  const { table, changes = [] } = RECORD_KINDS[name];
  const set = [...changes, 'payload_json'].map((column) => `${column} = ?`).join(', ');
  await transaction.run(
    `UPDATE ${table} SET rowid = (SELECT max(rowid) + 1 FROM ${table}), ${set}
      WHERE ${keyColumn(name)} = ? AND account_id = ?`,
    [...columnValues(name, record, changes, savedAt), payload, keyOf(name, record), transaction.accountId],
  );
}

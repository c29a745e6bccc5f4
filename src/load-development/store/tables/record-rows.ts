import type { SqlValue } from '../../../platform/database-connection';
import { nowIso } from '../../../shared/times';
import { kindOf, RECORD_KINDS } from '../../kinds/kinds';
import { columnValue, keyColumn, keyOf } from '../../kinds/record-members';
import type { Collection, RecordIn } from '../../model/records/snapshot';
import type { StoreHandle } from './handle';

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

export function readRecord<Name extends Collection>(name: Name, payload: string): RecordIn<Name> {
  const { label, repair } = kindOf(name);
  let stored: RecordIn<Name>;
  try {
    stored = JSON.parse(payload);
  } catch (cause) {
    throw new Error(`${label} cannot be read: what this phone has stored of it is damaged.`, { cause });
  }
  return repair?.(stored) ?? stored;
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
  return payload === null ? null : { record: readRecord(name, payload), payload };
}

/** What the columns repeat of the record, and the time of the save where it holds none. */
function columnValues<Name extends Collection>(
  name: Name,
  record: RecordIn<Name>,
  columns: readonly string[],
  savedAt: string,
): SqlValue[] {
  const kind = kindOf(name);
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
  changes = kindOf(name).versions?.columns ?? [],
): Promise<void> {
  const { table } = kindOf(name);
  const set = [...changes, 'payload_json'].map((column) => `${column} = ?`).join(', ');
  await transaction.run(
    `UPDATE ${table} SET rowid = (SELECT max(rowid) + 1 FROM ${table}), ${set}
      WHERE ${keyColumn(name)} = ? AND account_id = ?`,
    [...columnValues(name, record, changes, savedAt), payload, keyOf(name, record), transaction.accountId],
  );
}

/** The same with all columns, for a record of a kind that has no versions: another phone's takes its place. */
export const replaceRecord = <Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
  payload: string,
): Promise<void> =>
  changeRecord(transaction, name, record, payload, nowIso(), Object.keys(kindOf(name).columns));

import { canonicalDevelopmentJson } from '../model/fingerprint';
import { enqueue, type StoreHandle, type WriteOptions } from './handle';
import { queueCommand } from './outbox';
import { portableRecordJson } from './portable-content';
import { type Collection, RECORD_KINDS, type RecordIn, type RecordKind } from './record-kinds';
import {
  changeRecord,
  columnValue,
  insertRecords,
  keyColumn,
  keyOf,
  type RecordRow,
  storedPayload,
} from './record-rows';

export function assertOwner(accountId: string, record: { accountId: string | null }, label: string): void {
  if (record.accountId !== accountId) {
    throw new Error(`${label} cannot be written across account boundaries.`);
  }
}

async function ensureProfileScope(handle: StoreHandle, profileId: string): Promise<void> {
  const sql = 'SELECT 1 FROM ld_profiles WHERE id = ? AND account_id = ?';
  if (!(await handle.first(sql, [profileId, handle.accountId]))) {
    throw new Error('The target rifle/projectile workspace does not exist for this account.');
  }
}

/** Fails unless the record is this account's and belongs where it says. */
export async function assertPlace<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
): Promise<void> {
  const { foreign, label, parents, scope }: RecordKind<RecordIn<Name>> = RECORD_KINDS[name];
  if (foreign && record.accountId !== transaction.accountId) throw new Error(foreign);
  assertOwner(transaction.accountId, record, label);
  if (parents?.profile_id) {
    await ensureProfileScope(transaction, String(columnValue(name, record, 'profile_id')));
  }
  if (scope && !(await sharesScope(transaction, name, record, scope[0]))) throw new Error(scope[1]);
}

/** Whether the parent is stored, and in the same workspace, plan, revision, run and test point as far as it has one. */
async function sharesScope<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
  parentColumn: string,
): Promise<boolean> {
  const { columns, parents } = RECORD_KINDS[name];
  const parentName = parents![parentColumn]!;
  const parent = RECORD_KINDS[parentName];
  const shared = ['account_id', 'profile_id', 'plan_id', 'revision_id', 'run_id', 'test_point_id'].filter(
    (column) => column in columns && column in parent.columns,
  );
  const conditions = [keyColumn(parentName), ...shared].map((column) => `${column} = ?`);
  const values = [parentColumn, ...shared].map((column) => columnValue(name, record, column));
  const sql = `SELECT 1 FROM ${parent.table} WHERE ${conditions.join(' AND ')}`;
  return (await transaction.first(sql, values)) !== null;
}

/** Whether the record is new. Saving it again is harmless; saving another one under its id is refused. */
export async function immutableInsert<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
  payload: string,
  options?: WriteOptions,
): Promise<boolean> {
  const id = keyOf(name, record);
  const stored = await storedPayload(transaction, name, id);
  if (stored === null) {
    await insertRecords(transaction, name, [{ record, payload }]);
    return true;
  }
  if (stored === payload) return false;
  // The server shows where the file lay on another phone, or before it was restored.
  if (
    !enqueue(options) &&
    portableRecordJson(name, JSON.parse(stored)) === portableRecordJson(name, record)
  ) {
    return false;
  }
  throw new Error(`Immutable ${RECORD_KINDS[name].table} record ${id} cannot be changed.`);
}

/** The whole save of a record that never changes. True when it was new. */
export async function saveOnce<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
  options?: WriteOptions,
): Promise<boolean> {
  await assertPlace(transaction, name, record);
  const payload = canonicalDevelopmentJson(record);
  const isNew = await immutableInsert(transaction, name, record, payload, options);
  if (isNew) await queueCommand(transaction, name, record, payload, { ...options, isNew });
  return isNew;
}

/** Writes the newest version of a record that may change. One that says the same leaves the row alone. */
export async function writeNewest<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
  stored: RecordRow<RecordIn<Name>> | null,
  savedAt?: string,
): Promise<{ payload: string; isChanged: boolean }> {
  const payload = canonicalDevelopmentJson(record);
  const isChanged = stored?.payload !== payload;
  if (!stored) await insertRecords(transaction, name, [{ record, payload }], savedAt);
  else if (isChanged) await changeRecord(transaction, name, record, payload, savedAt);
  return { payload, isChanged };
}

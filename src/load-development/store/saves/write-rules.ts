import type { SqlValue } from '../../../platform/database-connection';
import { kindOf, RECORD_KINDS } from '../../kinds/kinds';
import { portableRecordJson } from '../../kinds/portable-content';
import { fileOf } from '../../kinds/record-files';
import { columnValue, isMoved, keyColumn, keyOf, referencesOf, valueAt } from '../../kinds/record-members';
import type { Collection, RecordIn } from '../../model/records/snapshot';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import { queueMediaTransfer } from '../queue/media-transfers';
import { queueCommand } from '../queue/outbox';
import { keepShownVersion } from '../queue/shown-versions';
import { isPulled, type StoreHandle, type WriteOptions } from '../tables/handle';
import {
  changeRecord,
  insertRecords,
  type RecordRow,
  readRecord,
  storedPayload,
  storedRecord,
} from '../tables/record-rows';

export function assertOwner(accountId: string, record: { accountId: string | null }, label: string): void {
  if (record.accountId !== accountId) {
    throw new Error(`${label} cannot be written across account boundaries.`);
  }
}

export async function ensureProfileScope(
  handle: StoreHandle,
  profileId: SqlValue,
  options?: WriteOptions,
): Promise<void> {
  const sql = 'SELECT 1 FROM ld_profiles WHERE id = ? AND account_id = ?';
  if (await handle.first(sql, [profileId, handle.accountId])) return;
  const rest = isPulled(options) ? ' Its records stay on the server.' : '';
  throw new Error(`The target rifle/projectile workspace does not exist for this account.${rest}`);
}

/** Fails unless the record is this account's and belongs where it says. */
export async function assertPlace<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
): Promise<void> {
  const { foreign, label, scope } = kindOf(name);
  const references = referencesOf(name);
  if (foreign && record.accountId !== transaction.accountId) throw new Error(foreign);
  assertOwner(transaction.accountId, record, label);
  const workspace = references.find(({ to }) => to === 'profiles');
  if (workspace) await ensureProfileScope(transaction, valueAt(record, workspace.path));
  if (!scope) return;
  const [path, refusal] = scope;
  const { to } = references.find((reference) => reference.path === path)!;
  if (!(await sharesScope(transaction, name, record, to, valueAt(record, path)))) throw new Error(refusal);
}

const SCOPE = ['account_id', 'profile_id', 'plan_id', 'revision_id', 'run_id', 'test_point_id'];

/** Whether the other record is stored, and in the same workspace, plan, revision, run and test point as far as it has one. */
async function sharesScope<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
  to: Collection,
  id: SqlValue,
): Promise<boolean> {
  const { table, columns } = RECORD_KINDS[to];
  const shared = SCOPE.filter((column) => column in kindOf(name).columns && column in columns);
  const conditions = [keyColumn(to), ...shared].map((column) => `${column} = ?`);
  const values = shared.map((column) => columnValue(name, record, column));
  const sql = `SELECT 1 FROM ${table} WHERE ${conditions.join(' AND ')}`;
  return (await transaction.first(sql, [id, ...values])) !== null;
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
    isPulled(options) &&
    portableRecordJson(name, readRecord(name, stored)) === portableRecordJson(name, record)
  ) {
    return false;
  }
  throw new Error(`Immutable ${RECORD_KINDS[name].table} record ${id} cannot be changed.`);
}

/** Saves a record as its kind is described. False when the store held it already, or a later version of it. */
export async function saveAsDescribed<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
  options?: WriteOptions,
): Promise<boolean> {
  const { proof, versions } = kindOf(name);
  proof?.(record);
  await assertPlace(transaction, name, record);
  return (versions ? saveVersion : saveOnce)(transaction, name, record, options);
}

async function saveOnce<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
  options?: WriteOptions,
): Promise<boolean> {
  const payload = canonicalDevelopmentJson(record);
  const isNew = await immutableInsert(transaction, name, record, payload, options);
  if (!isNew) return false;
  await queueCommand(transaction, name, record, payload, { ...options, isNew });
  const file = fileOf(name, record);
  if (!file) return true;
  // The file of a pulled record goes to the server from the phone that made it.
  const state = isPulled(options) ? 'uploaded' : 'pending';
  await queueMediaTransfer(transaction, file, String(columnValue(name, record, 'created_at')), state);
  return true;
}

/** Saves a record that is proven and in its place, if it says something new. */
export async function saveVersion<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
  options?: WriteOptions,
): Promise<boolean> {
  const stored = await storedRecord(transaction, name, keyOf(name, record));
  const next = stored ? nextVersion(name, stored.record, record, options) : record;
  const { payload, isChanged } = await writeNewest(transaction, name, next, stored);
  if (isChanged || kindOf(name).isAlwaysSent) {
    await queueCommand(transaction, name, next, payload, { ...options, isNew: !stored });
  }
  return isChanged;
}

/** What follows the stored version: the given one, or both in one when the server sent it. */
export function nextVersion<Name extends Collection>(
  name: Name,
  stored: RecordIn<Name>,
  given: RecordIn<Name>,
  options?: WriteOptions,
): RecordIn<Name> {
  const { moved, meeting, assertFollows } = kindOf(name).versions!;
  if (isMoved(name, stored, given)) throw new Error(moved);
  const next = isPulled(options) && 'join' in meeting ? meeting.join(given, stored) : given;
  assertFollows?.(stored, next);
  return next;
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
  if (!stored) {
    await insertRecords(transaction, name, [{ record, payload }], savedAt);
  } else if (isChanged) {
    await keepShownVersion(transaction, name, keyOf(name, record), stored.payload);
    await changeRecord(transaction, name, record, payload, savedAt);
  }
  return { payload, isChanged };
}

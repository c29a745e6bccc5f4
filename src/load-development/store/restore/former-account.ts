import { COLLECTIONS, RECORD_KINDS } from '../../kinds/kinds';
import { workspaceNames } from '../../model/plans/workspace';
import type { RifleProjectileProfile } from '../../model/records/plan-types';
import type { Collection } from '../../model/records/snapshot';
import { canonicalDevelopmentJson, developmentFingerprint } from '../../model/values/fingerprint';
import { OUTSTANDING } from '../queue/outbox-states';
import { findProfile } from '../saves/save-workspace';
import type { StoreHandle } from '../tables/handle';
import { insertRecords, readRecord, replaceRecord } from '../tables/record-rows';

// A server that has lost its data may know the owner by another id. Every record names it, and the ids of the workspaces
// are made of it: they are written anew, the same on each phone.

/** What this phone and the former account's server had settled between them. */
const SETTLED = [
  'ld_outbox',
  'ld_sync_journal',
  'ld_local_commit_intents',
  'ld_sync_conflicts',
  'ld_canonical_projection_receipts',
];

const TABLES_OF_WORKSPACES = [
  ...COLLECTIONS.map((name) => RECORD_KINDS[name])
    .filter(({ columns }) => 'profile_id' in columns)
    .map(({ table }) => table),
  'ld_plan_editor_drafts',
];

/** The workspace of the same rifle and projectile in this account; it is made if there is none. */
async function ownProfile(
  transaction: StoreHandle,
  profile: RifleProjectileProfile,
): Promise<RifleProjectileProfile> {
  const { accountId } = transaction;
  const { rifle, projectile } = profile;
  const known = await findProfile(transaction, rifle.id, projectile.key);
  if (known) return known;
  const names = workspaceNames(accountId, rifle.id, projectile.key);
  // The server gives it new ids of its own.
  const record = { ...profile, ...names, accountId, canonicalScope: null };
  await insertRecords(transaction, 'profiles', [{ record, payload: canonicalDevelopmentJson(record) }]);
  return record;
}

/** What the records of one place are called, before and after. */
type Names = readonly (readonly [before: string, after: string])[];

/**
 * Every text in the records that is one of the names becomes its new one: not where a file lies, though its folder is called
 * after the account. The rows go to the end of their table, where snapshots look for what is new.
 */
async function rename(
  transaction: StoreHandle,
  table: string,
  column: 'account_id' | 'profile_id',
  names: Names,
): Promise<void> {
  const [[formerId, accountId], place] = [names[0]!, names.at(-1)!];
  const payload = names.reduce((text) => `replace(${text}, ?, ?)`, 'payload_json');
  await transaction.run(
    `UPDATE ${table} SET rowid = rowid + (SELECT max(rowid) FROM ${table}), payload_json = ${payload},
        account_id = ?, ${column} = ? WHERE account_id = ? AND ${column} = ?`,
    [...names.flat().map((name) => JSON.stringify(name)), accountId, place[1], formerId, place[0]],
  );
}

async function sealAnew(transaction: StoreHandle, name: Collection, seal: string): Promise<void> {
  const { table } = RECORD_KINDS[name];
  const rows = await transaction.all(`SELECT payload_json FROM ${table} WHERE account_id = ?`, [
    transaction.accountId,
  ]);
  for (const { payload_json } of rows) {
    const stored = readRecord(name, String(payload_json));
    const fingerprint = developmentFingerprint({ ...stored, [seal]: undefined });
    const record = { ...stored, [seal]: fingerprint };
    const payload = canonicalDevelopmentJson(record);
    if (payload !== payload_json) await replaceRecord(transaction, name, record, payload);
  }
}

/** Whether this phone has anything that was developed in the account. */
export async function holdsAccount(handle: StoreHandle, accountId: string): Promise<boolean> {
  const sql = `SELECT 1 FROM ld_profiles WHERE account_id = ?
    UNION ALL SELECT 1 FROM ld_templates WHERE account_id = ?`;
  return (await handle.first(sql, [accountId, accountId])) !== null;
}

/** Whether the server may lack something of these accounts. */
export async function holdsUnsent(handle: StoreHandle, accountIds: readonly string[]): Promise<boolean> {
  const sql = `SELECT 1 FROM ld_outbox WHERE account_id IN (SELECT value FROM json_each(?)) AND ${OUTSTANDING}`;
  return (await handle.first(sql, [JSON.stringify(accountIds)])) !== null;
}

/**
 * Gives this account all that the phone holds of a former one of the same owner. The server hears of it as of everything else
 * that it lacks.
 */
export async function takeOverAccountIn(transaction: StoreHandle, formerId: string): Promise<void> {
  const { accountId } = transaction;
  if (formerId === accountId) throw new Error('An account can’t take the place of itself.');
  const account = [formerId, accountId] as const;
  const rows = await transaction.all('SELECT payload_json FROM ld_profiles WHERE account_id = ?', [formerId]);
  for (const { payload_json } of rows) {
    const profile = readRecord('profiles', String(payload_json));
    const own = await ownProfile(transaction, profile);
    const names: Names = [
      account,
      [profile.scopeFingerprint, own.scopeFingerprint],
      [profile.workspaceId, own.workspaceId],
      [profile.id, own.id],
    ];
    for (const table of TABLES_OF_WORKSPACES) await rename(transaction, table, 'profile_id', names);
    await transaction.run(
      'UPDATE ld_media_transfers SET account_id = ?, profile_id = ? WHERE account_id = ? AND profile_id = ?',
      [accountId, own.id, formerId, profile.id],
    );
  }
  await rename(transaction, 'ld_templates', 'account_id', [account]);
  await transaction.run('UPDATE ld_media_locations SET account_id = ? WHERE account_id = ?', [
    accountId,
    formerId,
  ]);
  for (const name of COLLECTIONS) {
    const { seal } = RECORD_KINDS[name];
    if (seal) await sealAnew(transaction, name, seal);
  }
  for (const table of [...SETTLED, 'ld_profiles']) {
    await transaction.run(`DELETE FROM ${table} WHERE account_id = ?`, [formerId]);
  }
}

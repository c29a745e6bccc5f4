import type { SqlRow, SqlValue } from '../../../platform/database-connection';
import { COLLECTIONS, kindOf } from '../../kinds/kinds';
import { hasReport } from '../../kinds/outcome-kinds';
import { type FileOfRecord, fileOf } from '../../kinds/record-files';
import { columnValue, keyOf } from '../../kinds/record-members';
import type { Collection, LoadDevelopmentSnapshot, RecordIn } from '../../model/records/snapshot';
import { canonicalDevelopmentJson, developmentFingerprint } from '../../model/values/fingerprint';
import { createDevelopmentId } from '../../model/values/ids';
import { queueMediaTransfer } from '../queue/media-transfers';
import { queueCommand } from '../queue/outbox';
import { OUTSTANDING, outstandingIds, settleCommands, withdrawUnsent } from '../queue/outbox-states';
import { keepShownVersion } from '../queue/shown-versions';
import type { StoreHandle } from '../tables/handle';
import { readRecord } from '../tables/record-rows';

// A server that was put back from a backup, or set up anew, has lost what phones sent it since. And an archive brings
// records of which no phone has told it.

const MOST_AT_ONCE = 1000;

const nameOf = (entityType: unknown, entityId: unknown): string => `${entityType}:${entityId}`.toLowerCase();

const isJoined = (name: Collection): boolean => {
  const { versions } = kindOf(name);
  return versions !== null && 'join' in versions.meeting;
};

/**
 * Queues what the server's whole history doesn't hold. That is given by the ids of its commands and by its records: its
 * word for their kind and their ids, alone and with the fingerprint of each version. What is queued already goes as it is,
 * in its turn.
 *
 * It must be queued before anything is read from such a server: what others have made of an older state would pass for
 * news. A record stands behind those that it names, or nobody could read the server's history.
 *
 * False when there is more: what the owner saves meanwhile needn't wait for all of it. Until then `done` grows.
 */
export async function queueUnheardRecordsIn(
  transaction: StoreHandle,
  snapshot: LoadDevelopmentSnapshot,
  heard: ReadonlySet<string>,
  done: Set<string>,
): Promise<boolean> {
  if (done.size === 0) await sendLaterFilesAgain(transaction, heard);
  await renameTried(transaction, heard);
  const { queued, sent, shown } = await lastCommands(transaction);
  const isUnheard = <Name extends Collection>(name: Name, record: RecordIn<Name>): boolean => {
    const { command, pulledAs, versions } = kindOf(name);
    const id = keyOf(name, record);
    const ownName = nameOf(command.entityType, id);
    const there = nameOf(pulledAs ?? command.entityType, id);
    // No command tells which of the other phones' entries a joined record holds.
    if (isJoined(name)) return !heard.has(`${there} ${developmentFingerprint(record)}`);
    const last = versions ? [sent.get(ownName), shown.get(there)] : [];
    return !heard.has(there) || last.some((commandId) => commandId !== undefined && !heard.has(commandId));
  };
  // A revision stands behind the one that it was made of, whatever the clocks said.
  const revisions = [...snapshot.revisions].sort((a, b) => a.revisionNumber - b.revisionNumber);
  // Of an audit without a report this phone knows only that there is one.
  const audits = snapshot.audits.filter(hasReport);
  const ordered = { ...snapshot, revisions, audits };
  let count = 0;
  for (const name of COLLECTIONS) {
    for (const record of ordered[name]) {
      const ownName = nameOf(kindOf(name).command.entityType, keyOf(name, record));
      if (done.has(ownName) || !isUnheard(name, record)) continue;
      if (count === MOST_AT_ONCE) return false;
      await forgetSent(transaction, name, record, heard);
      await (queued.has(ownName) ? queueBehind : queueAnew)(transaction, name, record);
      done.add(ownName);
      count += 1;
    }
  }
  return true;
}

/**
 * Queues the workspaces that the server knows by their names alone, from a phone that was lost before it told more: the other
 * phones take over no record of a workspace that they haven't heard of.
 */
export async function queueUntoldWorkspacesIn(transaction: StoreHandle): Promise<void> {
  const untold = await transaction.all(
    `SELECT payload_json FROM ld_profiles AS profile WHERE account_id = ?
      AND NOT EXISTS (SELECT 1 FROM ld_outbox
        WHERE account_id = profile.account_id AND entity_type = 'profile' AND entity_id = profile.id)
      AND NOT EXISTS (SELECT 1 FROM ld_canonical_projection_receipts
        WHERE account_id = profile.account_id AND entity_type = 'rifle_projectile_profile' AND entity_id = profile.id
          AND command_id <> entity_id)`,
    [transaction.accountId],
  );
  for (const { payload_json } of untold) {
    const payload = String(payload_json);
    await queueCommand(transaction, 'profiles', readRecord('profiles', payload), payload, { isNew: true });
  }
}

/** Of each record the command that waits, the last one that was sent from here, and the last one that the server showed. */
async function lastCommands(handle: StoreHandle) {
  const read = async (table: string, columns: string, condition = 'TRUE') => {
    const rows = await handle.all(
      `SELECT entity_type, entity_id, ${columns} FROM ${table} WHERE account_id = ? AND ${condition}
        GROUP BY entity_type, entity_id`,
      [handle.accountId],
    );
    return new Map(rows.map((row) => [nameOf(row.entity_type, row.entity_id), String(row.id)]));
  };
  return {
    queued: await read('ld_outbox', 'id', OUTSTANDING),
    sent: await read('ld_outbox', 'id, max(rowid)', "state = 'delivered'"),
    shown: await read('ld_canonical_projection_receipts', 'command_id AS id, max(rowid)'),
  };
}

/** What the server has lost is nothing that it and this phone have in common. */
async function forgetSent<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
  heard: ReadonlySet<string>,
): Promise<void> {
  const { command, pulledAs } = kindOf(name);
  const id = keyOf(name, record);
  // Where another phone made it, this one has nothing to set against what that makes of it next.
  await keepShownVersion(transaction, name, id, canonicalDevelopmentJson(record));
  const isOfRecord = 'account_id = ? AND entity_type = ? AND entity_id = ?';
  const sent = await transaction.all(`SELECT id FROM ld_outbox WHERE ${isOfRecord} AND state = 'delivered'`, [
    transaction.accountId,
    command.entityType,
    id,
  ]);
  const lost = sent.map((row) => String(row.id)).filter((commandId) => !heard.has(commandId));
  await settleCommands(transaction, lost, {
    state: 'superseded',
    lastError: 'The server’s history no longer held this change.',
  });
  // A phone that was set up with another's data may still send it under its old name, and that is news then.
  const seen = await transaction.all(
    `SELECT command_id AS id FROM ld_canonical_projection_receipts WHERE ${isOfRecord}`,
    [transaction.accountId, pulledAs ?? null, id],
  );
  await renameUnheard(transaction, seen, heard);
}

/** What was sent before, and is lost again, goes under a new name: other phones would take the old one for what they have seen. */
async function renameTried(transaction: StoreHandle, heard: ReadonlySet<string>): Promise<void> {
  const tried = await transaction.all(
    "SELECT id FROM ld_outbox WHERE account_id = ? AND state IN ('pending', 'failed') AND attempt_count > 0",
    [transaction.accountId],
  );
  await renameUnheard(transaction, tried, heard);
}

async function renameUnheard(
  transaction: StoreHandle,
  commands: readonly SqlRow[],
  heard: ReadonlySet<string>,
): Promise<void> {
  for (const { id } of commands) {
    if (heard.has(String(id))) continue;
    const values = [createDevelopmentId('outbox'), id!];
    await transaction.run('UPDATE ld_outbox SET id = ?, attempt_count = 0 WHERE id = ?', values);
    await transaction.run(
      'UPDATE ld_canonical_projection_receipts SET command_id = ? WHERE command_id = ? AND account_id = ?',
      [...values, transaction.accountId],
    );
  }
}

/** Lets what waits to be sent of a record stand behind all that is queued so far, with what that doesn't say yet. */
async function queueBehind<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
): Promise<void> {
  const { entityType } = kindOf(name).command;
  const waiting = await outstandingIds(transaction, entityType, keyOf(name, record));
  if (isJoined(name)) {
    // What waits holds the entries of this phone. The record also has those of others, which the server may have lost.
    await withdrawUnsent(transaction, waiting);
    await queueAnew(transaction, name, record);
    return;
  }
  for (const id of waiting) {
    await transaction.run(
      'UPDATE ld_outbox SET rowid = (SELECT max(rowid) + 1 FROM ld_outbox) WHERE id = ?',
      [id],
    );
  }
}

/** It goes under a new name, too. */
async function queueAnew<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
): Promise<void> {
  await queueCommand(transaction, name, record, canonicalDevelopmentJson(record), { isNew: true });
  const file = fileOf(name, record);
  if (file?.localUri) await sendFileAgain(transaction, file, String(columnValue(name, record, 'created_at')));
}

async function sendFileAgain(transaction: StoreHandle, file: FileOfRecord, time: string): Promise<void> {
  await queueMediaTransfer(transaction, file, time);
  await sendFilesAgain(transaction, 'record_type = ? AND record_id = ?', [file.recordType, file.recordId]);
}

/** A file can follow its record by days: what the server got after the last change that it still has is lost, too. */
async function sendLaterFilesAgain(transaction: StoreHandle, heard: ReadonlySet<string>): Promise<void> {
  const delivered = await transaction.all(
    "SELECT id, updated_at FROM ld_outbox WHERE account_id = ? AND state = 'delivered'",
    [transaction.accountId],
  );
  const timesOf = (isHeld: boolean) =>
    delivered
      .filter(({ id }) => heard.has(String(id)) === isHeld)
      .map(({ updated_at }) => String(updated_at))
      .sort();
  const [firstLost] = timesOf(false);
  if (firstLost === undefined) return;
  // What was sent since the server was put back says nothing of what it has lost.
  const last =
    timesOf(true)
      .filter((time) => time <= firstLost)
      .at(-1) ?? '';
  await sendFilesAgain(transaction, "state = 'uploaded' AND updated_at >= ?", [last]);
}

/** Also those that came from another phone, from where they lie on this one. */
async function sendFilesAgain(transaction: StoreHandle, which: string, values: SqlValue[]): Promise<void> {
  await transaction.run(
    `UPDATE ld_media_transfers AS transfer SET state = 'pending', local_uri = coalesce((
        SELECT local_uri FROM ld_media_locations AS location
          WHERE location.account_id = transfer.account_id AND location.record_type = transfer.record_type
            AND location.record_id = transfer.record_id AND location.content_hash = transfer.content_hash
      ), local_uri)
      WHERE account_id = ? AND ${which}`,
    [transaction.accountId, ...values],
  );
}

import { isSha256 } from '../../../shared/sha256';
import { isServerUuid } from '../../../shared/uuid';
import { RECORD_KINDS } from '../../kinds/kinds';
import { createDevelopmentId } from '../../model/values/ids';
import { NAMED, outstandingIds, settleCommands } from '../queue/outbox-states';
import { withdrawEarlierThan } from '../queue/overtaken';
import type { StoreHandle } from '../tables/handle';
import { CONTESTED, type ContestedKind, contestedKind } from './server-versions';

/**
 * Says that the phone has seen a command of the server's history, or was restored from it. The server shows a command
 * again whenever a sync was cut short, and by then the record may hold something newer.
 *
 * The phone's own commands are known by their ids: their receipts have no fingerprint. Nor have those of versions that one
 * stands for which the owner has to choose about.
 */
export interface CanonicalProjectionReceipt {
  accountId: string;
  commandId: string;
  entityType: string;
  entityId: string;
  snapshotFingerprint: string;
}

export function validateCanonicalProjectionReceipt(
  receipt: CanonicalProjectionReceipt,
  accountId: string,
): void {
  if (receipt.accountId !== accountId) {
    throw new Error('Canonical projection receipt crossed the authenticated account boundary.');
  }
  const members: [isValid: boolean, name: string][] = [
    [isServerUuid(receipt.commandId), 'command ID'],
    [contestedKind(receipt.entityType) !== null, 'entity type'],
    [isServerUuid(receipt.entityId), 'entity ID'],
    [isSha256(receipt.snapshotFingerprint), 'snapshot fingerprint'],
  ];
  const invalid = members.find(([isValid]) => !isValid);
  if (invalid) throw new Error(`Canonical projection receipt ${invalid[1]} is invalid.`);
}

/** The id of a pulled command as receipts and the queue have it. */
export function pulledCommandId(given: string): string {
  const id = given.trim().toLowerCase();
  if (isServerUuid(id)) return id;
  throw new Error('Remote Load Development projection command ID is invalid.');
}

const MEMBERS = {
  account_id: 'accountId',
  command_id: 'commandId',
  entity_type: 'entityType',
  entity_id: 'entityId',
  snapshot_fingerprint: 'snapshotFingerprint',
} as const satisfies Record<string, keyof CanonicalProjectionReceipt>;

export async function insertReceipts(
  transaction: StoreHandle,
  receipts: readonly CanonicalProjectionReceipt[],
): Promise<void> {
  const values = Object.values(MEMBERS).map((member) => `json_extract(value, '$.${member}')`);
  await transaction.run(
    `INSERT INTO ld_canonical_projection_receipts (${Object.keys(MEMBERS).join(', ')})
      SELECT ${values.join(', ')} FROM json_each(?) WHERE TRUE ON CONFLICT DO NOTHING`,
    [JSON.stringify(receipts)],
  );
}

/** Whether there is a receipt of the command. One that says something else of it is refused, or outdated. */
export async function hasReceipt(
  transaction: StoreHandle,
  expected: CanonicalProjectionReceipt,
  mayBeOutdated: boolean,
): Promise<boolean> {
  const receipt = await transaction.first(
    'SELECT * FROM ld_canonical_projection_receipts WHERE account_id = ? AND command_id = ?',
    [expected.accountId, expected.commandId],
  );
  if (!receipt) return false;
  if (Object.entries(MEMBERS).every(([column, member]) => receipt[column] === expected[member])) return true;
  if (mayBeOutdated) return false;
  if (receipt.snapshot_fingerprint === '') return true;
  throw new Error(
    'Remote Load Development projection does not match its imported canonical command receipt.',
  );
}

/** Notes what the server shows now, also in place of what the command said before the server had lost it. */
export async function replaceReceipt(
  transaction: StoreHandle,
  receipt: CanonicalProjectionReceipt,
): Promise<void> {
  await transaction.run(
    'DELETE FROM ld_canonical_projection_receipts WHERE account_id = ? AND command_id = ?',
    [receipt.accountId, receipt.commandId],
  );
  await insertReceipts(transaction, [receipt]);
}

/** The receipt of the version that the server showed last, or of the last one that says this. */
const lastReceipt = (
  handle: StoreHandle,
  entityType: string,
  entityId: string,
  fingerprint: string | null = null,
) =>
  handle.first(
    `SELECT command_id, snapshot_fingerprint FROM ld_canonical_projection_receipts
      WHERE account_id = ? AND entity_type = ? AND entity_id = ?
        AND snapshot_fingerprint = coalesce(?, snapshot_fingerprint) ORDER BY rowid DESC LIMIT 1`,
    [handle.accountId, entityType, entityId, fingerprint],
  );

/** The fingerprint of the version that the server showed last; null before it has shown any. */
export async function lastShown(
  handle: StoreHandle,
  entityType: string,
  entityId: string,
): Promise<string | null> {
  const receipt = await lastReceipt(handle, entityType, entityId);
  return receipt && String(receipt.snapshot_fingerprint);
}

/** The command with which the server has shown this version; null where it named none. */
export async function lastCommandSaying(
  handle: StoreHandle,
  entityType: string,
  entityId: string,
  fingerprint: string,
): Promise<string | null> {
  const receipt = await lastReceipt(handle, entityType, entityId, fingerprint);
  return receipt && String(receipt.command_id);
}

/**
 * Notes that the server's history holds these commands of this phone, all that came before them being known here, and gives
 * whether there are any. Whatever became of its reply, the server has them.
 */
export async function noteShownCommandsIn(
  transaction: StoreHandle,
  ids: readonly string[],
): Promise<boolean> {
  const { accountId } = transaction;
  const own = await transaction.all(
    `SELECT id, entity_type, entity_id, state FROM ld_outbox WHERE ${NAMED} ORDER BY rowid`,
    [accountId, JSON.stringify(ids)],
  );
  const waiting = own.filter(({ state }) => state === 'pending' || state === 'failed');
  if (waiting.length > 0) {
    const waitingIds = waiting.map(({ id }) => String(id));
    await settleCommands(transaction, waitingIds, { state: 'delivered' });
    // A phone that was set up with this one's data may have sent them, without what waits here before them.
    await withdrawEarlierThan(transaction, waitingIds);
  }
  const receipts = own.flatMap(({ id, entity_type, entity_id }) => {
    const name = CONTESTED.find((kind) => RECORD_KINDS[kind].command.entityType === entity_type);
    if (!name) return [];
    return {
      accountId,
      commandId: String(id),
      entityType: RECORD_KINDS[name].pulledAs!,
      entityId: String(entity_id),
      snapshotFingerprint: '',
    };
  });
  if (receipts.length > 0) await insertReceipts(transaction, receipts);
  return own.length > 0;
}

/** What was withdrawn here can still come from a phone that was set up with this one's data, and is that one's then. */
export async function disownWithdrawnIn(transaction: StoreHandle, commandId: string): Promise<void> {
  await transaction.run(
    "UPDATE ld_outbox SET id = ? WHERE account_id = ? AND id = ? AND state = 'superseded'",
    [createDevelopmentId('outbox'), transaction.accountId, commandId],
  );
}

/** Whether nothing stands behind this version in the server's history, as far as the phone knows. */
export async function isNewestThere(
  handle: StoreHandle,
  name: ContestedKind,
  entityId: string,
  fingerprint: string,
): Promise<boolean> {
  if (await hasUnseenCommand(handle, name, entityId)) return false;
  const last = await lastShown(handle, RECORD_KINDS[name].pulledAs!, entityId);
  return last === null || last === fingerprint;
}

/** Every change that is made here is queued. What waits, or was sent and not shown yet, is the server's last word. */
export async function isLastWordOurs(
  handle: StoreHandle,
  name: ContestedKind,
  entityId: string,
): Promise<boolean> {
  const waiting = await outstandingIds(handle, RECORD_KINDS[name].command.entityType, entityId);
  return waiting.length > 0 || hasUnseenCommand(handle, name, entityId);
}

/**
 * Whether the server has taken a version from this phone that it hasn't shown yet: another phone's may stand before it.
 * They are shown in the order in which they were sent.
 */
async function hasUnseenCommand(
  handle: StoreHandle,
  name: ContestedKind,
  entityId: string,
): Promise<boolean> {
  const unseen = await handle.first(
    `SELECT 1 FROM ld_outbox AS sent WHERE rowid = (
        SELECT max(rowid) FROM ld_outbox
          WHERE account_id = ? AND entity_type = ? AND entity_id = ? AND state = 'delivered' AND operation <> 'shown')
      AND NOT EXISTS (SELECT 1 FROM ld_canonical_projection_receipts
        WHERE account_id = sent.account_id AND command_id = sent.id)`,
    [handle.accountId, RECORD_KINDS[name].command.entityType, entityId],
  );
  return unseen !== null;
}

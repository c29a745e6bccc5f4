import { isSha256 } from '../../../shared/sha256';
import { isServerUuid } from '../../../shared/uuid';
import type { StoreHandle } from '../tables/handle';
import { contestedKind } from './server-versions';

/**
 * Says that the phone has seen a command of the server's history, or was restored from it. The server shows a command
 * again whenever a sync was cut short, and by then the record may hold something newer.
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
      SELECT ${values.join(', ')} FROM json_each(?)`,
    [JSON.stringify(receipts)],
  );
}

/** Whether there is a receipt of the command. One that says something else of it is refused. */
export async function hasReceipt(
  transaction: StoreHandle,
  expected: CanonicalProjectionReceipt,
): Promise<boolean> {
  const receipt = await transaction.first(
    'SELECT * FROM ld_canonical_projection_receipts WHERE account_id = ? AND command_id = ?',
    [expected.accountId, expected.commandId],
  );
  if (!receipt) return false;
  if (Object.entries(MEMBERS).every(([column, member]) => receipt[column] === expected[member])) return true;
  throw new Error(
    'Remote Load Development projection does not match its imported canonical command receipt.',
  );
}

import type { StoreHandle } from '../tables/handle';
import { settleCommands } from './outbox-states';

/**
 * The server doesn't take these commands. Of each record that they are about only the last version waits on, for that holds
 * all of it. Gives what is withdrawn.
 */
export async function withdrawOvertakenIn(
  transaction: StoreHandle,
  ids: readonly string[],
): Promise<readonly string[]> {
  const rows = await transaction.all(
    `SELECT id FROM ld_outbox AS earlier
      WHERE account_id = ? AND state IN ('pending', 'failed')
        AND (entity_type, entity_id) IN (
          SELECT entity_type, entity_id FROM ld_outbox WHERE id IN (SELECT value FROM json_each(?)))
        AND EXISTS (SELECT 1 FROM ld_outbox AS later
          WHERE later.account_id = earlier.account_id AND later.entity_type = earlier.entity_type
            AND later.entity_id = earlier.entity_id AND later.rowid > earlier.rowid
            AND later.operation <> 'shown' AND later.state <> 'superseded')`,
    [transaction.accountId, JSON.stringify(ids)],
  );
  const overtaken = rows.map(({ id }) => String(id));
  await settleCommands(transaction, overtaken, {
    state: 'superseded',
    lastError: 'A later version of the record holds all of it.',
  });
  return overtaken;
}

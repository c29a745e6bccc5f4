import type { StoreHandle } from '../tables/handle';
import { settleCommands } from './outbox-states';

/**
 * Of each record that these commands are about, only the last version waits on, for that holds all of it: the server has it
 * already, or doesn't take the earlier ones. Gives what is withdrawn.
 */
export async function withdrawOvertakenIn(
  transaction: StoreHandle,
  ids: readonly string[],
): Promise<readonly string[]> {
  const rows = await transaction.all(
    `SELECT earlier.id FROM (
        SELECT account_id, entity_type, entity_id, max(rowid) AS place FROM ld_outbox
          WHERE account_id = ? AND operation <> 'shown' AND state <> 'superseded' AND (entity_type, entity_id) IN (
            SELECT entity_type, entity_id FROM ld_outbox WHERE id IN (SELECT value FROM json_each(?)))
          GROUP BY entity_type, entity_id) AS last
      JOIN ld_outbox AS earlier ON earlier.account_id = last.account_id
        AND earlier.entity_type = last.entity_type AND earlier.entity_id = last.entity_id
      WHERE earlier.state IN ('pending', 'failed') AND earlier.rowid < last.place`,
    [transaction.accountId, JSON.stringify(ids)],
  );
  const overtaken = rows.map(({ id }) => String(id));
  await settleCommands(transaction, overtaken, {
    state: 'superseded',
    lastError: 'A later version of the record holds all of it.',
  });
  return overtaken;
}

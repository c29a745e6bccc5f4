import type { StoreHandle } from '../tables/handle';
import { settleCommands } from './outbox-states';

// A version of a record holds all of the earlier ones.

/** Withdraws what waits of a record before the last of the versions that the condition names, and gives what that was. */
async function withdrawBefore(
  transaction: StoreHandle,
  versions: string,
  ids: readonly string[],
): Promise<readonly string[]> {
  const rows = await transaction.all(
    `SELECT earlier.id FROM (
        SELECT account_id, entity_type, entity_id, max(rowid) AS place FROM ld_outbox
          WHERE +account_id = ? AND ${versions} GROUP BY entity_type, entity_id) AS last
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

const AMONG = 'id IN (SELECT value FROM json_each(?))';

/** The server doesn't take these commands: of each record that they are about only the last version waits on. */
export const withdrawOvertakenIn = (transaction: StoreHandle, ids: readonly string[]) =>
  withdrawBefore(
    transaction,
    `operation <> 'shown' AND state <> 'superseded'
      AND (entity_type, entity_id) IN (SELECT entity_type, entity_id FROM ld_outbox WHERE ${AMONG})`,
    ids,
  );

/** The server has these commands already: nothing that was queued before them may come behind. */
export const withdrawEarlierThan = (transaction: StoreHandle, ids: readonly string[]) =>
  withdrawBefore(transaction, AMONG, ids);

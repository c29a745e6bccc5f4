import type { DevelopmentRun } from '../../model/records/run-types';
import type { StoreHandle } from '../tables/handle';
import { readRecord } from '../tables/record-rows';

/** The runs as the server knows them: as it heard of them last from this phone, or has shown them to it since. */
export async function listHeardRuns(
  handle: StoreHandle,
  runIds: readonly string[],
): Promise<ReadonlyMap<string, DevelopmentRun>> {
  const rows = await handle.all(
    `SELECT entity_id, payload_json FROM ld_outbox WHERE rowid IN (
      SELECT max(rowid) FROM ld_outbox
        WHERE account_id = ? AND entity_type = 'run' AND state = 'delivered'
          AND entity_id IN (SELECT value FROM json_each(?))
        GROUP BY entity_id)`,
    [handle.accountId, JSON.stringify(runIds)],
  );
  return new Map(rows.map((row) => [String(row.entity_id), readRecord('runs', String(row.payload_json))]));
}

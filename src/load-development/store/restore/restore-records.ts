import { COLLECTIONS } from '../../kinds/kinds';
import type { Collection, LoadDevelopmentSnapshot, RecordIn } from '../../model/records/snapshot';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import type { StoreHandle } from '../tables/handle';
import { insertRecords } from '../tables/record-rows';

const RECORDS_A_STATEMENT = 100;

/** Stores new records of all kinds, parents first, and counts them. The server hears nothing of them. */
export async function restoreRecords(
  transaction: StoreHandle,
  records: Partial<LoadDevelopmentSnapshot>,
  savedAt: string,
): Promise<number> {
  let count = 0;
  const restoreAll = async <Name extends Collection>(name: Name, given: readonly RecordIn<Name>[] = []) => {
    // The templates that come with the app have no account, and no row.
    const own = given.filter(({ accountId }) => accountId !== null);
    for (let start = 0; start < own.length; start += RECORDS_A_STATEMENT) {
      const some = own.slice(start, start + RECORDS_A_STATEMENT);
      const stored = some.map((record) => ({ record, payload: canonicalDevelopmentJson(record) }));
      await insertRecords(transaction, name, stored, savedAt);
    }
    count += own.length;
  };
  for (const name of COLLECTIONS) await restoreAll(name, records[name]);
  return count;
}

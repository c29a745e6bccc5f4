import { canonicalDevelopmentJson } from '../../model/fingerprint';
import type { StoreHandle } from '../handle';
import { COLLECTIONS, type Collection, type RecordIn } from '../record-kinds';
import { insertRecord } from '../record-rows';
import type { LoadDevelopmentSnapshot } from '../record-types';

/** Stores new records of all kinds, parents first, and counts them. The server hears nothing of them. */
export async function insertRecords(
  transaction: StoreHandle,
  records: Partial<LoadDevelopmentSnapshot>,
  savedAt: string,
): Promise<number> {
  let count = 0;
  const insertAll = async <Name extends Collection>(name: Name, list: readonly RecordIn<Name>[] = []) => {
    for (const record of list) {
      // The templates that come with the app have no account, and no row.
      if (record.accountId === null) continue;
      await insertRecord(transaction, name, record, canonicalDevelopmentJson(record), savedAt);
      count += 1;
    }
  };
  for (const name of COLLECTIONS) await insertAll(name, records[name]);
  return count;
}

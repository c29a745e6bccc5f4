import type { SqlRow } from '../../../platform/database-connection';
import { storageTrace } from '../../../shared/trace';
import { COLLECTIONS, RECORD_KINDS } from '../../kinds/kinds';
import { keyOf } from '../../kinds/record-members';
import type { Collection, LoadDevelopmentSnapshot, RecordIn } from '../../model/records/snapshot';
import type { StoreHandle } from './handle';
import { readRecord } from './record-rows';

type AnyRecord = RecordIn<Collection>;

/** A record with what puts it in its place. */
interface HeldRecord {
  id: string;
  rowid: number;
  time: string;
  record: AnyRecord;
}

/** What has been read of an account so far: of each kind, all rows up to the last one. */
export type HeldRecords = Readonly<
  Record<Collection, { lastRow: number; held: readonly HeldRecord[]; records: readonly AnyRecord[] }>
>;

export const NOTHING_HELD = Object.fromEntries(
  COLLECTIONS.map((name) => [name, { lastRow: 0, held: [], records: [] }]),
) as unknown as HeldRecords;

/** The phone's screen can answer between two reads. */
const ROWS_A_READ = 250;

/**
 * New and changed rows stand last in their tables. One statement looks behind the last rows of all tables: once it finds
 * nothing more, all that was read is the store as it was at that moment, whatever was saved meanwhile.
 */
const NEW_ROWS = `${COLLECTIONS.map(
  (name) => `SELECT '${name}' AS name, rowid AS place, ${orderColumn(name)} AS time, payload_json
    FROM ${RECORD_KINDS[name].table} NOT INDEXED WHERE rowid > ? AND account_id = ?`,
).join(' UNION ALL ')} LIMIT ${ROWS_A_READ}`;

function orderColumn(name: Collection): string {
  const { newestFirst, columns } = RECORD_KINDS[name];
  return newestFirst || !('created_at' in columns) ? 'updated_at' : 'created_at';
}

/**
 * Reads what is new since the last time. A record that didn't change stays the same object, and so does the list of a
 * kind of which none did.
 */
export async function readNewRecords(handle: StoreHandle, known: HeldRecords): Promise<HeldRecords> {
  const news = newsSince(known);
  let rows: SqlRow[];
  do {
    rows = await handle.all(
      NEW_ROWS,
      COLLECTIONS.flatMap((name) => [news[name].lastRow, handle.accountId]),
    );
    readRows(news, rows);
  } while (rows.length === ROWS_A_READ);
  return withNews(known, news);
}

type News = Record<Collection, { lastRow: number; records: Map<string, HeldRecord> }>;

export const newsSince = (known: HeldRecords) =>
  Object.fromEntries(
    COLLECTIONS.map((name) => [name, { lastRow: known[name].lastRow, records: new Map() }]),
  ) as News;

export function readRows(news: News, rows: readonly SqlRow[]): void {
  for (const row of rows) {
    const name = row.name as Collection;
    const record = readRow(name, row);
    news[name].lastRow = Number(row.place);
    if (record) news[name].records.set(record.id, record);
  }
}

export function withNews(known: HeldRecords, news: News): HeldRecords {
  const changed = COLLECTIONS.filter((name) => news[name].lastRow !== known[name].lastRow).map((name) => {
    const { lastRow, records } = news[name];
    const kept = known[name].held.filter(({ id }) => !records.has(id));
    const held = inOrder(name, [...kept, ...records.values()]);
    return [name, { lastRow, held, records: held.map(({ record }) => record) }];
  });
  return { ...known, ...Object.fromEntries(changed) };
}

/** Null for a row that can't be read: it must not keep the owner from all others. */
function readRow(name: Collection, row: SqlRow): HeldRecord | null {
  try {
    const record = readRecord(name, String(row.payload_json));
    return { id: keyOf(name, record), rowid: Number(row.place), time: String(row.time), record };
  } catch (error) {
    storageTrace('repo.record.unreadable', {}, error);
    return null;
  }
}

/** Records of one millisecond stand as they were added; of a kind that changes, and so moves, by their ids. */
function inOrder(name: Collection, records: HeldRecord[]): HeldRecord[] {
  const { versions, newestFirst } = RECORD_KINDS[name];
  const sign = newestFirst ? -1 : 1;
  const compare = (a: HeldRecord, b: HeldRecord): number => {
    if (a.time !== b.time) return a.time < b.time ? -sign : sign;
    if (!versions) return a.rowid - b.rowid;
    return a.id < b.id ? -1 : 1;
  };
  // Mostly they are in order already, which is soon seen. Sorting thousands takes a phone long.
  const isSorted = records.every((record, i) => i === 0 || compare(records[i - 1]!, record) < 0);
  return isSorted ? records : records.sort(compare);
}

/** The whole account, or one workspace with the templates of the account. */
export function snapshotOf(known: HeldRecords, profileId?: string): LoadDevelopmentSnapshot {
  const isShown = (record: AnyRecord) =>
    ('rifleProjectileProfileId' in record ? record.rifleProjectileProfileId : record.id) === profileId;
  const lists = COLLECTIONS.map((name) => {
    const { records } = known[name];
    return [name, profileId && !RECORD_KINDS[name].isShared ? records.filter(isShown) : records];
  });
  return Object.fromEntries(lists);
}

/** Before anything was read. */
export const EMPTY_LOAD_DEVELOPMENT_SNAPSHOT = snapshotOf(NOTHING_HELD);

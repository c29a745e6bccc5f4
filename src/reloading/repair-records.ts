import { personalListNormalizer } from '../document/repair/item-list';
import { withId } from '../document/repair/values';
import { firstText } from '../shared/first-text';
import { isRecord, type Stored, textOf } from '../shared/stored-values';
import type { ReloadBatchRow } from './batch/batch-row';
import { RELOAD_RECORD_SCHEMA_VERSION } from './batch/batch-types';
import { UNDATED } from './batch/create-batch';
import { FLAT_MEASUREMENT_NAMES } from './batch/flat-values';
import { normalizeReloadRecordBatch } from './batch/repair-batch';
import { normalizeReloadPhotoDraft, type ReloadPhotoDraft } from './photo/draft';
import { readText } from './reading';

/**
 * Every row with its batch; one that gives none stays as it is stored. Whoever opens a batch repairs its values: to look
 * through those of years would hold up every start.
 */
export const repairReloadBatches = personalListNormalizer((entry): ReloadBatchRow => {
  const stored = withReadableValues(withId(entry, 'reload'));
  if (isWholeBatch(stored.recordV2)) return stored as ReloadBatchRow;
  const recordV2 =
    normalizeReloadRecordBatch(stored.recordV2 ?? stored) ?? normalizeReloadRecordBatch(dated(stored));
  return (recordV2 ? { ...stored, recordV2 } : stored) as ReloadBatchRow;
});

const TEXTS = ['loadedAt', 'lot', 'notes', 'cartridge', 'powder', 'bullet', 'primer', 'brass'];
const NUMBERS = [
  'rounds',
  'powderChargeGrains',
  'grainsOfSome',
  'bulletWeightGrains',
  ...FLAT_MEASUREMENT_NAMES,
];

/** Lists show these values as they stand in the row, and one that is an object would keep the others from opening. */
function withReadableValues(row: Stored): Stored {
  const isOdd = (name: string) => typeof row[name] === 'object' && row[name] !== null;
  const texts = TEXTS.filter(isOdd).map((name) => [name, textOf(row[name])]);
  const numbers = NUMBERS.filter(isOdd).map((name) => [name, null]);
  return texts.length + numbers.length > 0 ? { ...row, ...Object.fromEntries([...texts, ...numbers]) } : row;
}

const isWholeBatch = (record: unknown): boolean =>
  isRecord(record) &&
  record.schemaVersion === RELOAD_RECORD_SCHEMA_VERSION &&
  Array.isArray(record.pages) &&
  [record.id, record.loadId, record.loadedAt].every(readText);

/** Older releases let the date of a batch be emptied, and its rounds must not be lost with it. */
const dated = ({ recordV2, loadedAt }: Stored): unknown =>
  isRecord(recordV2) && Array.isArray(recordV2.pages)
    ? { ...recordV2, loadedAt: firstText(recordV2.loadedAt, loadedAt, UNDATED) }
    : null;

interface DraftContext {
  /** Stands in for the owner that a draft lacks. */
  ownerUserId: string;
  /** Stands in for its load. */
  activeLoadId: string;
}

export const repairReloadPhotoDrafts = personalListNormalizer<ReloadPhotoDraft, DraftContext>(
  (stored, _position, { ownerUserId, activeLoadId }) =>
    normalizeReloadPhotoDraft(stored, ownerUserId || 'local-owner', activeLoadId),
  ({ loadId }, { activeLoadId }) => Boolean(loadId || !activeLoadId),
);

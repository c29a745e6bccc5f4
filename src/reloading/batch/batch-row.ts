import type { StoredRecord } from '../../document/local-data';
import type { HeldGrains } from '../../records/charges/held-rounds';
import { listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { readNumberOrNull } from '../reading';
import { measuredMean } from './aggregate';
import { photoOf } from './artifact';
import type { ReloadRecordBatch } from './batch-types';
import { reloadBatchDisplayNumber } from './create-batch';
import {
  FLAT_MEASUREMENT_NAMES,
  FLAT_MEASUREMENTS,
  type FlatMeasurement,
  POWDER_CHARGE_KEY,
} from './flat-values';
import type { LoadedWith } from './loaded-with';
import { normalizeReloadRecordBatch } from './repair-batch';
import type { LoadSaid } from './seen-recipe';
import type { SaidOfRounds } from './spent-rounds';

/** A batch's main values, where lists and older releases look for them. */
interface FlatBatch extends Record<FlatMeasurement, number | null> {
  id: string;
  loadId: string;
  loadedAt: string;
  lot: string;
  rounds: number;
  powderChargeGrains: number;
  grainsOfSome?: HeldGrains;
  notes: string;
  photoUri?: string;
  photoDraftId?: string;
  photoMediaId?: string | null;
  createdAt: string;
  updatedAt: string;
  /** What the batch was called before its date was corrected: boxes and sheets still say so. */
  formerNumbers?: readonly string[];
  /** The same where its owner has given it another name. */
  formerNames?: string[];
  /** Batches from before the app kept it lack it. */
  loadSaid?: LoadSaid;
  saidOfRounds?: SaidOfRounds;
  notedWith?: NotedWith;
  /** Its charge was emptied, because nobody knows it; says nothing once there is one again. */
  isChargeUnknown?: true;
}

/** Notes that one phone has written while another one gave the batch another charge. They may speak of either. */
export interface NotedWith {
  notes: string;
  powderChargeGrains: number;
}

/** How the document stores a batch: the whole record beside its main values. */
export type ReloadBatchRow = StoredRecord & FlatBatch & LoadedWith & { recordV2?: ReloadRecordBatch };

export const reloadRecordBatchToLegacy = (batch: ReloadRecordBatch): FlatBatch => ({
  ...mainValues(batch),
  ...photoLink(batch),
});

function mainValues(batch: ReloadRecordBatch) {
  const { id, loadId, loadedAt, lot, notes, grainsOfSome, createdAt, updatedAt } = batch;
  const measurements = FLAT_MEASUREMENT_NAMES.map((name) => [
    name,
    mainValue(batch, FLAT_MEASUREMENTS[name]),
  ]);
  return {
    id,
    loadId,
    loadedAt,
    lot,
    rounds: batch.intendedRoundCount ?? 0,
    powderChargeGrains: batch.powderChargeGrains ?? mainValue(batch, POWDER_CHARGE_KEY) ?? 0,
    ...(grainsOfSome && { grainsOfSome }),
    ...(Object.fromEntries(measurements) as Record<FlatMeasurement, number | null>),
    notes,
    createdAt,
    updatedAt,
  };
}

function photoLink(batch: ReloadRecordBatch) {
  const photo = photoOf(batch);
  return { ...(photo && { photoUri: photo.uri, photoDraftId: photo.id }), photoMediaId: null };
}

/** What was entered for the whole batch, else the mean of its rounds. */
const mainValue = (batch: ReloadRecordBatch, key: string): number | null =>
  readNumberOrNull(batch.cells.find(({ fieldKey }) => fieldKey === key)?.proposed) ??
  measuredMean(batch, key);

/** The row to store for a batch, with what only the row that it replaces knows. */
export function storedBatchFromRecord(batch: ReloadRecordBatch, existing: Stored = {}): ReloadBatchRow {
  const { grainsOfSome: _, ...others } = existing;
  return {
    ...others,
    ...mainValues(batch),
    ...unmeasuredValues(batch, existing),
    ...formerNumbers(batch, existing),
    ...emptiedCharge(batch, existing),
    // A photo stays linked as it was first.
    ...(existing.photoUri ? {} : photoLink(batch)),
    lot: batch.lot || batch.displayNumber,
    rounds: batch.intendedRoundCount ?? batch.aggregate.measuredRoundCount,
    recordV2: batch,
  };
}

function formerNumbers({ id, displayNumber }: ReloadRecordBatch, row: Stored) {
  const { loadedAt } = membersOf(row.recordV2);
  const before = loadedAt ? reloadBatchDisplayNumber(loadedAt, id) : '';
  const known = [...listOf(row.formerNumbers).map(textOf), before];
  const former = [...new Set(known)].filter((number) => number && number !== displayNumber);
  return former.length > 0 || row.formerNumbers ? { formerNumbers: former } : {};
}

/** Each form asks before it takes the only charge from rounds that exist. */
function emptiedCharge(batch: ReloadRecordBatch, { recordV2 }: Stored) {
  if (mainValues(batch).powderChargeGrains > 0) return {};
  const before = normalizeReloadRecordBatch(recordV2);
  return before && mainValues(before).powderChargeGrains > 0 ? { isChargeUnknown: true as const } : {};
}

/** Measurements that the batch's form has no field for. */
function unmeasuredValues({ template }: ReloadRecordBatch, row: Stored) {
  const isMeasured = (name: FlatMeasurement) =>
    template.fields.some(({ key }) => key === FLAT_MEASUREMENTS[name]);
  const names = FLAT_MEASUREMENT_NAMES.filter((name) => !isMeasured(name) && row[name] !== undefined);
  return Object.fromEntries(names.map((name) => [name, row[name]]));
}

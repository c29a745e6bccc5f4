import { readHeldGrains } from '../../records/charges/held-rounds';
import type { Stored } from '../../shared/stored-values';
import { readNumberOrNull, readText } from '../reading';
import { measuredMean } from './aggregate';
import { storedBatchFromRecord } from './batch-row';
import type { ReloadRecordBatch } from './batch-types';
import { withLoadedAt } from './create-batch';
import { FLAT_MEASUREMENT_NAMES, FLAT_MEASUREMENTS, POWDER_CHARGE_KEY } from './flat-values';
import { enterReloadBatchNumber } from './manual-entry';
import { normalizeReloadRecordBatch } from './repair-batch';
import { roundsOf } from './round-count';

type Edit = (batch: ReloadRecordBatch, value: unknown) => ReloadRecordBatch;

/** Whoever enters what the rounds have on average lets it follow them again. */
const enterMeasurement =
  (fieldKey: string): Edit =>
  (batch, value) => {
    const entered = readNumberOrNull(value);
    const isMeasured = entered === measuredMean(batch, fieldKey);
    return enterReloadBatchNumber(batch, fieldKey, isMeasured ? null : entered);
  };

/** What a new main value changes in the worksheet record. */
const EDITS: Readonly<Record<string, Edit>> = {
  loadedAt: (batch, value) => withLoadedAt(batch, readText(value)),
  lot: (batch, value) => ({ ...batch, lot: readText(value) }),
  rounds: (batch, value) => ({ ...batch, intendedRoundCount: readNumberOrNull(value) }),
  notes: (batch, value) => ({ ...batch, notes: readText(value) }),
  powderChargeGrains(batch, value) {
    const charged = { ...batch, powderChargeGrains: readNumberOrNull(value) };
    const cell = batch.cells.find(({ fieldKey }) => fieldKey === POWDER_CHARGE_KEY);
    return (cell?.proposed ?? null) === null ? charged : enterMeasurement(POWDER_CHARGE_KEY)(charged, value);
  },
  grainsOfSome: (batch, value) => ({ ...batch, grainsOfSome: readHeldGrains(value, readNumberOrNull) }),
  ...Object.fromEntries(
    FLAT_MEASUREMENT_NAMES.map((name) => [name, enterMeasurement(FLAT_MEASUREMENTS[name])]),
  ),
};

/**
 * A stored row with new main values, in its worksheet record as well. Only what differs from before is taken over: a
 * value may be the mean of the rounds, and must go on following them.
 */
export function editReloadBatchRow(stored: Stored, values: Stored, at: string): Stored {
  const edited = { ...stored, ...values };
  const record = normalizeReloadRecordBatch(stored.recordV2);
  if (!record) return edited;
  const known: Stored = { ...stored, rounds: roundsOf(stored) };
  const batch = Object.entries(EDITS)
    .filter(([name]) => name in values && values[name] !== known[name])
    .reduce((current, [name, edit]) => edit(current, values[name]), record);
  return storedBatchFromRecord({ ...batch, updatedAt: at }, edited);
}

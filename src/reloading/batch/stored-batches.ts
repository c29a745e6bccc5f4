import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { normalizeReloadWorksheetTemplate, type ReloadWorksheetTemplate } from '../worksheet/template';
import { measuredMean } from './aggregate';
import { type ReloadBatchRow, storedBatchFromRecord } from './batch-row';
import type { ReloadRecordBatch } from './batch-types';
import { FLAT_MEASUREMENTS, type FlatMeasurement } from './flat-values';
import { type LoadedWith, loadedWith } from './loaded-with';
import { hasImportedReloadEvidence } from './manual-entry';
import { normalizeReloadRecordBatch } from './repair-batch';
import { loadSaidBy } from './seen-recipe';

/** The rows as the repair leaves them: all but hopeless ones hold a batch, which `recordBatchOf` reads. */
type Batches = Pick<LocalData, 'reloadBatches'>;

export const batchRows = ({ reloadBatches }: Batches): readonly ReloadBatchRow[] =>
  reloadBatches as ReloadBatchRow[];

export const findBatchRow = (document: Batches, id: string | null): ReloadBatchRow | undefined =>
  batchRows(document).find((row) => row.id === id);

/** The form that a row's batch was recorded on: to find that out, its values needn't be read. */
export const worksheetOf = ({ recordV2 }: ReloadBatchRow): ReloadWorksheetTemplate | null =>
  recordV2 ? normalizeReloadWorksheetTemplate(recordV2.template) : null;

/** The whole batch of a row; null for a row that no repair could make sense of. */
export const recordBatchOf = (row: ReloadBatchRow | undefined): ReloadRecordBatch | null =>
  normalizeReloadRecordBatch(row?.recordV2);

/** A measurement as cards tell it: rounds that were measured know better than whoever spoke of the whole batch. */
export function toldMeasurement(row: ReloadBatchRow, name: FlatMeasurement): number | null {
  const batch = recordBatchOf(row);
  return (batch && measuredMean(batch, FLAT_MEASUREMENTS[name])) ?? row[name] ?? null;
}

export const findRecordBatch = (document: LocalData, id: string | null): ReloadRecordBatch | null =>
  recordBatchOf(findBatchRow(document, id));

/** The same for a batch that photos can go into: one that was put away takes nothing in. */
export function findActiveBatch(document: LocalData, id: string | null): ReloadRecordBatch | null {
  const row = findBatchRow(document, id);
  return row && isPersonalItemVisible(row) ? recordBatchOf(row) : null;
}

/** The batch with what its load says today, unless it was compared with that load before. */
function besideLoad(row: ReloadBatchRow, { loads }: Pick<LocalData, 'loads'>): ReloadBatchRow {
  const load = row.loadSaid?.loadId !== row.loadId && loads.find(({ id }) => id === row.loadId);
  return load ? { ...row, loadSaid: loadSaidBy(load) } : row;
}

/** `rounds`: what they were loaded with in place of what the load says. */
export const withNewRow = (document: LocalData, row: ReloadBatchRow, rounds: LoadedWith = {}): LocalData => ({
  ...document,
  reloadBatches: [
    besideLoad({ ...loadedWith(row.loadId, document), ...row, ...rounds }, document),
    ...document.reloadBatches,
  ],
});

/** A form begins with the charge of its load, and asks whoever empties that. A photo may only tell of none. */
function leftOutCharge({ loadId, recordV2: batch, ...row }: ReloadBatchRow, { loads }: LocalData) {
  const isTyped = batch?.powderChargeGrains === null && !hasImportedReloadEvidence(batch);
  const ofLoad = loads.find(({ id }) => id === loadId)?.powderChargeGrains ?? 0;
  return isTyped && row.powderChargeGrains === 0 && ofLoad > 0 ? { isChargeUnknown: true as const } : {};
}

/** The document with the batch in its place, or in front when it is new; `rounds` as in `withNewRow`. */
export function withRecordBatch(
  document: LocalData,
  batch: ReloadRecordBatch,
  rounds?: LoadedWith,
): LocalData {
  const existing = findBatchRow(document, batch.id);
  const row = storedBatchFromRecord(batch, existing);
  if (!existing) return withNewRow(document, { ...row, ...leftOutCharge(row, document) }, rounds);
  const saved = besideLoad({ ...row, ...rounds }, document);
  const reloadBatches = document.reloadBatches.map((other) => (other === existing ? saved : other));
  return { ...document, reloadBatches };
}

/*
 * Turns a flat stored row into a worksheet record: the batch is created with empty cells first,
 * then the row's measurements are filled in by field key.
 */
import { firstText } from '../../shared/first-text';
import { LEGACY_BATCH_TEMPLATE } from '../worksheet/own-templates';
import type { ReloadRecordBatch } from './batch-types';
import { patchReloadCell, type ReloadValue } from './cell';
import { createReloadRecordBatch, type NewReloadBatch } from './create-batch';
import { FLAT_MEASUREMENT_NAMES, FLAT_MEASUREMENTS, POWDER_CHARGE_KEY } from './flat-values';

/** The batch that a row of an older release holds. */
export function reloadRecordBatchFromLegacy(row: Readonly<Record<string, unknown>>): ReloadRecordBatch {
  const { photoUri, photoDraftId, photoMediaId, createdAt } = row;
  const photo = {
    id: firstText(photoDraftId, photoMediaId, 'legacy-photo'),
    kind: 'photo',
    uri: photoUri,
    createdAt,
  };
  // The row is spread first, so that the members after it win; its round count is stored as
  // "rounds".
  const batch = createReloadRecordBatch({
    ...(row as unknown as NewReloadBatch),
    intendedRoundCount: row.rounds as number,
    template: LEGACY_BATCH_TEMPLATE,
    artifactRefs: photoUri ? [photo as never] : [],
  });
  const values = new Map(
    FLAT_MEASUREMENT_NAMES.map((name) => [FLAT_MEASUREMENTS[name] as string, row[name]]),
  );
  // The charge thus stands twice, at the batch itself and in its cell.
  values.set(POWDER_CHARGE_KEY, row.powderChargeGrains);
  const cells = batch.cells.map((cell) => {
    const value = (values.get(cell.fieldKey) ?? null) as ReloadValue;
    // A missing value leaves the cell empty, while 0 is entered. Nothing here was read from a
    // photo, so no value waits as unreviewed.
    return value === null ? cell : patchReloadCell(cell, { proposed: value, review: 'not_required' });
  });
  return { ...batch, cells };
}

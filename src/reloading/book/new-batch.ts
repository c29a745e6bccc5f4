import type { LoadProfile } from '../../records/record-types';
import { makeId } from '../../shared/ids';
import { localDateOnly, nowIso } from '../../shared/times';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { createReloadRecordBatch } from '../batch/create-batch';
import { enterReloadBatchNumber } from '../batch/manual-entry';
import type { SeenRecipe } from '../batch/seen-recipe';
import type { ReloadWorksheetTemplate } from '../worksheet/template';

/** Where one value stands for all rounds, their lengths begin as the load has them. Each round of its own is measured. */
export const withLengthsOfLoad = (
  batch: ReloadRecordBatch,
  { lengths = {} }: SeenRecipe,
): ReloadRecordBatch =>
  batch.template.layout === 'basic_summary'
    ? Object.entries(lengths).reduce((begun, [key, mm]) => enterReloadBatchNumber(begun, key, mm), batch)
    : batch;

/** An empty batch, to be filled on this form. */
export function newWorksheetBatch(
  { id: loadId }: Pick<LoadProfile, 'id'>,
  { powderChargeGrains }: Pick<ReloadRecordBatch, 'powderChargeGrains'>,
  template: ReloadWorksheetTemplate,
  loadedAt = localDateOnly(),
): ReloadRecordBatch {
  return createReloadRecordBatch({
    id: makeId('reload'),
    loadId,
    loadedAt,
    lot: '',
    intendedRoundCount: null,
    powderChargeGrains: powderChargeGrains || null,
    notes: '',
    template,
    createdAt: nowIso(),
  });
}

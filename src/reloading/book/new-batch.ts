import type { LoadProfile } from '../../records/record-types';
import { makeId } from '../../shared/ids';
import { localDateOnly, nowIso } from '../../shared/times';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { createReloadRecordBatch } from '../batch/create-batch';
import type { SeenRecipe } from '../batch/seen-recipe';
import type { ReloadWorksheetTemplate } from '../worksheet/template';

/** An empty batch, to be filled on this form. */
export function newWorksheetBatch(
  { id: loadId }: Pick<LoadProfile, 'id'>,
  { powderChargeGrains }: SeenRecipe,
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

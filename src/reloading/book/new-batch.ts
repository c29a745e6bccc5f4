import type { LoadProfile } from '../../records/record-types';
import { makeId } from '../../shared/ids';
import { localDateOnly, nowIso } from '../../shared/times';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { createReloadRecordBatch } from '../batch/create-batch';
import type { SeenRecipe } from '../batch/seen-recipe';
import type { ReloadWorksheetTemplate } from '../worksheet/template';

/** What was written of an accepted load's charge where that was tested goes with its rounds. */
export const notesOfLoad = ({ acceptedLoadProvenance, notes }: NotedLoad): string =>
  acceptedLoadProvenance ? notes : '';

type NotedLoad = Pick<LoadProfile, 'acceptedLoadProvenance' | 'notes'>;

/** An empty batch of today, to be filled on this form. */
export function newWorksheetBatch(
  load: NotedLoad & Pick<LoadProfile, 'id'>,
  { powderChargeGrains }: SeenRecipe,
  template: ReloadWorksheetTemplate,
): ReloadRecordBatch {
  return createReloadRecordBatch({
    id: makeId('reload'),
    loadId: load.id,
    loadedAt: localDateOnly(),
    lot: '',
    intendedRoundCount: null,
    powderChargeGrains: powderChargeGrains || null,
    notes: notesOfLoad(load),
    template,
    createdAt: nowIso(),
  });
}

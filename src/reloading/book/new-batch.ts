import type { LocalData } from '../../document/local-data';
import { formerRecord } from '../../records/names/former-records';
import type { LoadProfile } from '../../records/record-types';
import { makeId } from '../../shared/ids';
import { sha256Text } from '../../shared/sha256';
import { localDateOnly, nowIso } from '../../shared/times';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { createReloadRecordBatch } from '../batch/create-batch';
import { enterReloadBatchNumber } from '../batch/manual-entry';
import { recipeOf, type SeenRecipe } from '../batch/seen-recipe';
import { findBatchRow } from '../batch/stored-batches';
import type { ReloadPhotoDraft } from '../photo/draft';
import type { ReloadWorksheetTemplate } from '../worksheet/template';

/** Where one value stands for all rounds, their lengths begin as the load has them. Each round of its own is measured. */
const withLengthsOfLoad = (batch: ReloadRecordBatch, { lengths = {} }: SeenRecipe): ReloadRecordBatch =>
  batch.template.layout === 'basic_summary'
    ? Object.entries(lengths).reduce((begun, [key, mm]) => enterReloadBatchNumber(begun, key, mm), batch)
    : batch;

/** Two phones that import one photo, apart from each other, make one batch of it. One that was deleted stays what it was. */
export function idOfPhotographed(document: LocalData, photo: Pick<ReloadPhotoDraft, 'id'>): string {
  const id = `reload-${sha256Text(photo.id).slice(0, 16)}`;
  const isTaken = findBatchRow(document, id) ?? formerRecord(document, { kind: 'reloadBatch', id });
  return isTaken ? makeId('reload') : id;
}

/** An empty batch, to be filled on this form. */
export function newWorksheetBatch(
  { id: loadId }: Pick<LoadProfile, 'id'>,
  { powderChargeGrains }: Pick<ReloadRecordBatch, 'powderChargeGrains'>,
  template: ReloadWorksheetTemplate,
  loadedAt = localDateOnly(),
  id = makeId('reload'),
): ReloadRecordBatch {
  return createReloadRecordBatch({
    id,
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

/** The sheet that is filled in the app, with all that its load says of the rounds. */
export function sheetBegunFor(
  load: LoadProfile,
  template: ReloadWorksheetTemplate,
  id?: string,
): ReloadRecordBatch {
  const recipe = recipeOf(load);
  return withLengthsOfLoad(newWorksheetBatch(load, recipe, template, undefined, id), recipe);
}

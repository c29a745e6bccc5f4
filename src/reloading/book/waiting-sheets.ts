import { personalItemLabel } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import type { LoadProfile } from '../../records/record-types';
import { rememberedBeside } from '../../shared/remembered';
import { localDateOnly } from '../../shared/times';
import type { ReloadBatchRow } from '../batch/batch-row';
import { UNDATED } from '../batch/create-batch';
import { partsOf } from '../batch/loaded-with';
import { recipeOf } from '../batch/seen-recipe';
import { findBatchRow, withNewRow, withRecordBatch } from '../batch/stored-batches';
import { type ReloadPhotoDraft, rowsForReloadPhotoDraft } from '../photo/draft';
import { batchOfPhotoTable } from '../photo/table-batch';
import { planWorksheetImport } from './import-worksheet';
import { loadOfPhoto, waitingDrafts } from './lists';

// The rounds on a photographed sheet exist, whether its values stand in a batch yet or not.

/** The same of a table with fixed columns. */
function rowOfTable(
  document: LocalData,
  draft: ReloadPhotoDraft,
  load: LoadProfile,
  lot: string,
): ReloadBatchRow | undefined {
  const rows = rowsForReloadPhotoDraft(draft).map((row) => ({ ...row, lot }));
  if (!rows.some(({ powderChargeGrains }) => powderChargeGrains)) return undefined;
  const { id, createdAt } = draft;
  const given = { id, loadId: load.id, loadedAt: localDateOnly(new Date(createdAt)), at: createdAt };
  const table = batchOfPhotoTable(draft, rows, given);
  return findBatchRow(withNewRow(document, table, partsOf(draft.recipe ?? recipeOf(load))), id);
}

/** What the import would make of a sheet alone, under the photo's own id and name; undefined where nothing was read. */
function rowOfSheet(document: LocalData, draft: ReloadPhotoDraft): ReloadBatchRow | undefined {
  const load = loadOfPhoto(document, draft);
  const lot = personalItemLabel('reloadPhotoDraft', { id: draft.id, createdAt: draft.createdAt }, document);
  if (load && !draft.worksheetExtraction) return rowOfTable(document, draft, load, lot);
  const alone = { ...draft, targetBatchId: null };
  const plan = load && planWorksheetImport(document, alone, load, { loadedAt: UNDATED });
  if (!plan || plan === 'other form') return undefined;
  const { batch, rounds } = plan;
  const sheet = { ...batch, id: draft.id, lot };
  return findBatchRow(withRecordBatch(document, sheet, rounds), draft.id);
}

const waitingRows = rememberedBeside<LocalData, LocalData['reloadPhotoDrafts'], ReloadBatchRow[]>(
  ['loads', 'rifles', 'reloadBatches', 'publishedCharges', 'settings', 'activeLoadId'],
  (document) => waitingDrafts(document).flatMap((draft) => rowOfSheet(document, draft) ?? []),
);

/** A sheet that waits, as the batch that it would make. */
export const findWaitingSheet = (document: LocalData, draftId: string): ReloadBatchRow | undefined =>
  waitingRows(document, document.reloadPhotoDrafts).find(({ id }) => id === draftId);

/** The document with a batch for each sheet that waits: whoever warns of batches warns of these, too. */
export function withWaitingSheets(document: LocalData): LocalData {
  const rows = waitingRows(document, document.reloadPhotoDrafts);
  return rows.length > 0
    ? {
        ...document,
        reloadBatches: [...document.reloadBatches, ...(rows as unknown as LocalData['reloadBatches'])],
      }
    : document;
}

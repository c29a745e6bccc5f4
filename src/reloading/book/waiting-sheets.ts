import { personalItemLabel } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { rememberedBeside } from '../../shared/remembered';
import type { ReloadBatchRow } from '../batch/batch-row';
import { UNDATED } from '../batch/create-batch';
import { findBatchRow, withRecordBatch } from '../batch/stored-batches';
import type { ReloadPhotoDraft } from '../photo/draft';
import { planWorksheetImport } from './import-worksheet';
import { loadOfPhoto, waitingDrafts } from './lists';

// The rounds on a photographed sheet exist, whether its values stand in a batch yet or not.

/** What the import would make of a sheet alone, under the photo's own id and name; undefined where nothing was read. */
function rowOfSheet(document: LocalData, draft: ReloadPhotoDraft): ReloadBatchRow | undefined {
  const load = loadOfPhoto(document, draft);
  const alone = { ...draft, targetBatchId: null };
  const plan = load && planWorksheetImport(document, alone, load, { loadedAt: UNDATED });
  if (!plan || plan === 'other form') return undefined;
  const { batch, rounds } = plan;
  const lot = personalItemLabel('reloadPhotoDraft', { id: draft.id, createdAt: draft.createdAt }, document);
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

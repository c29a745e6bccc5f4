import type { PersonalRecord } from '../../document/items/kinds';
import { isPersonalItemVisible, lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { ownerName, ownerNames } from '../../document/owner-addresses';
import { activeLoad } from '../../records/active-pair';
import { remembered } from '../../shared/remembered';
import { compareText } from '../../shared/text-order';
import type { ReloadBatchRow } from '../batch/batch-row';
import { batchRows, worksheetOf } from '../batch/stored-batches';
import type { ReloadPhotoDraft } from '../photo/draft';
import { photoDrafts } from '../photo/stored-drafts';
import { currentWorksheet } from '../worksheet/settings';
import { isSameReloadWorksheet } from '../worksheet/template';
import type { DeskState } from './desk';

// What the batch book shows of a document.

const isTrashed = (item: PersonalRecord): boolean => lifecycleOf(item).state === 'trashed';

const newestFirst = <Item extends PersonalRecord>(items: readonly Item[]): Item[] =>
  [...items].sort((a, b) => compareText(b.updatedAt ?? '', a.updatedAt ?? ''));

/** The batches of the active load, the newest first. */
export function activeBatches(document: LocalData): ReloadBatchRow[] {
  const load = activeLoad(document);
  return batchRows(document).filter((row) => row.loadId === load?.id && isPersonalItemVisible(row));
}

/** Those that a photo of the current form can be imported into. */
export function matchingBatches(document: LocalData): ReloadBatchRow[] {
  const current = currentWorksheet(document);
  return activeBatches(document).filter((row) => {
    const template = worksheetOf(row);
    return template && isSameReloadWorksheet(template, current);
  });
}

/** The batch that the next photo is for; none when it doesn't show the current form. */
export const photoDestination = (document: LocalData, batchId: string | null): ReloadBatchRow | undefined =>
  matchingBatches(document).find(({ id }) => id === batchId);

/** Of the active load, or of all loads when none is active. */
export function trashedBatches(document: LocalData): ReloadBatchRow[] {
  const load = activeLoad(document);
  return newestFirst(
    batchRows(document).filter((row) => isTrashed(row) && (!load || row.loadId === load.id)),
  );
}

/** Drafts keep the e-mail that their owner had when the photo was taken. */
function ownDrafts(document: LocalData): ReloadPhotoDraft[] {
  const names = ownerNames(document.settings);
  return newestFirst(
    photoDrafts(document).filter(
      ({ ownerUserId }) => names.length === 0 || names.includes(ownerName(ownerUserId)),
    ),
  );
}

export const trashedPhotoDrafts = (document: LocalData): ReloadPhotoDraft[] =>
  ownDrafts(document).filter(isTrashed);

/** Those that wait for the server, whichever load they are for. */
export const queuedPhotoDrafts = (document: LocalData): ReloadPhotoDraft[] =>
  ownDrafts(document).filter((draft) => draft.status === 'queued' && isPersonalItemVisible(draft));

/** The photo to work on: the selected one, else the newest of the active load that isn't in a batch yet. */
export function currentReloadPhotoDraft(
  document: LocalData,
  {
    selectedPhotoDraftId,
    extractingDraftIds,
  }: Pick<DeskState, 'selectedPhotoDraftId' | 'extractingDraftIds'>,
): ReloadPhotoDraft | undefined {
  const load = activeLoad(document);
  const open = ownDrafts(document).filter(
    (draft) => draft.loadId === load?.id && draft.status !== 'committed' && isPersonalItemVisible(draft),
  );
  const draft = open.find(({ id }) => id === selectedPhotoDraftId) ?? open[0];
  const isUnfinished = draft?.status === 'captured' || draft?.status === 'extracting';
  return isUnfinished && !extractingDraftIds.includes(draft.id) ? interrupted(draft) : draft;
}

/** Nobody is reading this photo any more: the app ended meanwhile. So it can be tried again. */
const interrupted = remembered(
  (draft: ReloadPhotoDraft): ReloadPhotoDraft => ({ ...draft, status: 'failed' }),
);

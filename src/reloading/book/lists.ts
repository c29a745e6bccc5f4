import type { PersonalRecord } from '../../document/items/kinds';
import { isPersonalItemVisible, lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { ownerName, ownerNames } from '../../document/owner-addresses';
import { activeLoad } from '../../records/active-pair';
import type { LoadProfile } from '../../records/record-types';
import { remembered } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { compareText } from '../../shared/text-order';
import { daysOf } from '../../ui/form/typed-date';
import type { ReloadBatchRow } from '../batch/batch-row';
import { dayLoaded } from '../batch/create-batch';
import { batchRows, worksheetOf } from '../batch/stored-batches';
import type { ReloadPhotoDraft } from '../photo/draft';
import { photoDrafts } from '../photo/stored-drafts';
import { currentWorksheet } from '../worksheet/settings';
import { isSameReloadWorksheet, type ReloadWorksheetTemplate } from '../worksheet/template';
import type { DeskState } from './desk';

// What the batch book shows of a document.

const isTrashed = (item: PersonalRecord): boolean => lifecycleOf(item).state === 'trashed';

const newestFirst = <Item extends PersonalRecord>(items: readonly Item[]): Item[] =>
  [...items].sort((a, b) => compareText(b.updatedAt ?? '', a.updatedAt ?? ''));

/** Of two batches, the one that was loaded later has the greater text. */
export const timeLoaded = ({ loadedAt, createdAt }: Pick<ReloadBatchRow, 'loadedAt' | 'createdAt'>): string =>
  `${dayLoaded(loadedAt) || (daysOf(textOf(loadedAt))?.[0] ?? '').replaceAll('-', '')} ${textOf(createdAt)}`;

/** By the day on which they were loaded: what other phones have brought stands at the end of the document. */
const lastLoadedFirst = remembered((rows: readonly ReloadBatchRow[]): readonly ReloadBatchRow[] =>
  rows
    .map((row) => ({ row, time: timeLoaded(row) }))
    .sort((a, b) => (a.time === b.time ? 0 : a.time < b.time ? 1 : -1))
    .map(({ row }) => row),
);

/** The batches of the active load, the newest first. */
export const activeBatches = (document: LocalData): ReloadBatchRow[] =>
  batchesOf(document, activeLoad(document));

const batchesOf = (document: LocalData, load: LoadProfile | undefined): ReloadBatchRow[] =>
  lastLoadedFirst(batchRows(document)).filter((row) => row.loadId === load?.id && isPersonalItemVisible(row));

/** Whose rounds the quick form is for. */
export function loadOfQuickForm(document: LocalData, desk: DeskState): LoadProfile | undefined {
  const load = activeLoad(document);
  const isChosen = load && desk.quickFormBesideLoadId === load.id;
  return (isChosen && loadsInUse(document).find(({ id }) => id === desk.quickFormLoadId)) || load;
}

/** The others were put away, alone or with their rifle, and can't be made active. */
export function loadsInUse(document: LocalData): LoadProfile[] {
  const rifles = new Set(document.rifles.filter(isPersonalItemVisible).map(({ id }) => id));
  return document.loads.filter((load) => rifles.has(load.rifleId) && isPersonalItemVisible(load));
}

/** Those of loads that can't be made active to see them. */
export function batchesPutAway(document: LocalData): ReloadBatchRow[] {
  const inUse = new Set(loadsInUse(document).map(({ id }) => id));
  return lastLoadedFirst(batchRows(document)).filter(
    (row) => !inUse.has(row.loadId) && isPersonalItemVisible(row),
  );
}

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

/** Those that aren't in a batch yet. */
export const waitingDrafts = (document: LocalData): ReloadPhotoDraft[] =>
  ownDrafts(document).filter((draft) => draft.status !== 'committed' && isPersonalItemVisible(draft));

/** Those of the active load, and the one of another load that was taken up beside it. */
export function openPhotoDrafts(document: LocalData, desk: DeskState): ReloadPhotoDraft[] {
  const load = activeLoad(document);
  const takenUp = load && desk.selectedBesideLoadId === load.id && desk.selectedPhotoDraftId;
  return waitingDrafts(document).filter(({ id, loadId }) => load && (loadId === load.id || id === takenUp));
}

/** Whose rounds are on a photo; those of a load that is gone go to the active one. */
export const loadOfPhoto = (document: LocalData, draft: ReloadPhotoDraft): LoadProfile | undefined =>
  loadsInUse(document).find(({ id }) => id === draft.loadId) ?? activeLoad(document);

/** The others, each with its load as far as that can still be used. */
export function photoDraftsElsewhere(
  document: LocalData,
  desk: DeskState,
): { draft: ReloadPhotoDraft; load?: LoadProfile }[] {
  const open = openPhotoDrafts(document, desk);
  const loads = loadsInUse(document);
  return waitingDrafts(document)
    .filter((draft) => !open.includes(draft))
    .map((draft) => ({ draft, load: loads.find(({ id }) => id === draft.loadId) }));
}

/** The photo to work on: the selected one, else the newest. */
export function currentReloadPhotoDraft(document: LocalData, desk: DeskState): ReloadPhotoDraft | undefined {
  const { selectedPhotoDraftId, extractingDraftIds } = desk;
  const open = openPhotoDrafts(document, desk);
  const draft = open.find(({ id }) => id === selectedPhotoDraftId) ?? open[0];
  const isUnfinished = draft?.status === 'captured' || draft?.status === 'extracting';
  return isUnfinished && !extractingDraftIds.includes(draft.id) ? interrupted(draft) : draft;
}

/** Nobody is reading this photo any more: the app ended meanwhile. So it can be tried again. */
const interrupted = remembered(
  (draft: ReloadPhotoDraft): ReloadPhotoDraft => ({ ...draft, status: 'failed' }),
);

/** The form that the next photo should show: that of the batch which was chosen for it, else the current one. */
export function formOfNextPhoto(document: LocalData, desk: DeskState): ReloadWorksheetTemplate {
  const target = chosenTarget(document, desk);
  return (target && worksheetOf(target)) ?? currentWorksheet(document);
}

const chosenTarget = (document: LocalData, { isPhotoTargetChosen, photoTargetBatchId }: DeskState) =>
  isPhotoTargetChosen ? activeBatches(document).find(({ id }) => id === photoTargetBatchId) : undefined;

/**
 * The batches that the photo at hand can go into, and the chosen one; without a photo, those for the next one. `next` is where the next
 * one goes: a photo that waits with another form keeps nobody from choosing that.
 */
export function photoDestinations(document: LocalData, desk: DeskState) {
  const draft = currentReloadPhotoDraft(document, desk);
  const form = draft?.worksheetTemplate ?? formOfNextPhoto(document, desk);
  const chosenId = draft?.worksheetTemplate ? draft.targetBatchId : desk.photoTargetBatchId;
  const active = activeLoad(document);
  const load = draft ? loadOfPhoto(document, draft) : active;
  const batches = batchesOf(document, load).filter((row) => {
    const template = worksheetOf(row);
    return template && isSameReloadWorksheet(template, form);
  });
  const chosen = batches.find(({ id }) => id === chosenId);
  return { batches, chosen, next: chosenTarget(document, desk) ?? (load === active ? chosen : undefined) };
}

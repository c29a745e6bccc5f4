import type { DocumentStore } from '../../document/document-store';
import type { Dialogs } from '../../platform/dialogs';
import type { Files } from '../../platform/files';
import type { PhotoSource } from '../../platform/photos';
import { activeLoad } from '../../records/active-pair';
import { makeId } from '../../shared/ids';
import { nowIso } from '../../shared/times';
import { withNewRow } from '../batch/stored-batches';
import { type CapturePorts, captureFormPhoto } from '../photo/capture';
import { type ReloadPhotoDraft, rowsForReloadPhotoDraft } from '../photo/draft';
import { type ExtractionPorts, requestPhotoExtraction } from '../photo/extract';
import { UNMATCHED_FORM } from '../photo/extraction-outcome';
import type { ImportOptions } from '../photo/import-reading';
import { findPhotoDraft, withDraftChanged } from '../photo/stored-drafts';
import { batchOfPhotoTable } from '../photo/table-batch';
import { cellEdited, photoTableRefusal, rowsChanged } from '../photo/table-edits';
import {
  appendReloadPhotoTableRow,
  type ReloadPhotoColumn,
  removeReloadPhotoTableRow,
} from '../photo/table-rows';
import { knownWorksheets } from '../worksheet/settings';
import { isSameReloadWorksheet } from '../worksheet/template';
import type { Desk } from './desk';
import { planWorksheetImport, withWorksheetImported } from './import-worksheet';
import { currentReloadPhotoDraft, photoDestination, queuedPhotoDrafts } from './lists';

export interface PhotoDeskPorts extends Omit<CapturePorts & ExtractionPorts, 'files'> {
  documents: Pick<DocumentStore, 'latest' | 'update'>;
  files: CapturePorts['files'] & ExtractionPorts['files'] & Pick<Files, 'info'>;
  dialogs: Dialogs;
}

const ELSEWHERE = 'This photo is on the phone that took it. Have it read there.';

/** What can be done with the photo of a form, from taking it to the batch that its values go into. */
export function createPhotoDesk(ports: PhotoDeskPorts, desk: Desk) {
  const { documents, dialogs, files } = ports;
  const currentDraft = () => currentReloadPhotoDraft(documents.latest(), desk.getState());

  function change(changes: (draft: ReloadPhotoDraft) => Partial<ReloadPhotoDraft>): void {
    const id = currentDraft()?.id;
    if (id) documents.update((document) => withDraftChanged(document, id, changes));
  }

  async function extract(draftId: string, skipQrResolution = false): Promise<void> {
    const others = () => desk.getState().extractingDraftIds.filter((id) => id !== draftId);
    desk.setState({ extractingDraftIds: [...others(), draftId] });
    try {
      await requestPhotoExtraction(ports, draftId, skipQrResolution);
    } finally {
      desk.setState({ extractingDraftIds: others() });
    }
  }

  /** The other phones know of a photo, but only the one that took it has it. */
  const isHere = async ({ localImageUri }: ReloadPhotoDraft) => (await files.info(localImageUri)).exists;

  const readAgain = (skipQrResolution: boolean) => {
    const draft = currentDraft();
    const action = {
      doing: 'Reading the photo…',
      failed: 'Reloading photo failed',
      otherwise: 'Photo extraction failed.',
    };
    if (!draft) return Promise.resolve();
    return desk.perform(action, async () => {
      if (!(await isHere(draft))) throw new Error(ELSEWHERE);
      await extract(draft.id, skipQrResolution);
    });
  };

  /** Asks first when values that were confirmed would give way to the photo's. */
  function importWorksheet(options?: ImportOptions): void {
    const document = documents.latest();
    const draft = currentDraft();
    const load = activeLoad(document);
    const plan = draft && load && planWorksheetImport(document, draft, load, options);
    if (!plan) return;
    if (plan === 'other form') {
      dialogs.show({
        title: 'Worksheet does not match this batch',
        message:
          'Choose the batch created from this exact worksheet revision, or create a new batch before importing.',
      });
      return;
    }
    if (plan.replaced > 0 && !options) {
      dialogs.show({
        title: 'Replace reviewed values?',
        message: `The photo gives other readings for ${plan.replaced} value(s) that you typed or confirmed. Those that are replaced wait for your review again.`,
        buttons: [
          { label: 'CANCEL', look: 'cancel' },
          { label: 'KEEP MINE', onPress: () => importWorksheet({ keepCounted: true }) },
          { label: 'REPLACE', look: 'destructive', onPress: () => importWorksheet({ keepCounted: false }) },
        ],
      });
      return;
    }
    documents.update((current) => withWorksheetImported(current, draft, plan));
    const batchId = plan.batch.id;
    desk.setState({
      photoTargetBatchId: batchId,
      reviewBatchId: batchId,
      entryBatchId: null,
      selectedPhotoDraftId: null,
    });
  }

  return {
    currentDraft,
    importWorksheet: () => importWorksheet(),

    /** Takes or chooses a photo of the current form and has it read. */
    capture: (source: PhotoSource): Promise<void> =>
      desk.perform(
        {
          doing: 'Reading the photo…',
          failed: 'Reloading photo failed',
          otherwise: 'The reloading image could not be stored.',
        },
        async () => {
          const target = photoDestination(documents.latest(), desk.getState().photoTargetBatchId);
          const draftId = await captureFormPhoto(ports, source, target?.id ?? null);
          if (!draftId) return;
          desk.setState({ selectedPhotoDraftId: draftId });
          await extract(draftId);
        },
      ),

    /** The server can be reached again: reads what has waited for it, while the user works on. */
    async readQueued(): Promise<void> {
      if (desk.getState().extractingDraftIds.length > 0) return;
      for (const draft of queuedPhotoDrafts(documents.latest())) {
        if (!(await isHere(draft))) continue;
        await extract(draft.id);
        if (findPhotoDraft(documents.latest(), draft.id)?.status === 'queued') return;
      }
    },

    retry: () => readAgain(false),
    readWithChosenForm: () => readAgain(true),

    /** Steps through the known forms, for a photo whose code names none of them. */
    chooseForm(step: 1 | -1): void {
      const known = knownWorksheets(documents.latest());
      change(({ worksheetTemplate: chosen }) => {
        const place = known.findIndex((template) => chosen && isSameReloadWorksheet(template, chosen));
        return {
          worksheetTemplate: known[(Math.max(0, place) + step + known.length) % known.length]!,
          targetBatchId: null,
          worksheetExtraction: null,
          warnings: [
            UNMATCHED_FORM,
            'Manual fallback selected. Confirm the printed layout and fields before extracting.',
          ],
        };
      });
    },

    editCell: (rowId: string, column: ReloadPhotoColumn, typed: string): void =>
      change((draft) => cellEdited(draft, rowId, column, typed)),
    addRow: (): void =>
      change((draft) => rowsChanged(appendReloadPhotoTableRow(rowsForReloadPhotoDraft(draft)))),
    removeRow: (rowId: string): void =>
      change((draft) => rowsChanged(removeReloadPhotoTableRow(rowsForReloadPhotoDraft(draft), rowId))),

    /** Makes a batch of the corrected table. */
    saveTable(): void {
      const draft = currentDraft();
      const load = activeLoad(documents.latest());
      if (!draft || !load) return;
      const rows = rowsForReloadPhotoDraft(draft);
      const refusal = photoTableRefusal(draft, rows);
      if (refusal) {
        dialogs.show(refusal);
        return;
      }
      const row = batchOfPhotoTable(draft, rows, { id: makeId('reload'), loadId: load.id, at: nowIso() });
      documents.update((document) =>
        withDraftChanged(withNewRow(document, row), draft.id, () => ({
          status: 'committed',
          targetBatchId: row.id,
          finalValues: { rows },
        })),
      );
      desk.setState({ reviewBatchId: row.id, entryBatchId: null, selectedPhotoDraftId: null });
    },
  };
}

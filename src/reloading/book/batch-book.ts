import type { DocumentStore } from '../../document/document-store';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import { activeLoad } from '../../records/active-pair';
import type { LoadProfile } from '../../records/record-types';
import { makeId } from '../../shared/ids';
import { nowIso } from '../../shared/times';
import { storedBatchFromRecord } from '../batch/batch-row';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { asNewBatch } from '../batch/create-batch';
import { type LoadedWith, partsOf } from '../batch/loaded-with';
import { hasImportedReloadEvidence } from '../batch/manual-entry';
import { type HeldRecipe, recipeOf, type SeenRecipe } from '../batch/seen-recipe';
import { findBatchRow, findRecordBatch, withRecordBatch } from '../batch/stored-batches';
import { type BatchEditor, type BatchProblems, createBatchEditor } from '../editor/batch-editor';
import { entryProblems } from '../editor/entry-form';
import { begunBatches, editedBatches, hasKeptEdits, keptName } from '../editor/kept-edits';
import { settleMove } from '../editor/move-to-load';
import { reviewProblems } from '../editor/review-form';
import { createReloadingExports, type ExportPorts } from '../exports';
import { rowsForReloadPhotoDraft } from '../photo/draft';
import type { WorksheetBuilderResult } from '../worksheet/builder';
import { resolveReloadWorksheetRevision } from '../worksheet/revisions';
import {
  currentWorksheet,
  knownWorksheets,
  withCurrentWorksheet,
  withKnownWorksheet,
} from '../worksheet/settings';
import { batchName } from './card-texts';
import { CLEAR_DESK, createDesk, type DeskPorts } from './desk';
import { activeBatches, batchesPutAway, loadOfPhoto, loadsInUse, waitingDrafts } from './lists';
import { loadBesideOthers } from './load-names';
import { sheetBegunFor } from './new-batch';
import { settleNextBatch } from './next-batch';
import { createPhotoDesk, type PhotoDeskPorts } from './photo-desk';
import { type QuickForm, quickBatch, quickBatchRefusal } from './quick-batch';

export type BatchBookPorts = ExportPorts &
  PhotoDeskPorts &
  DeskPorts & { documents: DocumentStore; tellDone: (news: string) => void; goOn: () => void };

interface QuickSave {
  /** Whose rounds they are; without it, those of the load in use. */
  loadId?: string;
  /** What the load said when the form was begun. */
  recipe?: SeenRecipe;
  mend?: () => void;
}

/** Values that came from a photo are reviewed, all others are typed. */
const problemsOf: BatchProblems = (state) =>
  (hasImportedReloadEvidence(state.batch) ? reviewProblems : entryProblems)(state);

/** The batch book of the active load: what it shows lies in its state and the document, what it can do is here. */
export function createBatchBook(ports: BatchBookPorts) {
  const { documents, dialogs } = ports;
  const desk = createDesk(ports);
  const exports = createReloadingExports(ports);
  const photo = createPhotoDesk(ports, desk);
  const editors = new Map<string, BatchEditor>();

  /** What stands in the record, or what a batch was begun with that isn't there yet. */
  const findBatch = (batchId: string) =>
    findRecordBatch(documents.latest(), batchId) ??
    begunBatches(ports.unsavedForms, documents.latest()).find(({ id }) => id === batchId);

  const openForEntry = (entryBatchId: string) =>
    desk.setState({
      entryBatchId,
      reviewBatchId: null,
      openedBesideLoadId: documents.latest().activeLoadId,
    });

  function show(batch: ReloadRecordBatch): void {
    openForEntry(batch.id);
    if (hasImportedReloadEvidence(batch)) desk.setState({ reviewBatchId: batch.id, entryBatchId: null });
  }

  /** A batch's one editor: unsaved edits are still there when the batch is opened again. */
  function editorOf(batchId: string | null): BatchEditor | undefined {
    if (batchId === null) return undefined;
    const batch = editors.has(batchId) ? undefined : findBatch(batchId);
    if (batch) openEditor(batch);
    return editors.get(batchId);
  }

  function openEditor(batch: ReloadRecordBatch, begunWith?: HeldRecipe): void {
    const giveTo = (load: LoadProfile) => moveToLoad(batch.id, load);
    editors.set(batch.id, createBatchEditor({ ...ports, begunWith, giveTo }, batch, problemsOf));
  }

  /** The batch was begun under the wrong load. */
  function moveToLoad(batchId: string, load: LoadProfile): void {
    const editor = editors.get(batchId);
    const document = documents.latest();
    const row = findBatchRow(document, batchId);
    if (row?.loadId === load.id) {
      editor?.moveTo(load);
      return;
    }
    // What was typed since counts as much as what is stored.
    const typed = editor && storedBatchFromRecord(editor.getState().batch, row);
    settleMove(load, { row, typed, begunWith: editor?.begunWith() }, { document, dialogs }, (rounds) =>
      editor?.moveTo(load, rounds),
    );
  }

  /** A photographed sheet that isn't in a batch yet is opened where it waits for that. */
  function openSheet(draftId: string): void {
    const document = documents.latest();
    const draft = waitingDrafts(document).find(({ id }) => id === draftId);
    const load = draft && loadOfPhoto(document, draft);
    if (!load) return;
    ports.goOn();
    leaveBatch();
    photo.goOnWith(draftId, load);
  }

  function openBatch(batchId: string): void {
    const batch = findBatch(batchId);
    if (!batch) {
      openSheet(batchId);
      return;
    }
    ports.goOn();
    editorOf(batchId)?.choose();
    show(batch);
  }

  /** A batch that nobody has saved leaves only what was typed into it, which waits on this phone. */
  function forgetBegun(batchId: string | null): void {
    const editor = batchId === null ? undefined : editors.get(batchId);
    if (!editor?.getState().isBegun) return;
    editor.end();
    editors.delete(batchId!);
  }

  /** The page shows the forms for new batches again. What was typed into the open one waits there. */
  function leaveBatch(): void {
    forgetBegun(desk.getState().entryBatchId);
    desk.setState({ entryBatchId: null, reviewBatchId: null });
  }

  /** Whoever closes a batch of another load comes to those of the load in use, where it isn't to be seen. */
  function tellWhereKept(batchId: string | null): void {
    const document = documents.latest();
    const row = findBatchRow(document, batchId);
    if (!row || !isPersonalItemVisible(row) || hasKeptEdits(ports.unsavedForms, row.id)) return;
    if ([...activeBatches(document), ...batchesPutAway(document)].includes(row)) return;
    const load = loadBesideOthers(document, row.loadId);
    ports.tellDone(`${batchName(row, document)} is saved with the batches of ${load}.`);
  }

  /** The typed values are this batch's from now on, and those of the one that they were typed into are as they were. */
  function storeAsNew(
    editor: BatchEditor,
    batch: ReloadRecordBatch,
    rounds: LoadedWith | undefined,
    then = () => {},
  ): void {
    if (!documents.commit((document) => withRecordBatch(document, batch, rounds))) return;
    show(batch);
    // Where all batches are listed, none of them may say that it has unsaved changes.
    void editor.reload().then(then);
  }

  return {
    ...desk,
    photo,

    /** Another account's record was opened. */
    reset(): void {
      for (const editor of editors.values()) editor.end();
      editors.clear();
      desk.busy.drop();
      desk.setState(CLEAR_DESK);
    },

    editorOf,

    /** Edits that the app's end cut off: they are there when the batch is opened. */
    hasUnsavedEdits: (batchId: string): boolean => hasKeptEdits(ports.unsavedForms, batchId),

    openBatch,

    moveToLoad,

    /** What was typed into a batch that was deleted for good meanwhile. */
    saveAgain(batchId: string): void {
      const editor = editors.get(batchId);
      if (!editor) return;
      const { batch, held } = editor.getState();
      storeAsNew(
        editor,
        asNewBatch(batch, makeId('reload'), nowIso()),
        held ? partsOf(held.recipe) : undefined,
      );
    },

    /** What was typed over a saved batch, and meant for the next one. */
    saveAsNext(batchId: string, then: () => void): void {
      const editor = editors.get(batchId);
      const document = documents.latest();
      const saved = findBatchRow(document, batchId);
      if (!editor || !saved) return;
      settleNextBatch(saved, editor.getState(), { document, dialogs }, (next, rounds) =>
        storeAsNew(editor, next, rounds, then),
      );
    },

    /** An empty form for the next batch. Into the one that is still open they would type it, too. */
    askForNextBatch(): void {
      leaveBatch();
      desk.setState({ isNextAsked: true });
    },

    /** Its form is there. */
    beganNextBatch: () => desk.setState({ isNextAsked: false }),

    /** Whoever comes back by a tab means the next batch, unless something is still to be saved in the open one. */
    leaveSavedBatch(): void {
      const { entryBatchId } = desk.getState();
      const isInRecord = findBatchRow(documents.latest(), entryBatchId) !== undefined;
      if (isInRecord && !hasKeptEdits(ports.unsavedForms, entryBatchId!)) leaveBatch();
    },

    closeBatch(): void {
      const { entryBatchId, reviewBatchId } = desk.getState();
      leaveBatch();
      tellWhereKept(entryBatchId ?? reviewBatchId);
    },

    /** The batches that were begun on this phone and never saved. */
    begunBatches: () => begunBatches(ports.unsavedForms, documents.latest()),

    /** The saved ones with edits that wait for a save, whichever load they are of. */
    editedBatches: () => editedBatches(ports.unsavedForms, documents.latest()),

    /** Gives up what was typed into a batch that nobody has saved. */
    dropBegun(batchId: string): void {
      forgetBegun(batchId);
      ports.unsavedForms.keep(keptName(batchId), null);
      desk.setState({ entryBatchId: null });
    },

    /** "ENTER IN APP": an empty batch on the form that was put together. The record has it once it is saved. */
    createBatchFromBuilder({ template }: Pick<WorksheetBuilderResult, 'template'>): void {
      const document = documents.latest();
      const load = activeLoad(document);
      if (!load) return;
      const revision = resolveReloadWorksheetRevision(
        currentWorksheet(document),
        knownWorksheets(document),
        template,
      );
      if (!documents.commit((current) => withCurrentWorksheet(current, revision))) return;
      const recipe = recipeOf(load);
      const batch = sheetBegunFor(load, revision);
      const begunWith = { recipe, compared: recipe };
      openEditor(batch, begunWith);
      desk.setState({ photoTargetBatchId: batch.id });
      openForEntry(batch.id);
    },

    /** True: the form was saved as a batch, which is now open. Else the user is told why, and then led to `mend` it. */
    saveManualBatch(form: QuickForm, { loadId, recipe, mend }: QuickSave = {}): boolean {
      const document = documents.latest();
      const load = loadId ? loadsInUse(document).find(({ id }) => id === loadId) : activeLoad(document);
      const refusal = quickBatchRefusal(form, load);
      if (refusal || !load) {
        if (refusal) dialogs.show({ ...refusal, buttons: [{ label: 'OK', onPress: mend }] });
        return false;
      }
      const batch = quickBatch(form, { id: makeId('reload'), loadId: load.id, at: nowIso() });
      const ofLoad = recipe ?? load;
      // Left empty beside a charge, it is what the load says today: that may get another one. Without a charge, nobody knows it, either.
      const ofCharge = form.charge.trim() ? ofLoad.powder : '';
      const rounds = { ...partsOf(ofLoad), powder: form.powder.trim() || ofCharge };
      if (!documents.commit((document) => withRecordBatch(document, batch, rounds))) return false;
      openForEntry(batch.id);
      desk.setState({ quickFormLoadId: '' });
      return true;
    },

    /** The quick form is for this load from now on, without one for that in use: solutions go on with it. */
    beginQuickBatch: (quickFormLoadId: string): void =>
      desk.setState({ quickFormLoadId, quickFormBesideLoadId: documents.latest().activeLoadId }),

    /** The next photo is for a batch that doesn't exist yet. */
    chooseNewBatch: () => photo.chooseBatch(null),

    /** The next photo shows this batch's form and goes into it. */
    choosePhotoTarget(batchId: string): void {
      const batch = findRecordBatch(documents.latest(), batchId);
      if (!batch) return;
      documents.update((current) => withKnownWorksheet(current, batch.template));
      photo.chooseBatch(batch);
    },

    printWorksheet: (result: WorksheetBuilderResult, share: boolean): Promise<void> =>
      desk.perform(
        {
          doing: 'Preparing the form…',
          failure: { title: 'Worksheet failed', message: 'The worksheet could not be created.' },
        },
        () => exports.printWorksheet(result, share),
      ),

    exportBatchReport: (batchId: string, share: boolean): Promise<void> =>
      desk.perform(
        {
          doing: 'Making the report…',
          failure: { title: 'Report failed', message: 'The batch report could not be created.' },
        },
        () => exports.exportBatchReport(batchId, share),
      ),

    openSavedReport: (batchId: string): Promise<void> =>
      desk.perform(
        {
          doing: 'Opening the report…',
          failure: { title: 'PDF not opened', message: 'The saved report could not be opened.' },
        },
        () => exports.openSavedReport(batchId),
      ),

    exportBatchSpreadsheet: (batchId: string): Promise<void> =>
      desk.perform(
        {
          doing: 'Making the workbook…',
          failure: { title: 'Spreadsheet failed', message: 'The Excel report could not be created.' },
        },
        () => exports.exportBatchSpreadsheet(batchId),
      ),

    async exportPhotoTable(format: 'xlsx' | 'pdf'): Promise<void> {
      const draft = photo.currentDraft();
      if (!draft || rowsForReloadPhotoDraft(draft).length === 0) {
        dialogs.show({
          title: 'No table to export',
          message: 'Extract or add at least one reloading-table row first.',
        });
        return;
      }
      await desk.perform(
        {
          doing: 'Making the table…',
          failure: { title: 'Export failed', message: 'The reloading table could not be exported.' },
        },
        () => exports.exportPhotoTable(draft, format),
      );
    },
  };
}

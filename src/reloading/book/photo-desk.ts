import { ask, type Notice } from '../../core/asking';
import type { UnsavedForms } from '../../core/unsaved-forms';
import type { DocumentStore } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import type { DialogRequest, Dialogs } from '../../platform/dialogs';
import type { Files } from '../../platform/files';
import type { PhotoSource } from '../../platform/photos';
import { activeLoad } from '../../records/active-pair';
import { knownInAccount } from '../../records/charges/known-charge';
import type { LoadProfile } from '../../records/record-types';
import { nowIso } from '../../shared/times';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { partsOf } from '../batch/loaded-with';
import { recipeThen } from '../batch/recipe-then';
import { otherRecipeNotice, recipeOf, type SeenRecipe } from '../batch/seen-recipe';
import { findActiveBatch, findBatchRow, withNewRow } from '../batch/stored-batches';
import { hasKeptEdits } from '../editor/kept-edits';
import { type CapturePorts, captureFormPhoto } from '../photo/capture';
import { type ReloadPhotoDraft, rowsForReloadPhotoDraft } from '../photo/draft';
import { type ExtractionPorts, requestPhotoExtraction } from '../photo/extract';
import { UNMATCHED_FORM } from '../photo/extraction-outcome';
import { findPhotoDraft, withDraftChanged, withNewDraft } from '../photo/stored-drafts';
import { batchOfPhotoTable } from '../photo/table-batch';
import { cellEdited, photoTableRefusal, rowsChanged } from '../photo/table-edits';
import {
  appendReloadPhotoTableRow,
  type ReloadPhotoColumn,
  removeReloadPhotoTableRow,
} from '../photo/table-rows';
import { saysAnything, withSheetTakenOut } from '../photo/taken-out';
import { knownWorksheets } from '../worksheet/settings';
import { isSameReloadWorksheet } from '../worksheet/template';
import { batchName } from './card-texts';
import type { Desk } from './desk';
import {
  dateQuestion,
  type ImportAnswers,
  importQuestion,
  otherLoadQuestion,
  powderQuestion,
  recipeQuestion,
  takeOutQuestion,
  unsavedNotice,
} from './import-question';
import { PHOTO_TAKEN, planWorksheetImport, withWorksheetImported } from './import-worksheet';
import {
  currentReloadPhotoDraft,
  formOfNextPhoto,
  loadOfPhoto,
  photoDestinations,
  queuedPhotoDrafts,
} from './lists';
import { otherLoadOnSheet, otherPowderOnSheet } from './load-on-sheet';
import { idOfPhotographed } from './new-batch';

export interface PhotoDeskPorts extends Omit<CapturePorts & ExtractionPorts, 'files'> {
  documents: Pick<DocumentStore, 'latest' | 'update' | 'commit'>;
  files: CapturePorts['files'] & ExtractionPorts['files'] & Pick<Files, 'info'>;
  dialogs: Dialogs;
  unsavedForms: UnsavedForms;
}

const PUT_AWAY: Notice = {
  title: 'This photo is no longer here',
  message: 'Another phone has put it away or imported it since you were asked. Nothing was imported here.',
};

const ELSEWHERE =
  'This photo is on the phone that took it. Have it read there, or photograph the form again.';

/** What can be done with the photo of a form, from taking it to the batch that its values go into. */
export function createPhotoDesk(ports: PhotoDeskPorts, desk: Desk) {
  const { documents, dialogs, files, unsavedForms } = ports;
  const currentDraft = () => currentReloadPhotoDraft(documents.latest(), desk.getState());

  function updateReloadPhotoDraft(
    changes: (draft: ReloadPhotoDraft) => Partial<ReloadPhotoDraft> | null,
  ): void {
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
      failure: { title: 'Reloading photo failed', message: 'Photo extraction failed.' },
    };
    if (!draft) return Promise.resolve();
    return desk.perform(action, async () => {
      if (!(await isHere(draft))) throw new Error(ELSEWHERE);
      await extract(draft.id, skipQrResolution);
    });
  };

  /**
   * The photo at hand is for this batch, unless it shows another form. Before it is read, or given to a batch, its form is only the one that
   * it was expected to show.
   */
  function putInto(batch: ReloadRecordBatch | null): void {
    updateReloadPhotoDraft(({ worksheetTemplate: form, worksheetExtraction, targetBatchId }) => {
      if (!batch) return { targetBatchId: null };
      const isKnown = worksheetExtraction !== null || targetBatchId !== null;
      if (!form || (isKnown && !isSameReloadWorksheet(form, batch.template))) return null;
      return { targetBatchId: batch.id, worksheetTemplate: batch.template };
    });
  }

  /** The next photo is for this batch, and so is the one at hand unless its rounds are another load's. */
  function chooseBatch(batch: ReloadRecordBatch | null): void {
    desk.setState({ photoTargetBatchId: batch?.id ?? null, isPhotoTargetChosen: true });
    const draft = currentDraft();
    const load = draft && loadOfPhoto(documents.latest(), draft);
    if (!batch || batch.loadId === load?.id) putInto(batch);
  }

  /** Whether somebody said where the photo at hand goes: what was said of the next one doesn't count for it. */
  function isTargetChosen(): boolean {
    const { chosen, next } = photoDestinations(documents.latest(), desk.getState());
    return desk.getState().isPhotoTargetChosen && chosen === next;
  }

  const takeUp = (draftId: string): void =>
    desk.setState({
      selectedPhotoDraftId: draftId,
      selectedBesideLoadId: documents.latest().activeLoadId,
    });

  /** An answer is about the photo that was at hand: once that is gone, the next one is, of which nobody has said anything. */
  function askAbout({ id }: ReloadPhotoDraft, question: DialogRequest): void {
    takeUp(id);
    const buttons = question.buttons?.map(({ onPress, ...button }) => ({
      ...button,
      onPress: onPress && (() => (currentDraft()?.id === id ? onPress() : dialogs.show(PUT_AWAY))),
    }));
    dialogs.show({ ...question, buttons });
  }

  /** The rounds on the photo are this load's. The load in use stays: that is for its owner to change. */
  function giveTo(load: LoadProfile, { id }: ReloadPhotoDraft): void {
    takeUp(id);
    documents.update((current) =>
      withDraftChanged(current, id, () => ({
        loadId: load.id,
        targetBatchId: null,
        recipe: recipeOf(load),
      })),
    );
  }

  function importWorksheet(answers: ImportAnswers = { isSameBatch: isTargetChosen() }): void {
    const document = documents.latest();
    const draft = currentDraft();
    const load = draft && loadOfPhoto(document, draft);
    const plan = draft && load && planWorksheetImport(document, draft, load, answers);
    if (!plan) return;
    if (plan === 'other form') {
      dialogs.show({
        title: 'Worksheet does not match this batch',
        message:
          'Choose the batch created from this exact worksheet revision, or create a new batch before importing.',
      });
      return;
    }
    const { batch } = plan;
    const question = importQuestion(plan, {
      isEdited: hasKeptEdits(unsavedForms, batch.id),
      answers,
      importWith: importWorksheet,
      importIntoNewBatch() {
        putInto(null);
        importWorksheet({ ...answers, isSameBatch: true, isNewSheet: true });
      },
      importInto(known) {
        putInto(known);
        importWorksheet({ ...answers, isSameBatch: true, isNewSheet: true });
      },
      load,
      document,
      giveTo(other) {
        giveTo(other, draft);
        importWorksheet({ isActiveLoadRight: true });
      },
    });
    if (question) {
      askAbout(draft, question);
      return;
    }
    if (!documents.commit((current) => withWorksheetImported(current, draft, plan))) return;
    desk.setState({
      photoTargetBatchId: batch.id,
      isPhotoTargetChosen: false,
      reviewBatchId: batch.id,
      openedBesideLoadId: document.activeLoadId,
      entryBatchId: null,
      selectedPhotoDraftId: null,
    });
  }

  /** Makes a batch of the corrected table. */
  function saveTable(answers: ImportAnswers = {}): void {
    const { isActiveLoadRight, isPowderRight, recipe: said, loadedAt } = answers;
    const draft = currentDraft();
    const load = draft && loadOfPhoto(documents.latest(), draft);
    if (!load) return;
    const rows = rowsForReloadPhotoDraft(draft);
    const refusal = photoTableRefusal(draft, rows);
    if (refusal) {
      dialogs.show(refusal);
      return;
    }
    const otherLoad = otherLoadOnSheet(documents.latest(), draft, load);
    if (otherLoad && !isActiveLoadRight) {
      const stay = () => saveTable({ isActiveLoadRight: true });
      const giveAndSave = (other: LoadProfile) => {
        giveTo(other, draft);
        stay();
      };
      askAbout(
        draft,
        otherLoadQuestion(otherLoad, load, { stay, giveTo: giveAndSave, document: documents.latest() }),
      );
      return;
    }
    const now = recipeOf(load);
    const recipe = said ?? draft.recipe ?? now;
    const otherRecipe = otherRecipeNotice({ recipe, compared: recipe }, now, PHOTO_TAKEN);
    if (otherRecipe && !said) {
      const answer = (loaded: SeenRecipe) => saveTable({ ...answers, recipe: loaded });
      askAbout(draft, recipeQuestion(otherRecipe, { recipe, load }, answer));
      return;
    }
    const otherPowder = isPowderRight
      ? undefined
      : otherPowderOnSheet(documents.latest(), draft, recipe, load);
    if (otherPowder) {
      askAbout(
        draft,
        powderQuestion(otherPowder, recipe, (told) => saveTable({ ...answers, ...told })),
      );
      return;
    }
    const day = rows[0]?.loadedAt || loadedAt;
    if (!day) {
      askAbout(
        draft,
        dateQuestion((loadedAt) => saveTable({ ...answers, loadedAt })),
      );
      return;
    }
    const ofDay = said ? undefined : recipeThen(recipe, load, day, ['powderChargeGrains']);
    if (ofDay) {
      const answer = (loaded: SeenRecipe) => saveTable({ ...answers, recipe: loaded });
      askAbout(draft, recipeQuestion(ofDay.message, { recipe: ofDay.then, load }, answer));
      return;
    }
    const known = knownInAccount({ ...load, ...recipe }, documents.latest());
    const given = {
      id: idOfPhotographed(documents.latest(), draft),
      loadId: load.id,
      loadedAt: day,
      at: nowIso(),
    };
    const row = batchOfPhotoTable(draft, rows, given, known);
    const isStored = documents.commit((document) =>
      withDraftChanged(withNewRow(document, row, partsOf(recipe)), draft.id, () => ({
        status: 'committed',
        targetBatchId: row.id,
        finalValues: { rows },
      })),
    );
    if (!isStored) return;
    desk.setState({
      reviewBatchId: row.id,
      openedBesideLoadId: documents.latest().activeLoadId,
      entryBatchId: null,
      selectedPhotoDraftId: null,
    });
  }

  return {
    currentDraft,

    /** Takes a photo up that waits for another load. Where that is gone, what it said stays with the photo, and is asked about. */
    goOnWith(draftId: string, { id: loadId, rifleId }: LoadProfile): void {
      documents.update((current) => ({
        ...withDraftChanged(current, draftId, (draft) =>
          draft.loadId === loadId ? null : { loadId, targetBatchId: null },
        ),
        // Where no load is in use, whoever goes on for this one means it.
        ...(!activeLoad(current) && { activeRifleId: rifleId, activeLoadId: loadId }),
      }));
      takeUp(draftId);
    },
    chooseBatch,

    /** The photo at hand was taken while another load than its sheet's was in use. */
    moveTo(load: LoadProfile): void {
      const draft = currentDraft();
      if (draft) giveTo(load, draft);
    },
    importWorksheetPhotoIntoBatch: () => importWorksheet(),

    /** The sheet is another batch's: what was read on it leaves this one, and its photo waits for the right one. */
    takeOut(batchId: string, draftId: string): void {
      const takenOut = (document: LocalData): LocalData => {
        const batch = findActiveBatch(document, batchId);
        const draft = findPhotoDraft(document, draftId);
        return batch && draft?.worksheetExtraction ? withSheetTakenOut(document, batch, draft) : document;
      };
      const document = documents.latest();
      const name = batchName(findBatchRow(document, batchId)!, document);
      if (hasKeptEdits(unsavedForms, batchId)) {
        dialogs.show(unsavedNotice(name, 'The sheet stays in it until then.'));
        return;
      }
      const left = findActiveBatch(takenOut(document), batchId);
      ask(dialogs, takeOutQuestion(name, !!left && saysAnything(left)), () => {
        if (!documents.commit(takenOut)) return;
        takeUp(draftId);
        desk.setState({ reviewBatchId: null, photoTargetBatchId: null, isPhotoTargetChosen: false });
      });
    },

    /** Takes or chooses a photo of the current form and has it read. */
    capture: (source: PhotoSource): Promise<void> =>
      desk.perform(
        {
          doing: 'Reading the photo…',
          failure: { title: 'Reloading photo failed', message: 'The reloading image could not be stored.' },
        },
        async () => {
          const document = documents.latest();
          const { next } = photoDestinations(document, desk.getState());
          const draft = await captureFormPhoto(ports, source, {
            targetBatchId: next?.id ?? null,
            worksheetTemplate: formOfNextPhoto(document, desk.getState()),
          });
          if (!draft) return;
          takeUp(draft.id);
          documents.update((document) => withNewDraft(document, draft));
          await extract(draft.id);
        },
      ),

    /** The server can be reached again: reads what has waited for it, while the user works on. */
    async readQueued(): Promise<void> {
      if (desk.getState().extractingDraftIds.length > 0) return;
      for (const draft of queuedPhotoDrafts(documents.latest())) {
        if (!(await isHere(draft))) continue;
        // Its reading makes a photo the newest, and it would take the place of the one on the screen.
        desk.setState({ selectedPhotoDraftId: currentDraft()?.id ?? null });
        await extract(draft.id);
        if (findPhotoDraft(documents.latest(), draft.id)?.status === 'queued') return;
      }
    },

    retry: () => readAgain(false),
    readWithChosenForm: () => readAgain(true),

    /** Steps through the known forms, for a photo whose code names none of them. */
    chooseForm(step: 1 | -1): void {
      const known = knownWorksheets(documents.latest());
      updateReloadPhotoDraft(({ worksheetTemplate: chosen }) => {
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
      updateReloadPhotoDraft((draft) => cellEdited(draft, rowId, column, typed)),
    addRow: (): void =>
      updateReloadPhotoDraft((draft) =>
        rowsChanged(appendReloadPhotoTableRow(rowsForReloadPhotoDraft(draft))),
      ),
    removeRow: (rowId: string): void =>
      updateReloadPhotoDraft((draft) =>
        rowsChanged(removeReloadPhotoTableRow(rowsForReloadPhotoDraft(draft), rowId)),
      ),

    saveTable: () => saveTable(),
  };
}

import type { DialogRequest } from '../../platform/dialogs';
import type { WorksheetImport } from './import-worksheet';

/** What the user said to the questions before an import. */
export interface ImportAnswers {
  isOtherNumberRight?: boolean;
  keepValues?: boolean;
}

interface Situation {
  /** The batch is being edited: either the edits or the photo's values would have to be given up later. */
  isEdited: boolean;
  answers: ImportAnswers;
  importWith: (answers: ImportAnswers) => void;
  importIntoNewBatch: () => void;
}

/** What must be settled before the values of a sheet go into their batch, if anything. */
export function importQuestion(
  { batch, replaced, otherNumber }: WorksheetImport,
  { isEdited, answers, importWith, importIntoNewBatch }: Situation,
): DialogRequest | null {
  const name = batch.displayNumber;
  if (isEdited) {
    return {
      title: 'Unsaved changes in this batch',
      message: `Save or discard the changes in ${name} first. The photo’s values wait here.`,
    };
  }
  if (otherNumber && !answers.isOtherNumberRight) {
    return {
      title: 'Sheet of another batch?',
      message: `The sheet says batch ${batch.handwrittenBatchNumber}, but ${name} is batch ${otherNumber}.`,
      buttons: [
        { label: 'CANCEL', look: 'cancel' },
        { label: 'NEW BATCH', onPress: importIntoNewBatch },
        {
          label: `IMPORT INTO ${name}`,
          look: 'destructive',
          onPress: () => importWith({ isOtherNumberRight: true }),
        },
      ],
    };
  }
  if (replaced > 0 && answers.keepValues === undefined) {
    const answer = (keepValues: boolean) => () => importWith({ ...answers, keepValues });
    return {
      title: 'Replace values of this batch?',
      message: `The photo gives other readings for ${replaced} value(s) that ${name} already has. Those that are replaced wait for your review. If this is the sheet of another batch, press CANCEL and choose NEW BATCH under “Photo destination”.`,
      buttons: [
        { label: 'CANCEL', look: 'cancel' },
        { label: 'KEEP MINE', onPress: answer(true) },
        { label: 'REPLACE', look: 'destructive', onPress: answer(false) },
      ],
    };
  }
  return null;
}

import type { DialogRequest } from '../../platform/dialogs';
import type { WorksheetImport } from './import-worksheet';

/** What the user said to the questions before an import. */
export interface ImportAnswers {
  isOtherNumberRight?: boolean;
  keepCounted?: boolean;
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
  if (replaced > 0 && answers.keepCounted === undefined) {
    const answer = (keepCounted: boolean) => () => importWith({ ...answers, keepCounted });
    return {
      title: 'Replace reviewed values?',
      message: `The photo gives other readings for ${replaced} value(s) that you typed or confirmed. Those that are replaced wait for your review again.`,
      buttons: [
        { label: 'CANCEL', look: 'cancel' },
        { label: 'KEEP MINE', onPress: answer(true) },
        { label: 'REPLACE', look: 'destructive', onPress: answer(false) },
      ],
    };
  }
  return null;
}

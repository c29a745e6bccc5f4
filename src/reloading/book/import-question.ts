import type { Notice, Question } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import type { DialogRequest } from '../../platform/dialogs';
import { nameAmong } from '../../records/names/name-among';
import type { LoadProfile } from '../../records/record-types';
import { localDateOnly } from '../../shared/times';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { UNDATED } from '../batch/create-batch';
import { AS_IT_IS_NOW, AS_IT_WAS } from '../batch/recipe-then';
import { recipeOf, type SeenRecipe } from '../batch/seen-recipe';
import type { WorksheetImport } from './import-worksheet';
import type { LoadOnSheet } from './load-on-sheet';

/** What the user said to the questions before an import. */
export interface ImportAnswers {
  /** Somebody has said whose sheet it is, whatever stands on it. */
  isActiveLoadRight?: boolean;
  isOtherNumberRight?: boolean;
  /** No number on the sheet says so, and still it belongs to this batch. */
  isSameBatch?: boolean;
  /** It isn't the sheet that was brought in before. */
  isNewSheet?: boolean;
  keepValues?: boolean;
  /** The rounds have the powder that their record says, whatever stands on the sheet. */
  isPowderRight?: boolean;
  /** What is in the rounds of a new batch. */
  recipe?: SeenRecipe;
  /** When they were loaded. */
  loadedAt?: string;
}

interface Situation extends Pick<LoadAnswers, 'giveTo' | 'document'> {
  /** The batch is being edited: either the edits or the photo's values would have to be given up later. */
  isEdited: boolean;
  answers: ImportAnswers;
  importWith: (answers: ImportAnswers) => void;
  importIntoNewBatch: () => void;
  /** Adds the sheet to a batch that is there. */
  importInto: (batch: ReloadRecordBatch) => void;
  load: LoadProfile;
}

interface LoadAnswers {
  document: LocalData;
  /** It is a sheet of the active load. */
  stay: () => void;
  /** The rounds are the other load's. */
  giveTo: (load: LoadProfile) => void;
}

export const otherLoadQuestion = (
  { load: other, sign }: LoadOnSheet,
  active: LoadProfile,
  { stay, giveTo, document }: LoadAnswers,
): DialogRequest => {
  const [otherName, activeName] = [other, active].map((load) => nameAmong('load', load, document));
  return {
    title: 'Sheet of another load?',
    message: `The sheet says ${sign}, so it seems to be of ${otherName}. Here it would count for ${activeName}.`,
    buttons: [
      { label: 'CANCEL', look: 'cancel' },
      { label: `IT IS OF ${activeName}`, look: 'destructive', onPress: stay },
      { label: `IT IS OF ${otherName}`, onPress: () => giveTo(other) },
    ],
  };
};

/** Rounds keep their cartridge, whatever becomes of their load: only the record may have had the wrong one. */
export const movedCartridgeQuestion = (
  cartridge: string,
  load: LoadProfile,
  document: LocalData,
  goOn: () => void,
): DialogRequest => ({
  title: 'Which cartridge is it?',
  message: `This batch is recorded as ${cartridge}, and ${nameAmong('load', load, document)} is for ${load.cartridge}. What is in its boxes?`,
  buttons: [
    { label: `${cartridge}: KEEP ITS LOAD`, look: 'cancel' },
    { label: load.cartridge, look: 'destructive', onPress: goOn },
  ],
});

/** Rounds go to a load with another powder: only their owner knows whose is in them. The answer is theirs, or none for the load's. */
export const movedPowderQuestion = (
  { said, powder }: { said: string; powder: string },
  load: LoadProfile,
  document: LocalData,
  answer: (powder?: string) => void,
): DialogRequest => ({
  title: 'Which powder is in these rounds?',
  message: `This batch says ${said}, and ${nameAmong('load', load, document)} has ${load.powder || 'none'}.`,
  buttons: [
    { label: 'CANCEL', look: 'cancel' },
    { label: powder, onPress: () => answer(powder) },
    { label: load.powder || 'NOT KNOWN', onPress: () => answer() },
  ],
});

/** The same of a bullet, where the load's would take a warning away. */
export const movedBulletQuestion = (
  bullets: { said: string; ofLoad: string },
  load: LoadProfile,
  document: LocalData,
  answer: (isAsSaid: boolean) => void,
): DialogRequest => ({
  title: 'Which bullet is in these rounds?',
  message: `This batch was loaded with ${bullets.said}, and ${nameAmong('load', load, document)} has ${bullets.ofLoad || 'none'}.`,
  buttons: [
    { label: 'CANCEL', look: 'cancel' },
    { label: bullets.said, onPress: () => answer(true) },
    { label: bullets.ofLoad || 'NOT KNOWN', onPress: () => answer(false) },
  ],
});

/** The load has become another recipe since the photo was taken, and only its owner knows what was loaded. */
export const recipeQuestion = (
  message: string,
  { recipe, load }: { recipe: SeenRecipe; load: LoadProfile },
  answer: (recipe: SeenRecipe) => void,
): DialogRequest => ({
  title: 'The load has changed',
  message,
  buttons: [
    { label: 'CANCEL', look: 'cancel' },
    { label: AS_IT_WAS, onPress: () => answer(recipe) },
    { label: AS_IT_IS_NOW, onPress: () => answer(recipeOf(load)) },
  ],
});

/** The sheet names another powder than the load. That one's charge says nothing of it. */
export const powderQuestion = (
  powder: string,
  recipe: SeenRecipe,
  answer: (said: Pick<ImportAnswers, 'isPowderRight' | 'recipe'>) => void,
): DialogRequest => ({
  title: 'Which powder is in these rounds?',
  message: `The sheet says ${powder}, and not ${recipe.powder}.`,
  buttons: [
    { label: 'CANCEL', look: 'cancel' },
    { label: powder, onPress: () => answer({ recipe: { ...recipe, powder, powderChargeGrains: 0 } }) },
    { label: recipe.powder ?? '', onPress: () => answer({ isPowderRight: true }) },
  ],
});

/** A sheet may be of today or forty years old. */
export const dateQuestion = (answer: (loadedAt: string) => void): DialogRequest => ({
  title: 'Loaded today?',
  message:
    'No date was read from the sheet. If it was another day, you can enter that with the batch, or leave it open.',
  buttons: [
    { label: 'CANCEL', look: 'cancel' },
    { label: 'TODAY', onPress: () => answer(localDateOnly()) },
    { label: 'ANOTHER DAY', onPress: () => answer(UNDATED) },
  ],
});

/** For where the number that was written on its sheet is told, too. */
const nameBesideNumber = ({ lot, displayNumber }: ReloadRecordBatch): string => lot || displayNumber;

/** Neither what somebody is typing nor what a sheet says may be lost by the other. */
export const unsavedNotice = (name: string, meanwhile: string): Notice => ({
  title: 'Unsaved changes in this batch',
  message: `Save or discard the changes in ${name} first. ${meanwhile}`,
});

export const takeOutQuestion = (name: string, hasMore: boolean): Question => ({
  title: 'Is this sheet of another batch?',
  message: `What was read on it leaves the batch ${name}, with all that you have corrected there. Its photo then waits for its batch again. ${
    hasMore
      ? 'What else stands in the batch stays.'
      : 'Nothing else stands in the batch: delete it then, if you don’t need it.'
  }`,
  confirm: 'TAKE IT OUT',
});

/** What must be settled before the values of a sheet go into their batch, if anything. */
export function importQuestion(
  {
    batch,
    name,
    recipe,
    otherRecipe,
    ofDay,
    otherPowder,
    isNew,
    isUndated,
    replaced,
    otherLoad,
    otherNumber,
    isUnsure,
    broughtIn,
  }: WorksheetImport,
  { isEdited, answers, importWith, importIntoNewBatch, importInto, load, giveTo, document }: Situation,
): DialogRequest | null {
  if (isEdited) {
    return unsavedNotice(name, 'The photo’s values wait here.');
  }
  if (otherLoad && !answers.isActiveLoadRight) {
    const stay = () => importWith({ ...answers, isActiveLoadRight: true });
    return otherLoadQuestion(otherLoad, load, { stay, giveTo, document });
  }
  if (otherNumber && !answers.isOtherNumberRight) {
    const other = nameBesideNumber(batch);
    return {
      title: 'Sheet of another batch?',
      message: `The sheet says batch ${batch.handwrittenBatchNumber}, but ${other} is batch ${otherNumber}.`,
      buttons: [
        { label: 'CANCEL', look: 'cancel' },
        { label: 'NEW BATCH', onPress: importIntoNewBatch },
        {
          label: `IMPORT INTO ${other}`,
          look: 'destructive',
          onPress: () => importWith({ ...answers, isOtherNumberRight: true }),
        },
      ],
    };
  }
  if (broughtIn && !answers.isNewSheet) {
    const { handwrittenBatchNumber: number } = broughtIn;
    const other = nameBesideNumber(broughtIn);
    return {
      title: 'Was this sheet brought in before?',
      message: `${other}${number ? `, batch ${number},` : ''} seems to have it already. If it is the same sheet, press CANCEL and delete this photo: its rounds would count twice.`,
      buttons: [
        { label: 'CANCEL' },
        { label: 'NEW BATCH', onPress: importIntoNewBatch },
        { label: `ANOTHER SHEET OF ${other}`, onPress: () => importInto(broughtIn) },
      ],
    };
  }
  if (otherRecipe) {
    return recipeQuestion(otherRecipe, { recipe, load }, (loaded) =>
      importWith({ ...answers, recipe: loaded }),
    );
  }
  if (ofDay) {
    return recipeQuestion(ofDay.message, { recipe: ofDay.then, load }, (loaded) =>
      importWith({ ...answers, recipe: loaded }),
    );
  }
  if (otherPowder && !answers.isPowderRight) {
    if (isNew) {
      return powderQuestion(otherPowder, recipe, (said) => importWith({ ...answers, ...said }));
    }
    return {
      title: 'Another powder on the sheet?',
      message: `The sheet says ${otherPowder}, but ${name} was loaded with ${recipe.powder}.`,
      buttons: [
        { label: 'CANCEL', look: 'cancel' },
        { label: 'NEW BATCH', onPress: importIntoNewBatch },
        {
          label: `IT IS ${recipe.powder}`,
          look: 'destructive',
          onPress: () => importWith({ ...answers, isPowderRight: true }),
        },
      ],
    };
  }
  if (isUndated) return dateQuestion((loadedAt) => importWith({ ...answers, loadedAt }));
  if (isUnsure && !answers.isSameBatch) {
    return {
      title: 'A sheet of the same batch?',
      message: `${name} was written down before, and no number on this sheet says that it is of the same batch. Its values would be counted together with those of ${name}.`,
      buttons: [
        { label: 'CANCEL', look: 'cancel' },
        { label: 'NEW BATCH', onPress: importIntoNewBatch },
        { label: `ADD TO ${name}`, onPress: () => importWith({ ...answers, isSameBatch: true }) },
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

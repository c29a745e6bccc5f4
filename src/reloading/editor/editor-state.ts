import { fieldProblem } from '../../ui/form/fields';
import { shownText, type TypedTexts } from '../../ui/form/typed-texts';
import type { ReloadRecordBatch } from '../batch/batch-types';
import type { ReloadBatchSaveState } from '../batch/save-controller';
import type { HeldRecipe } from '../batch/seen-recipe';
import type { BatchInput } from './inputs';

export interface BatchEditorState {
  /** The working copy. */
  batch: ReloadRecordBatch;
  save: ReloadBatchSaveState;
  typed: TypedTexts;
  /** The inputs that somebody has typed in since the last save, also where that is what stood there. */
  entered: ReadonlySet<string>;
  /** Nobody opened the batch just now: whoever types over what stands there may mean the next one. */
  hasStayed: boolean;
  /** The owner has said that what was typed is this batch’s, and not the next one’s. */
  isMeant: boolean;
  /** Nobody has saved the batch yet: no record has it. */
  isBegun: boolean;
  /** What is in its rounds, while the record doesn't say so: the batch was just begun, or goes to another load. */
  held: HeldRecipe | null;
}

export const inputText = ({ batch, typed }: BatchEditorState, input: BatchInput): string =>
  shownText(batch, typed, input);

export const inputProblem = (state: BatchEditorState, input: BatchInput): string | undefined =>
  fieldProblem(input, inputText(state, input), state.batch);

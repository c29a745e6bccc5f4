import { createContext, type ReactNode, use, useCallback, useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { askToDiscard } from '../../../core/asking';
import { useCore, useDocument, useSubject } from '../../../core/core-context';
import { createWarnedRounds } from '../../../records/charges/warned-rounds';
import { NotedOfCharge } from '../../../records/screens/NotedOfCharge';
import { askWhichIsMeant } from '../../../records/screens/new-record-ways';
import { PublishedBeside } from '../../../records/screens/PublishedBeside';
import { Form, useStoredForm } from '../../../ui/form/Form';
import { keysToEnter } from '../../../ui/form/fields';
import type { FormGuide } from '../../../ui/form/form-guide';
import type { FormState, FormTextsAccess } from '../../../ui/form/form-state';
import type { SaveBarProps } from '../../../ui/form/SaveBar';
import { AS_IT_IS_NOW, AS_IT_WAS } from '../../batch/recipe-then';
import { otherRecipeNotice, recipeOf } from '../../batch/seen-recipe';
import { findBatchRow, findRecordBatch } from '../../batch/stored-batches';
import { nameOfBatch } from '../../book/card-texts';
import { isNextBatch } from '../../book/next-batch';
import type { BatchEditor } from '../../editor/batch-editor';
import { inputProblem, inputText } from '../../editor/editor-state';
import {
  type BatchInput,
  type ReferenceInputs,
  referenceInputs,
  type ValueInput,
  valueInputs,
} from '../../editor/inputs';
import { createReloading } from '../../reloading';
import { LoadInWords } from '../LoadInWords';
import { MaximumNotice } from '../MaximumNotice';
import { PutAwayNotice } from '../PutAwayNotice';
import { LoadOfBatch } from './LoadOfBatch';
import { RoundsOf } from './RoundsOf';

/** What the form says of its work, by what it is for. */
export interface BatchFormTexts {
  saving: string;
  unsaved: string;
  saved: string;
  close: string;
  /** In its place while something is unsaved; without it, closing asks whether to give that up. */
  saveAndClose?: string;
}

interface BatchFormProps {
  editor: BatchEditor;
  /** What is typed for the batch as a whole. */
  header: readonly BatchInput[];
  /** Where a value is typed. */
  valueInput: ValueInput;
  references: ReferenceInputs;
  /** The keyboard's "next" leads through all rounds, also those on closed pages. */
  nextOpensPages?: boolean;
  /** What empty inputs show. */
  placeholder: string;
  texts: BatchFormTexts;
  onClose: () => void;
  children: ReactNode;
}

type EditedBatch = Pick<BatchFormProps, 'editor'>;

const BatchContext = createContext<EditedBatch | null>(null);

export function useEditedBatch(): EditedBatch {
  const edited = use(BatchContext);
  if (!edited) throw new Error('This value stands outside a batch.');
  return edited;
}

/** Whether nothing may be changed just now: the batch is being saved, or a long action is under way. */
export function useIsLocked(): boolean {
  const isSaving = useStore(useEditedBatch().editor, ({ save }) => save.saving);
  return useStore(useSubject(createReloading).busy) !== null || isSaving;
}

/** Whether nobody has saved the batch yet: no record has it. */
export const useIsNew = (): boolean => useStore(useEditedBatch().editor, ({ isBegun }) => isBegun);

/** Whether the record doesn't hold all that the form shows. */
export function useIsUnsaved(): boolean {
  const isDirty = useStore(useEditedBatch().editor, ({ save }) => save.dirty);
  return useIsNew() || isDirty;
}

/** One batch on the screen, with its save button docked beneath it. */
export function BatchForm({ editor, ...props }: BatchFormProps) {
  useEffect(() => editor.open(), [editor]);
  const edited = useMemo(() => ({ editor }), [editor]);
  // Beside another load every value is judged anew, also those that were said to be right.
  const loadId = useStore(editor, ({ batch }) => batch.loadId);
  return (
    <BatchContext value={edited}>
      <Docked editor={editor} key={loadId} {...props} />
    </BatchContext>
  );
}

/** What the user said of a doubtful value outlives the app's end, as the value does, and may answer for another field, too. */
const withKeptAnswers = (
  { guide, review }: FormState,
  editor: BatchEditor,
  inputs: () => readonly BatchInput[],
): FormGuide => ({
  ...guide,
  confirm(key, text) {
    editor.confirm(key, text);
    guide.confirm(key, text);
    const { stoodBy } = inputs().find((input) => input.key === key) ?? {};
    if (stoodBy) editor.change(stoodBy);
    review();
  },
});

function Docked({
  header,
  valueInput,
  references,
  nextOpensPages,
  placeholder,
  children,
  ...bar
}: BatchFormProps) {
  const { editor } = bar;
  const { documents, platform } = useCore();
  const warned = useSubject(createWarnedRounds).getState;
  // From value to value, as they are read off the bench: references are the exception.
  const inputs = useCallback(
    () => [...header, ...valueInputs(editor.getState().batch, valueInput)],
    [editor, header, valueInput],
  );
  const texts = useMemo(
    (): FormTextsAccess<BatchInput> => ({
      subscribe: editor.subscribe,
      textOf: (input) => inputText(editor.getState(), input),
      problemOf: (input) => inputProblem(editor.getState(), input) ?? editor.notice(input),
      enter: editor.type,
      judge: editor.judge,
      countedAt: editor.counted,
      toCheck: () => editor.unsaved([...inputs(), ...referenceInputs(editor.getState().batch, references)]),
      order: () => keysToEnter(inputs(), (input) => inputText(editor.getState(), input)),
      nextOpensParts: nextOpensPages,
    }),
    [editor, inputs, references, nextOpensPages],
  );
  const units = useDocument(({ settings }) => settings);
  const readOnly = useIsLocked();
  useStore(editor, editor.known);
  // Also once a maximum is entered: its charge may be loaded by as soon as it is read here, long before anybody saves.
  const known = useDocument(() => editor.known());
  const look = { name: 'reload', placeholder, readOnly, units, keepsUnits: true };
  const plain = useStoredForm(look, texts, known);
  const guide = useMemo(() => withKeptAnswers(plain, editor, inputs), [plain, editor, inputs]);
  const form = useMemo(() => ({ ...plain, guide }), [plain, guide]);
  const { id } = editor.getState().batch;
  const grains = useStore(editor, ({ batch }) => batch.powderChargeGrains);
  const loadId = useStore(editor, ({ batch }) => batch.loadId);
  const isAsRecorded = useStore(editor, ({ held }) => held === null);
  return (
    <Form bar={useBatchBar({ ...bar, form })} form={form}>
      <LoadOfBatch editor={editor} isLocked={readOnly} />
      <PutAwayNotice batchId={id} />
      {isAsRecorded && <MaximumNotice batchId={id} />}
      <LoadInWords loadId={loadId} />
      <PublishedBeside
        dialogs={platform.dialogs}
        documents={documents}
        grains={grains ?? known.ofLoad}
        known={known}
        warned={warned}
      />
      <NotedOfCharge grains={grains ?? known.ofLoad} known={known} />
      <RoundsOf editor={editor} />
      {children}
    </Form>
  );
}

interface BarProps extends Pick<BatchFormProps, 'editor' | 'texts' | 'onClose'> {
  form: FormState;
}

const GONE = 'This batch was deleted for good while it was open.';

const said = (text: string): string => (text ? `“${text}”` : 'nothing');

function useBatchBar({ editor, form, texts, onClose }: BarProps): SaveBarProps {
  const { documents, platform } = useCore();
  const { dialogs } = platform;
  const book = useSubject(createReloading);
  const { id, template } = editor.getState().batch;
  const isNew = useIsNew();
  const isGone = useDocument((document) => !findBatchRow(document, id)) && !isNew;
  const held = useStore(editor, (state) => state.held);
  const load = useDocument(({ loads }) => loads.find((each) => each.id === editor.getState().batch.loadId));
  const otherRecipe = held && load ? otherRecipeNotice(held, recipeOf(load)) : '';
  const ofDay = useStore(editor, () => editor.recipeThen()?.message);
  const { dirty, conflict, saving, error } = useStore(
    editor,
    useShallow(({ save }) => save),
  );
  const problems = useStore(editor, (state) => editor.problems(state).join('\n'));
  const isBlocked = useIsLocked() || problems !== '';
  const told = [problems, error, isGone && GONE].filter(Boolean);
  const giveUp = (then: () => void) => askToDiscard(dialogs, () => void editor.reload().then(then));

  /** Whoever finds a saved batch still there types the next one over it. */
  function saveWith(save: () => void, then = () => {}) {
    if (!form.check()) return;
    const saved = findRecordBatch(documents.latest(), id);
    if (!saved || editor.getState().isMeant || !isNextBatch(saved, editor.getState())) {
      save();
      return;
    }
    askWhichIsMeant(dialogs, {
      message: `These values belong to “${nameOfBatch(saved)}”. CHANGE IT puts your entries in its place; ADD A NEW ONE leaves it as it is.`,
      cancel: 'KEEP EDITING',
      add: () => book.saveAsNext(id, then),
      change() {
        // Where the save meets another phone’s change, nobody is asked this a second time.
        editor.keepMeant();
        save();
      },
    });
  }

  function wayOut(): SaveBarProps['cancel'] {
    if (isNew && !dirty) return { label: 'CLOSE', onPress: onClose };
    if (texts.saveAndClose && !isGone) {
      const label = saving ? 'SAVING…' : dirty ? texts.saveAndClose : texts.close;
      return {
        label,
        disabled: isBlocked,
        onPress: () => saveWith(() => void editor.saveAndClose(onClose), onClose),
      };
    }
    return { label: texts.close, onPress: () => (dirty ? giveUp(onClose) : onClose()) };
  }

  const save = () => saveWith(() => void editor.save());
  /** Whoever has said which value is right has nothing left to press. */
  function settle(stands: 'mine' | 'theirs') {
    editor.settle(stands);
    if (editor.getState().save.dirty) save();
  }

  if (conflict && !saving) {
    const told = editor
      .clashes()
      .map(({ label, mine, theirs }) => `${label}: ${said(mine)} here, ${said(theirs)} saved`);
    return {
      error: `Somebody else has changed the same value. Which one is right?\n${told.join('\n')}`,
      save: { label: 'KEEP MINE', onPress: () => settle('mine') },
      cancel: { label: 'TAKE THE SAVED', onPress: () => settle('theirs') },
    };
  }
  if (isGone) {
    return {
      error: told.join('\n'),
      save: { label: 'SAVE AS A NEW BATCH', disabled: isBlocked, onPress: () => book.saveAgain(id) },
      cancel: wayOut(),
    };
  }
  if (load && otherRecipe) {
    return {
      error: otherRecipe,
      save: { label: 'KEEP MINE', onPress: editor.keepRecipe },
      cancel: isNew
        ? { label: 'NEW BATCH', onPress: () => book.createBatchFromBuilder({ template }) }
        : { label: 'TAKE THE NEW', onPress: editor.takeRecipe },
    };
  }
  if (ofDay) {
    return {
      error: ofDay,
      save: { label: AS_IT_WAS, onPress: () => editor.sayOfDay(true) },
      cancel: { label: AS_IT_IS_NOW, onPress: () => editor.sayOfDay(false) },
    };
  }
  return {
    another:
      texts.saveAndClose && dirty
        ? { label: 'DISCARD CHANGES', disabled: saving, onPress: () => giveUp(() => {}) }
        : undefined,
    save: {
      label: saving ? texts.saving : dirty || isNew ? texts.unsaved : texts.saved,
      disabled: isBlocked || !(dirty || isNew),
      onPress: save,
    },
    cancel: wayOut(),
    error: told.join('\n'),
  };
}

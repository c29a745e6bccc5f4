import { createContext, type ReactNode, use, useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { askToDiscard } from '../../ui/form/ask-to-discard';
import { Form, type FormState, useForm } from '../../ui/form/Form';
import type { SaveBarProps } from '../../ui/form/SaveBar';
import { findBatchRow } from '../batch/stored-batches';
import type { BatchEditor } from '../editor/batch-editor';
import type { BatchInput } from '../editor/inputs';
import { createReloading } from '../reloading';

/** What the form says of its work, by what it is for. */
export interface BatchFormTexts {
  saving: string;
  unsaved: string;
  saved: string;
  /** Another version of the batch was stored while this one held unsaved edits. */
  conflict: string;
  close: string;
  /** In its place while something is unsaved; without it, closing asks whether to give that up. */
  saveAndClose?: string;
}

interface BatchFormProps {
  editor: BatchEditor;
  /** What is typed for the batch as a whole. */
  header: readonly BatchInput[];
  /** What empty inputs show. */
  placeholder: string;
  texts: BatchFormTexts;
  onClose: () => void;
  children: ReactNode;
}

type EditedBatch = Pick<BatchFormProps, 'editor' | 'header' | 'placeholder'>;

const BatchContext = createContext<EditedBatch | null>(null);

export function useEditedBatch(): EditedBatch {
  const edited = use(BatchContext);
  if (!edited) throw new Error('This value stands outside a batch.');
  return edited;
}

/** Whether nothing may be changed just now: the batch is being saved, or a long action is under way. */
export function useIsLocked(): boolean {
  const isSaving = useStore(useEditedBatch().editor, ({ save }) => save.saving);
  return useStore(useSubject(createReloading), ({ underWay }) => underWay !== null) || isSaving;
}

/** One batch on the screen, with its save button docked beneath it. */
export function BatchForm({ editor, header, placeholder, children, ...bar }: BatchFormProps) {
  useEffect(() => editor.open(), [editor]);
  // Its inputs know their own texts.
  const form = useForm({ name: 'reload-batch', lines: [], texts: {}, onEnter() {} });
  const [steadyForm] = useState(form);
  const edited = useMemo(() => ({ editor, header, placeholder }), [editor, header, placeholder]);
  return (
    <BatchContext value={edited}>
      <Docked editor={editor} form={steadyForm} {...bar}>
        {children}
      </Docked>
    </BatchContext>
  );
}

interface DockedProps extends Omit<BatchFormProps, 'header' | 'placeholder'> {
  form: FormState;
}

function Docked({ form, children, ...bar }: DockedProps) {
  return (
    <Form bar={useBatchBar(bar)} form={form}>
      {children}
    </Form>
  );
}

const GONE = 'This batch was deleted for good while it was open.';

function useBatchBar({ editor, texts, onClose }: Omit<DockedProps, 'form' | 'children'>): SaveBarProps {
  const { dialogs } = useCore().platform;
  const { id } = editor.getState().batch;
  const isGone = useDocument((document) => !findBatchRow(document, id));
  const { dirty, conflict, saving, error } = useStore(
    editor,
    useShallow(({ save }) => save),
  );
  const problems = useStore(editor, (state) => editor.problems(state).join('\n'));
  const isBlocked = useIsLocked() || problems !== '';
  const told = [problems, error, conflict && texts.conflict, isGone && GONE].filter(Boolean);
  const giveUp = (then: () => void) => askToDiscard(dialogs, () => void editor.reload().then(then));

  function wayOut(): SaveBarProps['cancel'] {
    if (conflict) {
      const label = 'DISCARD MY CHANGES / RELOAD SAVED BATCH';
      return { label, disabled: saving, onPress: () => giveUp(() => {}) };
    }
    if (texts.saveAndClose && !isGone) {
      const label = saving ? 'SAVING…' : dirty ? texts.saveAndClose : texts.close;
      return { label, disabled: isBlocked, onPress: () => void editor.saveAndClose(onClose) };
    }
    return { label: texts.close, onPress: () => (dirty ? giveUp(onClose) : onClose()) };
  }

  return {
    save: {
      label: saving ? texts.saving : dirty ? texts.unsaved : texts.saved,
      disabled: isBlocked || conflict || !dirty,
      onPress: () => void editor.save(),
    },
    cancel: wayOut(),
    error: told.join('\n'),
  };
}

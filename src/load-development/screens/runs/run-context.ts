import { createContext, use } from 'react';
import { useStore } from 'zustand';
import { isUnsaved, type RunContent } from '../../run-editor/draft';
import type { RunEditor } from '../../run-editor/run-editor';
import { useIsLocked } from '../bench-context';

export const RunEditorContext = createContext<RunEditor | null>(null);

export function useRunEditor(): RunEditor {
  const editor = use(RunEditorContext);
  if (!editor) throw new Error('This part of a run stands outside its editor.');
  return editor;
}

/** What a part of the page shows of the run; a key typed elsewhere doesn't draw it anew. */
export const useRunContent = <Value>(select: (content: RunContent) => Value): Value =>
  useStore(useRunEditor(), ({ content }) => select(content));

/** The button that saves the run, wherever it stands. */
export function useSaveButton(editor: RunEditor) {
  const isLocked = useIsLocked();
  const isSaving = useStore(editor, (state) => state.isSaving);
  const unsaved = useStore(editor, ({ content }) => isUnsaved(content));
  return {
    label: isSaving ? 'SAVING RUN…' : unsaved ? 'SAVE RUN CHANGES' : 'RUN SAVED',
    disabled: isLocked || isSaving || !unsaved,
    onPress: () => void editor.save(),
  };
}

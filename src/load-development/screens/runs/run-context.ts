import { createContext, use } from 'react';
import { useStore } from 'zustand';
import { ask } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import type { FormState } from '../../../ui/form/form-state';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { runLabel } from '../../model/runs/runs';
import { isUnsaved, type RunContent } from '../../run-editor/draft';
import { batchKey, ofRun } from '../../run-editor/fields';
import type { RunEditor } from '../../run-editor/run-editor';
import { RUN_DETAILS } from '../../run-editor/run-fields';
import { velocityQuestion } from '../../run-editor/velocity-doubts';
import { runNameAmong } from '../../workflow/run-names';
import { useBench, useIsLocked, usePlace } from '../bench-context';

export const RunEditorContext = createContext<RunEditor | null>(null);

export function useRunEditor(): RunEditor {
  const editor = use(RunEditorContext);
  if (!editor) throw new Error('This part of a run stands outside its editor.');
  return editor;
}

/** What a part of the page shows of the run; a key typed elsewhere doesn't draw it anew. */
export const useRunContent = <Value>(select: (content: RunContent) => Value): Value =>
  useStore(useRunEditor(), ({ content }) => select(content));

const LABEL = ofRun(RUN_DETAILS.label);

/** What the run is called, also while its name is being typed. */
export function useRunName(step: DevelopmentStep): string {
  const { snapshot } = usePlace();
  return useRunContent((content) => {
    const label = LABEL.load(content) || runLabel(step, content.run.repeatNumber);
    return runNameAmong({ ...content.run, label }, snapshot);
  });
}

/** The button that saves the run, wherever it stands. It leads on to what can't be saved, or looks like a slip. */
export function useSaveButton(editor: RunEditor, { guide, check }: Pick<FormState, 'guide' | 'check'>) {
  const { dialogs } = useCore().platform;
  const { stages } = useBench();
  const isLocked = useIsLocked();
  const isSaving = useStore(editor, (state) => state.isSaving);
  const unsaved = useStore(editor, ({ content }) => isUnsaved(content));
  function leadTo(key: string) {
    // The details of the run stand over both views.
    const { run, batches } = editor.getState().content;
    const isOfBox = batches.some(({ id }) => key === batchKey(id, 'notes'));
    if (!(key in run)) stages.showSection(isOfBox ? 'ammunition' : 'results');
    guide.goTo(key);
  }
  async function save() {
    await editor.save();
    const [first] = editor.getState().left;
    if (first) leadTo(first.key);
  }
  function press() {
    if (!check()) {
      const [first] = Object.keys(guide.getState().problems);
      if (first) leadTo(first);
      return;
    }
    const question = velocityQuestion(editor.getState().content);
    if (!question) void save();
    else ask(dialogs, question, save, () => leadTo(question.key));
  }
  return {
    label: isSaving ? 'SAVING RUN…' : unsaved ? 'SAVE RUN CHANGES' : 'RUN SAVED',
    disabled: isLocked || isSaving || !unsaved,
    onPress: press,
  };
}

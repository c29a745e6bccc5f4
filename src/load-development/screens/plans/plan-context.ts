import { createContext, use } from 'react';
import { useStore } from 'zustand';
import type { PlanEditor } from '../../plan-editor/plan-editor';
import type { PlanEditorState } from '../../store/plan-commits/plan-editor-draft';

export const PlanEditorContext = createContext<PlanEditor | null>(null);

export function usePlanEditor(): PlanEditor {
  const editor = use(PlanEditorContext);
  if (!editor) throw new Error('This part of a plan stands outside its editor.');
  return editor;
}

/** What a part of the page shows of the plan; a key typed elsewhere doesn't draw it anew. */
export function usePlanContent<Value>(select: (content: PlanEditorState) => Value): Value {
  const editor = usePlanEditor();
  return useStore(editor, () => select(editor.shown()));
}

/** Whether changes wait to become a revision; on one that is only read they hold up nothing. */
export function useIsPlanPending(): boolean {
  const editor = usePlanEditor();
  return useStore(editor, editor.isPending);
}

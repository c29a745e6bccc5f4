import { createContext, use } from 'react';
import { useStore } from 'zustand';
import type { RunContent } from '../../run-editor/draft';
import type { RunEditor } from '../../run-editor/run-editor';

export const RunEditorContext = createContext<RunEditor | null>(null);

export function useRunEditor(): RunEditor {
  const editor = use(RunEditorContext);
  if (!editor) throw new Error('This part of a run stands outside its editor.');
  return editor;
}

/** What a part of the page shows of the run; a key typed elsewhere doesn't draw it anew. */
export const useRunContent = <Value>(select: (content: RunContent) => Value): Value =>
  useStore(useRunEditor(), ({ content }) => select(content));

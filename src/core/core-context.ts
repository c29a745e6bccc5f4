import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import type { DocumentSettings, LocalData } from '../document/local-data';
import type { Core, CreateSubject } from './core';

export const CoreContext = createContext<Core | null>(null);

export function useCore(): Core {
  const core = useContext(CoreContext);
  if (!core) throw new Error('This screen stands outside the app.');
  return core;
}

/** A subject's state and actions, as `useSubject(createSolution)`. */
export const useSubject = <Subject>(create: CreateSubject<Subject>): Subject => useCore().subject(create);

/** What a screen shows of the document; it is drawn again only when that changes. */
export function useDocument<Value>(select: (document: LocalData) => Value): Value {
  return useStore(useCore().documents, ({ document }) => select(document));
}

/** The document's preferences and their change, which never counts as an edit of the records. */
export function useSettings(): [DocumentSettings, (change: Partial<DocumentSettings>) => void] {
  const { documents } = useCore();
  return [useDocument(({ settings }) => settings), documents.changeSettings];
}

export function useDraft(name: string): [string, (text: string) => void] {
  const { drafts } = useCore();
  const text = useStore(drafts, (state) => state[name] ?? '');
  return [text, (typed) => drafts.setState({ [name]: typed })];
}

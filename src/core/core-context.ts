import { createContext, useContext, useRef } from 'react';
import { type StoreApi, useStore } from 'zustand';
import type { DocumentSettings, LocalData } from '../document/local-data';
import { usePaneShown } from '../ui/PersistentRecordPane';
import type { Core, CreateSubject } from './core';

export const CoreContext = createContext<Core | null>(null);

export function useCore(): Core {
  const core = useContext(CoreContext);
  if (!core) throw new Error('This screen stands outside the app.');
  return core;
}

/** A subject's state and actions, as `useSubject(createSolution)`. */
export const useSubject = <Subject>(create: CreateSubject<Subject>): Subject => useCore().subject(create);

/**
 * What a screen shows of a store; it is drawn again only when that changes. A hidden one keeps what it knew when it was seen last: what is
 * done elsewhere costs it nothing.
 */
export function useShown<State, Value>(store: StoreApi<State>, select: (state: State) => Value): Value {
  const isShown = usePaneShown();
  const held = useRef<{ state: State; select: typeof select; value: Value }>(null);
  return useStore(store, (now) => {
    const state = isShown || !held.current ? now : held.current.state;
    if (held.current?.state !== state || held.current.select !== select) {
      held.current = { state, select, value: select(state) };
    }
    return held.current.value;
  });
}

/** What a screen shows of the document. */
export const useDocument = <Value>(select: (document: LocalData) => Value): Value =>
  useShown(useCore().documents, ({ document }) => select(document));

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

import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { useRoot } from './root-context';

/** What is typed but not yet sent: it survives a look at another tab, and ends with the account. */
export const createDrafts = () => createStore<Record<string, string>>(() => ({}));

export function useDraft(name: string): [string, (text: string) => void] {
  const { drafts } = useRoot();
  const text = useStore(drafts, (state) => state[name] ?? '');
  return [text, (typed) => drafts.setState({ [name]: typed })];
}

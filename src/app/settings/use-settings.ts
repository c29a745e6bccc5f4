import { useStore } from 'zustand';
import type { DocumentSettings } from '../../document/local-data';
import { useRoot } from '../root-context';

/** The document's preferences and their change, which never counts as an edit of the record. */
export function useSettings(): [DocumentSettings, (change: Partial<DocumentSettings>) => void] {
  const { documents } = useRoot();
  const settings = useStore(documents, (state) => state.document.settings);
  return [
    settings,
    (change) =>
      documents.update((current) => ({ ...current, settings: { ...current.settings, ...change } }), false),
  ];
}

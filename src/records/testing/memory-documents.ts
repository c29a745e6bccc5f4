/*
 * Holds one document in memory for tests, normalized at the start and after each change. Listeners
 * then get the new and the former one, and commits can be made to fail.
 */
import { createDefaultData } from '../../document/defaults';
import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';

type Listener = (now: { document: LocalData }, before: { document: LocalData }) => void;

/** The document as the record forms meet it: every change is repaired as in the app. */
export function memoryDocuments(changes: Partial<LocalData> = {}) {
  let document = normalizePersonalItemData({ ...createDefaultData(), ...changes });
  let refusesSaves = false;
  const listeners = new Set<Listener>();
  const update = (change: DocumentChange) => {
    const before = { document };
    // Replaced before the listeners run, so latest() already gives them the new document.
    document = normalizePersonalItemData(change(document), { before: document });
    for (const listen of listeners) listen({ document }, before);
  };
  return {
    latest: () => document,
    subscribe(listen: Listener) {
      listeners.add(listen);
      return () => listeners.delete(listen);
    },
    update,
    commit(change: DocumentChange): boolean {
      // A refused commit returns false and reaches neither document nor listeners; update still
      // goes through.
      if (!refusesSaves) update(change);
      return !refusesSaves;
    },
    refuseSaves(refuse: boolean) {
      refusesSaves = refuse;
    },
  };
}

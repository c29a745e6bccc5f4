import { createDefaultData } from '../../document/defaults';
import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';

/** The document as the record forms meet it: every change is repaired as in the app. */
export function memoryDocuments(changes: Partial<LocalData> = {}) {
  let document = normalizePersonalItemData({ ...createDefaultData(), ...changes });
  let refusesSaves = false;
  const update = (change: DocumentChange) => {
    document = normalizePersonalItemData(change(document));
  };
  return {
    latest: () => document,
    update,
    commit(change: DocumentChange): boolean {
      if (!refusesSaves) update(change);
      return !refusesSaves;
    },
    refuseSaves(refuse: boolean) {
      refusesSaves = refuse;
    },
  };
}

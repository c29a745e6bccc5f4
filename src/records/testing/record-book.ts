/*
 * Keeps one document in memory for tests of forms, and normalizes it at the start and after each
 * change. It has no listeners, so a test reads the outcome from latestDocument.
 */
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import type { DocumentChange } from '../forms/record-form';

/** The document as the record forms meet it: every change is repaired as in the app. */
export function recordBook(changes: Partial<LocalData> = {}) {
  let document = normalizePersonalItemData({ ...createDefaultData(), ...changes });
  let refusesSaves = false;
  const updateData = (change: DocumentChange) => {
    document = normalizePersonalItemData(change(document));
  };
  return {
    latestDocument: () => document,
    updateData,
    commitDurably(change: DocumentChange): boolean {
      // While saves are refused, the document stays as it was; updateData itself still changes it.
      if (!refusesSaves) updateData(change);
      return !refusesSaves;
    },
    refuseSaves(refuse: boolean) {
      refusesSaves = refuse;
    },
  };
}

import { isRecord } from '../shared/stored-values';
import { newEntries } from './join/new-entries';
import type { LocalData } from './local-data';
import { normalizePersonalItemData } from './normalize';
import { PART_NAMES, partOf } from './parts';

/**
 * Shows what is new in a long document to the subjects, a few records at a time. They know again what they have seen,
 * so bringing the whole document into its normal form is no long step any more.
 */
export function* introduceRecords(document: unknown, held: LocalData): Generator<void, void> {
  if (!isRecord(document)) return;
  const { updatedAt } = document;
  for (const name of PART_NAMES) {
    const part = partOf(name);
    const own = held[name];
    const pieces =
      part.pieces?.(document[name], own) ?? (Array.isArray(own) ? newEntries(document[name], own) : []);
    for (const piece of pieces) yield show({ updatedAt, [name]: piece });
  }
}

function show(part: object): void {
  try {
    normalizePersonalItemData(part);
  } catch {
    // A part alone may break a rule that the whole keeps; the whole is checked afterwards.
  }
}

import { isReadLater } from '../shared/read-later';
import { isRecord } from '../shared/stored-values';
import { createDefaultData } from './defaults';
import { newEntries } from './join/new-entries';
import type { LocalData } from './local-data';
import { readingOf } from './normalize';
import { PART_NAMES, type PartName, partOf } from './parts';

/**
 * Shows what is new in a long document to the subjects, a few records at a time. They know again what they have seen,
 * so bringing the whole document into its normal form is no long step any more. What `proof` checks is left to that.
 */
export function* introduceRecords(document: unknown, held: LocalData): Generator<void, void> {
  if (!isRecord(document)) return;
  const reading = readingOf(document, true);
  const empty = createDefaultData();
  const show = (name: PartName, piece: unknown) => {
    try {
      partOf(name).repair(piece, empty, reading);
    } catch {
      // A part alone may break a rule that the whole keeps; the whole is checked afterwards.
    }
  };
  for (const name of PART_NAMES) {
    if (isReadLater(document[name])) continue;
    const part = partOf(name);
    const own = held[name];
    const pieces =
      part.pieces?.(document[name], own) ?? (Array.isArray(own) ? newEntries(document[name], own) : []);
    for (const piece of pieces) yield show(name, piece);
  }
}

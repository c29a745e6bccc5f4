import { COLLECTION_OF_KIND, personalItemKinds } from '../../cabinet/kinds';
import { normalizePersonalItemData } from '../../cabinet/normalize';
import type { LocalData } from '../../document/local-data';
import { isRecord, listOf } from '../../shared/stored-values';

const ONCE = 50;

/**
 * Shows what is new in a long document to the subjects, a few records at a time. They know again what they have seen,
 * so bringing the whole document into its normal form is no long step any more.
 */
export function* introduceRecords(document: unknown, held: LocalData): Generator<void, void> {
  if (!isRecord(document)) return;
  for (const kind of personalItemKinds()) {
    const collection = COLLECTION_OF_KIND[kind];
    for (const items of newEntries(document[collection], held[collection])) {
      yield show({ [collection]: items });
    }
  }
  const ledger = isRecord(document.calibration) ? document.calibration : {};
  for (const shotEvents of newEntries(ledger.shotEvents, held.calibration.shotEvents)) {
    yield show({ calibration: { shotEvents } });
  }
}

function* newEntries(list: unknown, held: readonly unknown[]): Generator<unknown[]> {
  const known = new Set(held);
  const strangers = listOf(list).filter((entry) => !known.has(entry));
  for (let i = 0; i < strangers.length; i += ONCE) yield strangers.slice(i, i + ONCE);
}

function show(part: object): void {
  try {
    normalizePersonalItemData(part);
  } catch {
    // A part alone may break a rule that the whole keeps; the whole is checked afterwards.
  }
}

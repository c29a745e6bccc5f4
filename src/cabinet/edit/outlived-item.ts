import { itemsOf, withItems } from '../../document/items/items';
import type { PersonalItemRef, PersonalRecord } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { nowIso } from '../../shared/times';
import type { Entries } from './edit-form';
import { withEntries } from './update-item';

// Another phone may delete a record for good while somebody edits it here: what they typed outlives it.

/** The document as if the record were still there. */
export const withItemBack = (
  document: LocalData,
  { kind }: PersonalItemRef,
  item: PersonalRecord,
): LocalData => withItems(document, kind, [...itemsOf(document, kind), item]);

/** The document with a new record of what stood in the former one and was typed over it. */
export function withItemAnew(
  document: LocalData,
  target: PersonalItemRef,
  item: PersonalRecord,
  entries: Entries,
): LocalData {
  // Where it was put, and which version of another record it was, was said of the former one.
  const { lifecycle, archivedAt, trashedAt, logged, fieldTimes, copyOf, ...values } = item;
  const asNew = { ...values, id: target.id, createdAt: nowIso() };
  return withEntries(withItemBack(document, target, asNew), target, entries);
}

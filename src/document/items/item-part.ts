import type { DocumentPart } from '../document-part';
import { joinLists } from '../join/join-lists';

/** A list of the account's records: it begins empty, and two phones' lists are joined record by record. */
export function listPart<Item>(
  repair: DocumentPart<Item[]>['repair'],
  joinCopies?: (local: Item, remote: Item) => Item,
): DocumentPart<Item[]> {
  return { belongsTo: 'account', empty: () => [], repair, join: joinLists(joinCopies) };
}

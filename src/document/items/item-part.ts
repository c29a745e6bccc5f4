import type { AccountPart } from '../document-part';
import { type JoinCopies, joinLists } from '../join/join-lists';

/** A list of the account's records: it begins empty, and two phones' lists are joined record by record. */
export function listPart<Item>(
  repair: AccountPart<Item[]>['repair'],
  joinCopies?: JoinCopies<Item>,
): AccountPart<Item[]> {
  return { belongsTo: 'account', empty: () => [], repair, join: joinLists(joinCopies) };
}

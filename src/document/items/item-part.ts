import { soundEntries } from '../../shared/prefer-stored';
import type { AccountPart, PhonePart } from '../document-part';
import { joinFields, type SettleChoices } from '../join/join-fields';
import { type JoinCopies, joinLists } from '../join/join-lists';
import { joinRecordCopies } from '../join/record-copies';
import { type FieldsByMember, withFieldTimes } from './fields';
import type { PersonalRecord } from './kinds';

/** A list of the account's records: it begins empty, and two phones' lists are joined record by record. */
export function listPart<Item>(
  repair: AccountPart<Item[]>['repair'],
  joinCopies?: JoinCopies<Item>,
): AccountPart<Item[]> {
  return { belongsTo: 'account', empty: () => [], repair, join: joinLists(joinCopies) };
}

/** The same for records whose fields go by who changed each of them: what two phones wrote into different ones stays. */
export const fieldwiseListPart = <Item extends PersonalRecord>(
  repair: AccountPart<Item[]>['repair'],
  fields: FieldsByMember,
  settle?: SettleChoices<Item>,
  versions?: Parameters<typeof withFieldTimes<Item>>[1],
): AccountPart<Item[]> => ({
  ...listPart<Item>(repair, (local, remote, changedBy) =>
    joinRecordCopies(local, remote, changedBy, (...sides) => joinFields(fields, ...sides, settle)),
  ),
  edited: withFieldTimes(fields, versions),
});

/** A list that only this phone keeps; what else is stored in it goes. */
export const phoneList = <Item>(isItem: (stored: unknown) => stored is Item): PhonePart<Item[]> => ({
  belongsTo: 'phone',
  empty: () => [],
  repair: (stored) => soundEntries(stored, isItem),
});

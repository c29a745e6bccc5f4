import { itemsById } from '../../document/items/items';
import {
  CABINET_PERSONAL_ITEM_KINDS,
  COLLECTION_OF_KIND,
  type PersonalRecord,
  personalItemLabel,
} from '../../document/items/kinds';
import { lifecycleOf } from '../../document/items/lifecycle';
import { goesOnFrom, hasMetServer } from '../../document/join/lineage';
import { type UnsentEdit, withOverruled } from '../../document/join/overruled-edits';
import { saysTheSame } from '../../document/join/record-copies';
import type { LocalData } from '../../document/local-data';
import { valuesBefore } from '../../records/replaced-values';
import { membersOf } from '../../shared/stored-values';

/** To a new phone or server everything is new, and nobody has changed it. */
export const goesOnHere = (server: LocalData, local: LocalData): boolean =>
  hasMetServer(local) && goesOnFrom(server, local);

function whatWasDone(item: PersonalRecord, known: PersonalRecord | undefined): UnsentEdit['did'] | null {
  if (!known) return 'added';
  const [now, before] = [item, known].map((each) => lifecycleOf(each).state);
  if (now && now !== before) return now === 'active' ? 'restored' : now;
  return saysTheSame(item, known) ? null : 'changed';
}

/** The document that tells its owner what the server's record, which it has taken in already, doesn't say yet. */
export function withUnsentTold(document: LocalData, server: LocalData): LocalData {
  const unsent = CABINET_PERSONAL_ITEM_KINDS.flatMap((kind) => {
    const items: readonly PersonalRecord[] = document[COLLECTION_OF_KIND[kind]];
    const known = itemsById(server[COLLECTION_OF_KIND[kind]]);
    return items.flatMap((item): UnsentEdit[] => {
      const before = known.get(item.id);
      const did = whatWasDone(item, before);
      const values = before ? valuesBefore(membersOf(before), membersOf(item)) : {};
      return did ? [{ kind, id: item.id, did, values }] : [];
    });
  });
  const told = unsent.length > 0 ? [{ unsent }] : [];
  return withOverruled(document, [...told, ...deletedHere(document, server)]);
}

/** Of these nothing is left that a notice could look up. */
const deletedHere = (document: LocalData, server: LocalData): string[] =>
  CABINET_PERSONAL_ITEM_KINDS.flatMap((kind) => {
    const left = itemsById(document[COLLECTION_OF_KIND[kind]]);
    const known: readonly PersonalRecord[] = server[COLLECTION_OF_KIND[kind]];
    return known
      .filter(({ id }) => !left.has(id))
      .map(
        (item) =>
          `“${personalItemLabel(kind, { ...item })}” was deleted for good on this phone before you signed in.`,
      );
  });

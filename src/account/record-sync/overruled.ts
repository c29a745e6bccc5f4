import { itemsById } from '../../document/items/items';
import {
  CABINET_PERSONAL_ITEM_KINDS,
  COLLECTION_OF_KIND,
  type PersonalRecord,
  personalItemLabel,
} from '../../document/items/kinds';
import { compareLineages, contentMark } from '../../document/join/lineage';
import type { LocalData } from '../../document/local-data';
import { isSameContent } from '../../shared/same-content';

/** A copy without its times: a record of old may have got them when it was read, on each phone its own. */
const timeless = ({ createdAt, updatedAt, lifecycle, logged, ...said }: PersonalRecord) => said;

const saysTheSame = (a: PersonalRecord, b: PersonalRecord) =>
  contentMark(a) === contentMark(b) || isSameContent(timeless(a), timeless(b));

/** What two phones changed so that only one of the changes could stand, each in a sentence. */
export function overruled(local: LocalData, server: LocalData, joined: LocalData): string[] {
  const changedBy = compareLineages(local, server);
  return CABINET_PERSONAL_ITEM_KINDS.flatMap((kind) => {
    const collection = COLLECTION_OF_KIND[kind];
    const own: readonly PersonalRecord[] = local[collection];
    if (own === server[collection]) return [];
    const others = itemsById(server[collection]);
    const kept = itemsById(joined[collection]);
    const copied = new Set([...kept.values()].map(({ copyOf }) => copyOf));
    return own.flatMap((item) => {
      const other = others.get(item.id);
      const now = kept.get(item.id);
      const changer = changedBy(contentMark(item), other ? contentMark(other) : '');
      if (!now && changer === 'local') {
        const name = personalItemLabel(kind, { ...item });
        return `“${name}” was deleted for good on another phone, and what you changed in it here went with it.`;
      }
      if (!now || !other || changer !== 'both' || copied.has(item.id) || saysTheSame(item, other)) return [];
      const name = personalItemLabel(kind, { ...now });
      return `“${name}” was changed on two phones, and the later change counts. Look through it in MY WORKSPACE.`;
    });
  });
}

import { indexedEntities } from '../document/items/indexed-items';
import { listPart } from '../document/items/item-part';
import { joinLists } from '../document/join/join-lists';
import type { StoredRecord } from '../document/local-data';
import { personalListNormalizer } from '../document/repair/item-list';
import { mergeReloadBatches } from './join-batches';

/** Records that stay as they are stored; only what isn't a record at all goes, because no screen could show it. */
const normalizeBatches = personalListNormalizer((stored) => stored as StoredRecord);
const normalizeDrafts = personalListNormalizer((stored) => stored as StoredRecord);

export const reloadBatches = {
  ...listPart((stored) => normalizeBatches(stored)),
  join(sides: Parameters<typeof joinBatches>[0]) {
    indexedEntities(sides.local, 'Local reload batches');
    indexedEntities(sides.remote, 'Remote reload batches');
    return joinBatches(sides);
  },
};
const joinBatches = joinLists(mergeReloadBatches);

export const reloadPhotoDrafts = listPart((stored) => normalizeDrafts(stored));

/*
 * Finds the records that are kept in two versions by following each copy's `copyOf` back to its
 * original within the same kind.
 */
import { remembered } from '../../shared/remembered';
import { findItem, itemsOf } from '../items/items';
import {
  type PersonalItemKind,
  type PersonalItemLists,
  type PersonalRecord,
  personalItemKinds,
} from '../items/kinds';
import { lifecycleOf } from '../items/lifecycle';

/** A record of which two versions are kept, until its owner has thrown one of them away. */
export interface OpenCopy {
  kind: PersonalItemKind;
  original: PersonalRecord;
  copy: PersonalRecord;
}

export const copiesIn = remembered((items: readonly PersonalRecord[]) =>
  items.filter(({ copyOf }) => copyOf),
);

export const openCopies = (document: PersonalItemLists): OpenCopy[] =>
  personalItemKinds().flatMap((kind) =>
    copiesIn(itemsOf(document, kind)).flatMap((copy) => {
      const original = findItem(document, { kind, id: copy.copyOf! });
      // A pair is closed once either record is in Trash or the original can't be found. An
      // archived one still counts as open.
      const isOpen = original && [original, copy].every((item) => lifecycleOf(item).state !== 'trashed');
      return isOpen ? { kind, original, copy } : [];
    }),
  );

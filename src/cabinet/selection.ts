import { CABINET_PERSONAL_ITEM_KINDS, type PersonalItemRef } from '../document/items/kinds';
import { textOf } from '../shared/stored-values';
import { compareText } from '../shared/text-order';

/** The records that one action takes together: each once, in an order that doesn't depend on how they were chosen. */
export function selectionInOrder(refs: readonly PersonalItemRef[]): PersonalItemRef[] {
  const selected = new Map<string, PersonalItemRef>();
  for (const { kind, id } of refs) {
    if (!CABINET_PERSONAL_ITEM_KINDS.includes(kind)) {
      throw new Error(`Bulk cabinet actions do not support ${kind}.`);
    }
    if (!textOf(id).trim()) throw new Error('A selected record is missing its id.');
    selected.set(`${kind}:${id}`, { kind, id });
  }
  return [...selected].sort(([a], [b]) => compareText(a, b)).map(([, ref]) => ref);
}

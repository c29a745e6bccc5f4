import { changedFields } from '../../document/items/fields';
import { itemsById, itemsOf } from '../../document/items/items';
import { type PersonalItemKind, type PersonalRecord, personalItemLabel } from '../../document/items/kinds';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { fieldsOfKind } from '../../records/record-fields';
import { isRecord } from '../../shared/stored-values';
import { listed } from '../../shared/words';

/** What people enter once and then choose by its name, each kind behind those that it names. */
const CHOSEN_BY_NAME: readonly PersonalItemKind[] = [
  'component',
  'rifle',
  'load',
  'equipment',
  'equipmentSetting',
];

/** The value with other ids in place of some. */
function renamed(value: unknown, ids: ReadonlyMap<unknown, string>): unknown {
  if (Array.isArray(value)) return value.map((entry) => renamed(entry, ids));
  if (!isRecord(value)) return ids.get(value) ?? value;
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, renamed(member, ids)]));
}

/**
 * Tells what was entered on two phones alike, or imported from one file, and so is there twice. Which of the two may go, only
 * the owner knows: either may have been used by then. Told on both phones, two people would each throw one away, so the
 * one that comes second tells it.
 */
export function enteredTwice(local: LocalData, server: LocalData, joined: LocalData): string[] {
  const twins = new Map<unknown, string>();
  const names = CHOSEN_BY_NAME.flatMap((kind) => {
    const [known, sent] = [local, server].map((side) => itemsById(itemsOf(side, kind)));
    const labelOf = (item: PersonalRecord) => personalItemLabel(kind, { ...item });
    const visible = itemsOf(joined, kind).filter(isPersonalItemVisible);
    const arrived = visible.filter(({ id }) => !known!.has(id));
    if (arrived.length === 0) return [];
    const own = visible.filter(({ id }) => !sent!.has(id));
    return arrived.flatMap((item) => {
      const said = renamed(item, twins) as PersonalRecord;
      const twin = own.find(
        (other) =>
          labelOf(other) === labelOf(item) && changedFields(fieldsOfKind(kind)!, other, said).size === 0,
      );
      if (!twin) return [];
      twins.set(item.id, twin.id);
      return `“${labelOf(item)}”`;
    });
  });
  if (names.length === 0) return [];
  return [
    `${listed(names)} ${names.length > 1 ? 'were' : 'was'} entered alike on two phones, and so ${names.length > 1 ? 'each is' : 'it is'} there twice. Keep one, and move the other to Trash in MY WORKSPACE.`,
  ];
}

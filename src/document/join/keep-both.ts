import { isRecord } from '../../shared/stored-values';
import { copyId } from '../items/copies';
import { type FieldsByMember, timesOfFields, withFieldsOf } from '../items/fields';
import type { PersonalRecord } from '../items/kinds';
import {
  chooseFields,
  type FieldChoices,
  fieldsGivenUp,
  joinFields,
  metIn,
  type SettleChoices,
} from './join-fields';
import { newestTimestamp } from './record-copies';
import type { ChangedBy, Side } from './sides';

/** Of two versions that contradict each other in these fields, the one that stands; undefined for the later one. */
export type Preferred<Item> = (contested: readonly string[], local: Item, remote: Item) => Side | undefined;

/**
 * One record of two versions that two phones have changed. Where they contradict each other, one of them stands in all
 * that is contested, and the `other` has the rest in common with it.
 */
export function keepBoth<Item extends PersonalRecord>(
  fields: FieldsByMember,
  local: Item,
  remote: Item,
  changedBy: ChangedBy,
  preferred: Preferred<Item>,
  settleFirst: SettleChoices<Item> = (choices) => choices,
): { joined: Item; other?: Item } {
  const settle = (chosen: FieldChoices): FieldChoices => {
    const choices = settleFirst(chosen, local, remote, changedBy);
    const givenUp: Record<Side, string[]> = {
      local: fieldsGivenUp(fields, remote, local),
      remote: fieldsGivenUp(fields, local, remote),
    };
    /** The side that has met the other's version before, and lies beside a copy of it. */
    const knower = (field: string) =>
      (['local', 'remote'] as const).find((side) => givenUp[side].includes(field));
    const contested = [...choices].flatMap(([field, { isContested }]) =>
      isContested && !knower(field) ? [field] : [],
    );
    const [own, others] = [local, remote].map((version) =>
      newestTimestamp(...Object.values(timesOfFields(version, contested))),
    );
    const side = preferred(contested, local, remote) ?? (others! > own! ? 'remote' : 'local');
    return new Map(
      [...choices].map(([field, choice]) => {
        if ('met' in choice) return [field, choice];
        const isContested = contested.includes(field);
        return [field, { side: isContested ? side : (knower(field) ?? choice.side), isContested }];
      }),
    );
  };
  const choices = chooseFields(fields, local, remote, changedBy, settle);
  const joined = joinFields(fields, local, remote, changedBy, settle);
  const winner = [...choices.values()].find(({ isContested }) => isContested)?.side;
  if (!winner) return { joined };
  const [stands, other] = winner === 'local' ? [local, remote] : [remote, local];
  const common = [...choices].flatMap(([field, { side, isContested }]) =>
    side === winner && !isContested ? [field] : [],
  );
  return { joined, other: { ...withFieldsOf(fields, other, stands, new Set(common)), ...metIn(choices) } };
}

/** The record under an id of its own, which the mark makes the same on every phone. */
export function copyOf<Item extends PersonalRecord>(item: Item, mark: string): Item {
  const id = copyId(item.id, mark);
  return { ...(renamed(item, item.id, id) as Item), id, copyOf: item.id };
}

/** The value with another id for the record, also where its own parts are named after it. */
function renamed(value: unknown, from: string, to: string): unknown {
  if (typeof value === 'string') {
    return value === from || value.startsWith(`${from}-`) ? to + value.slice(from.length) : value;
  }
  if (Array.isArray(value)) return value.map((entry) => renamed(entry, from, to));
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, renamed(member, from, to)]));
}

import { changedFields, type FieldsByMember, fieldTimeOf, fieldTimesOf, withFieldsOf } from '../items/fields';
import type { PersonalRecord } from '../items/kinds';
import { editedAtOf } from '../items/lifecycle';
import { contentMark, markOf } from './lineage';
import { newestTimestamp } from './record-copies';
import type { ChangedBy, Side } from './sides';

/** A field that two copies have differently. */
interface FieldChoice {
  side: Side;
  /** Both phones have changed it, so that one of them gives way. */
  isContested: boolean;
}

/**
 * Whose version of each differing field counts, for a record that both phones have changed: who changed the field, and
 * only when both did, who did it later. A field's version is known by the mark of the edit that made it.
 */
export function chooseFields<Item extends PersonalRecord>(
  fields: FieldsByMember,
  local: Item,
  remote: Item,
  changedBy: ChangedBy,
): ReadonlyMap<string, FieldChoice> {
  const choices = new Map<string, FieldChoice>();
  if (changedBy(contentMark(local), contentMark(remote)) !== 'both') return choices;
  for (const field of changedFields(fields, local, remote)) {
    const [ownTime, othersTime] = [fieldTimeOf(local, field), fieldTimeOf(remote, field)];
    const changer = changedBy(markOf(local.id, ownTime), markOf(remote.id, othersTime)) ?? 'local';
    const isContested = changer === 'both';
    const later = newestTimestamp(othersTime) > newestTimestamp(ownTime) ? 'remote' : 'local';
    choices.set(field, { side: isContested ? later : changer, isContested });
  }
  return choices;
}

/** What a record says after both phones have changed it: a new version, which neither has had before. */
export function joinFields<Item extends PersonalRecord>(
  fields: FieldsByMember,
  local: Item,
  remote: Item,
  changedBy: ChangedBy,
): Item {
  const choices = [...chooseFields(fields, local, remote, changedBy)];
  const [localTime, remoteTime] = [local, remote].map((copy) => newestTimestamp(editedAtOf(copy)));
  const [later, earlier, earlierSide] =
    remoteTime! > localTime! ? ([remote, local, 'local'] as const) : ([local, remote, 'remote'] as const);
  const taken = choices.filter(([, { side }]) => side === earlierSide).map(([field]) => field);
  if (taken.length === 0) return later;

  const known = fieldTimesOf(later);
  const takenTimes = taken.map((field) => [field, fieldTimeOf(earlier, field)]);
  const editedAt = new Date(Math.max(localTime!, remoteTime!) + 1).toISOString();
  return {
    ...withFieldsOf(fields, later, earlier, new Set(taken)),
    updatedAt: editedAt,
    fieldTimes: { ...known, editedAt, fields: { ...known.fields, ...Object.fromEntries(takenTimes) } },
  };
}

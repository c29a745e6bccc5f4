import type { PersonalRecord } from '../items/kinds';
import { lifecycleOf, withLifecycleOf } from '../items/lifecycle';

const timeOf = (value: unknown): number => (typeof value === 'string' && Date.parse(value)) || 0;

/** In milliseconds; 0 when none of the values is a time. */
export function newestTimestamp(...values: unknown[]): number {
  return Math.max(0, ...values.map(timeOf));
}

type RecordCopy = PersonalRecord & { deletedAt?: unknown };

/** When the record was last archived, moved to Trash or restored. */
function lifecycleTime({ lifecycle, archivedAt, trashedAt, deletedAt }: RecordCopy): number {
  return newestTimestamp(
    lifecycle?.changedAt,
    lifecycle?.archivedAt,
    lifecycle?.trashedAt,
    lifecycle?.restoredAt,
    archivedAt,
    trashedAt,
    deletedAt,
  );
}

/** When the record was last edited. */
const editTime = ({ updatedAt, createdAt }: RecordCopy): number => timeOf(updatedAt) || timeOf(createdAt);

const entityTimestamp = (record: RecordCopy): number => Math.max(editTime(record), lifecycleTime(record));

/**
 * The copy that says whether the record is active, archived or in Trash: the later one, except that Trash holds
 * until somebody restores the record.
 */
function preferEntity<Item extends RecordCopy>(local: Item, remote: Item): Item {
  const localState = lifecycleOf(local).state;
  const remoteState = lifecycleOf(remote).state;
  if ((localState === 'trashed') !== (remoteState === 'trashed')) {
    const [trashed, other] = localState === 'trashed' ? [local, remote] : [remote, local];
    return timeOf(lifecycleOf(other).restoredAt) > lifecycleTime(trashed) ? other : trashed;
  }
  const timeInForce =
    (localState === 'active' && remoteState === 'active') || lifecycleTime(local) === lifecycleTime(remote)
      ? entityTimestamp
      : lifecycleTime;
  return timeInForce(remote) > timeInForce(local) ? remote : local;
}

/** One record of two copies: a later edit is kept too when the other copy was archived or moved to Trash. */
export function mergeRecordCopies<Item>(local: Item, remote: Item): Item {
  const preferred = preferEntity<RecordCopy>(local as RecordCopy, remote as RecordCopy);
  const other = (preferred === local ? remote : local) as RecordCopy;
  const isEditLater = editTime(other) > editTime(preferred);
  return (isEditLater ? withLifecycleOf(other, preferred) : preferred) as Item;
}

import { isSameContent } from '../../shared/same-content';
import type { PersonalRecord } from '../items/kinds';
import { editedAtOf, lifecycleOf, withLifecycleOf } from '../items/lifecycle';
import { contentMark, placeMark } from './lineage';
import type { ChangedBy } from './sides';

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

/** Whoever leaves a record in the archive, once asked, has put it nowhere: a restoring since it came there holds. */
const placedTime = (record: RecordCopy): number =>
  (lifecycleOf(record).state === 'archived' && timeOf(lifecycleOf(record).archivedAt)) ||
  lifecycleTime(record);

const editTime = (record: RecordCopy): number => timeOf(editedAtOf(record));

const entityTimestamp = (record: RecordCopy): number => Math.max(editTime(record), lifecycleTime(record));

/**
 * Of two copies that were both moved, the one that says whether the record is active, archived or in Trash: the later
 * one, except that Trash holds until somebody restores the record.
 */
function preferEntity<Item extends RecordCopy>(local: Item, remote: Item): Item {
  const localState = lifecycleOf(local).state;
  const remoteState = lifecycleOf(remote).state;
  if ((localState === 'trashed') !== (remoteState === 'trashed')) {
    const [trashed, other] = localState === 'trashed' ? [local, remote] : [remote, local];
    return timeOf(lifecycleOf(other).restoredAt) > lifecycleTime(trashed) ? other : trashed;
  }
  const movedTime = localState === remoteState ? lifecycleTime : placedTime;
  const timeInForce =
    (localState === 'active' && remoteState === 'active') || movedTime(local) === movedTime(remote)
      ? entityTimestamp
      : movedTime;
  return timeInForce(remote) > timeInForce(local) ? remote : local;
}

/** Of two copies that were both edited, the later one. */
const laterEdit = <Item extends PersonalRecord>(local: Item, remote: Item): Item =>
  editTime(remote) > editTime(local) ? remote : local;

/** A copy without its times: a record of old may have got them when it was read, on each phone its own. */
const timeless = ({ createdAt, updatedAt, lifecycle, logged, fieldTimes, ...said }: PersonalRecord) => said;

export const saysTheSame = (a: PersonalRecord, b: PersonalRecord): boolean =>
  contentMark(a) === contentMark(b) || isSameContent(timeless(a), timeless(b));

/**
 * One record of two copies. What it says and where it stands are two things: each goes by who changed it, and only
 * when both phones did do the times decide, or whoever knows more of what was edited.
 */
export function joinRecordCopies<Item extends PersonalRecord>(
  local: Item,
  remote: Item,
  changedBy: ChangedBy,
  joinEdits: (local: Item, remote: Item, changedBy: ChangedBy) => Item = laterEdit,
): Item {
  const sides = { local, remote };
  const editor = changedBy(contentMark(local), contentMark(remote)) ?? 'local';
  const content = editor === 'both' ? joinEdits(local, remote, changedBy) : sides[editor];
  const mover = changedBy(placeMark(local), placeMark(remote));
  const moved = mover === 'both' ? preferEntity(local, remote) : mover && sides[mover];
  return withLastRestoring(moved ? placedLike(content, moved) : content, local, remote);
}

/** Whoever has put a record away since may not have known of its restoring, which an older Trash on a third phone still meets. */
function withLastRestoring<Item extends PersonalRecord>(joined: Item, ...copies: Item[]): Item {
  const { lifecycle } = joined;
  const restorings = copies.map((copy) => lifecycleOf(copy).restoredAt);
  const restoredAt = restorings.reduce((a, b) => (timeOf(b) > timeOf(a) ? b : a));
  if (!lifecycle || timeOf(restoredAt) <= timeOf(lifecycle.restoredAt)) return joined;
  return { ...joined, lifecycle: { ...lifecycle, restoredAt } };
}

function placedLike<Item extends PersonalRecord>(content: Item, moved: PersonalRecord): Item {
  const { lifecycle, ...times } = moved;
  if (!lifecycle || lifecycle === content.lifecycle) return content;
  const editedAt = editedAtOf(content);
  const isPutAwayUnseen = lifecycle.state !== 'active' && !saysTheSame(content, moved);
  const unseen = isPutAwayUnseen && { unseen: editedAt };
  const placed = withLifecycleOf(content, { ...times, lifecycle: { ...lifecycle, editedAt, ...unseen } });
  return {
    ...placed,
    updatedAt: timeOf(lifecycle.changedAt) > timeOf(editedAt) ? lifecycle.changedAt : editedAt,
  };
}

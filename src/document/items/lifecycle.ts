import { firstText } from '../../shared/first-text';
import { preferStored } from '../../shared/prefer-stored';
import { isRecord, textOf } from '../../shared/stored-values';
import type { LifecycleState, LogTime, PersonalItemLifecycle, PersonalRecord } from './kinds';

/** A record as some release stored it. */
type StoredItem = { readonly [Member in keyof PersonalRecord]?: unknown } & { readonly deletedAt?: unknown };

const STATES: readonly unknown[] = ['active', 'archived', 'trashed'] satisfies LifecycleState[];

/** Whether a record is active, archived or in Trash; older releases kept only the times at the record itself. */
export function lifecycleOf(item: StoredItem): PersonalItemLifecycle {
  const stored = isRecord(item.lifecycle) ? item.lifecycle : {};
  if (isWhole(stored)) return stored;

  const archivedAt = firstText(stored.archivedAt, item.archivedAt) || null;
  const trashedAt = firstText(stored.trashedAt, item.trashedAt, item.deletedAt) || null;
  const stateByTimes = trashedAt ? 'trashed' : archivedAt ? 'archived' : 'active';
  return {
    state: STATES.includes(stored.state) ? (stored.state as LifecycleState) : stateByTimes,
    archivedAt,
    trashedAt,
    restoredAt: textOf(stored.restoredAt) || null,
    changedAt: firstText(stored.changedAt, trashedAt, archivedAt, item.updatedAt, item.createdAt),
    restoreTo: stored.restoreTo === 'archived' ? 'archived' : 'active',
  };
}

/**
 * A whole lifecycle stands as it is, its empty times too: the times at the record itself may only say when the
 * state changed, and would be taken for the missing ones.
 */
function isWhole(stored: object): stored is PersonalItemLifecycle {
  const lifecycle = stored as PersonalItemLifecycle;
  return (
    STATES.includes(lifecycle.state) &&
    (lifecycle.restoreTo === 'active' || lifecycle.restoreTo === 'archived') &&
    typeof lifecycle.changedAt === 'string' &&
    isTimeOrNull(lifecycle.archivedAt) &&
    isTimeOrNull(lifecycle.trashedAt) &&
    isTimeOrNull(lifecycle.restoredAt)
  );
}

const isTimeOrNull = (value: unknown): boolean =>
  value === null || (typeof value === 'string' && value !== '');

/** Archived and trashed records show in the cabinet only. */
export function isPersonalItemVisible(item: StoredItem): boolean {
  return lifecycleOf(item).state === 'active';
}

/** When somebody last changed what the record says; the empty text when no time is known. */
export function editedAtOf({ createdAt, updatedAt, lifecycle, logged }: StoredItem): string {
  const stamp = [lifecycle, logged].filter(isRecord).find(({ changedAt }) => changedAt === updatedAt);
  return firstText(stamp?.editedAt, updatedAt, createdAt);
}

/** The times of a record to whose log something is added. */
export const loggedAt = (item: StoredItem, at: string): { updatedAt: string; logged: LogTime } => ({
  updatedAt: at,
  logged: { changedAt: at, editedAt: editedAtOf(item) },
});

/** The record with its whole lifecycle, told by `source`; without any word of one there it stays as it is. */
export function withLifecycleOf<Item extends StoredItem>(item: Item, source: StoredItem): Item {
  if (!(source.lifecycle || source.archivedAt || source.trashedAt || source.deletedAt)) return item;
  const lifecycle = preferStored(item.lifecycle, lifecycleOf(source));
  const archivedAt =
    lifecycle.state === 'active' ? null : lifecycle.archivedAt || lifecycle.changedAt || null;
  return preferStored(item, { ...item, lifecycle, archivedAt, trashedAt: lifecycle.trashedAt });
}

/** What somebody, or the app by itself, does with a record as a whole, and where it is then. */
interface LifecycleStep {
  action: 'archive' | 'trash' | 'restore';
  nextState: LifecycleState;
  byItself?: true;
}

/** The record once it is archived, in Trash, or back from there. */
export function putAway<Item extends StoredItem>(item: Item, step: LifecycleStep, at: string): Item {
  const lifecycle = {
    ...changedLifecycle(lifecycleOf(item), step, at),
    editedAt: editedAtOf(item),
    ...(step.byItself && { byItself: step.byItself }),
  };
  return withLifecycleOf({ ...item, updatedAt: at }, { lifecycle });
}

/** The record in use, wherever it was put. */
export const inUseAgain = <Item extends StoredItem>(item: Item, at: string): Item =>
  isPersonalItemVisible(item) ? item : putAway(item, { action: 'restore', nextState: 'active' }, at);

function changedLifecycle(
  before: PersonalItemLifecycle,
  { action, nextState }: LifecycleStep,
  at: string,
): PersonalItemLifecycle {
  const wasArchived = before.state === 'archived' ? 'archived' : 'active';
  const restoreTo = action === 'trash' ? wasArchived : before.restoreTo;
  const staysArchived = nextState === 'archived' || (nextState === 'trashed' && restoreTo === 'archived');
  return {
    state: nextState,
    archivedAt: staysArchived ? (before.archivedAt ?? at) : null,
    trashedAt: nextState === 'trashed' ? at : null,
    restoredAt: action === 'restore' ? at : before.restoredAt,
    changedAt: at,
    restoreTo,
  };
}

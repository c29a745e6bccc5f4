/*
 * Checks how a lifecycle is read from whatever a record holds, and that writing it back settles
 * after one pass. Missing or unknown members are filled from the times at the record itself.
 */
import { expect, test } from 'vitest';
import { lifecycleOf, withLifecycleOf } from './lifecycle';

const T1 = '2026-05-01T00:00:00.000Z';
const T2 = '2026-06-01T00:00:00.000Z';
const active = {
  state: 'active',
  archivedAt: null,
  trashedAt: null,
  restoredAt: null,
  changedAt: '',
  restoreTo: 'active',
};

// With the unknown state the times decide, and Trash outranks the archive: `changedAt` is T2, not
// T1. A state without a time takes `updatedAt` for `changedAt` only, and `archivedAt` stays null.
test.each([
  ['nothing', {}, active],
  [
    'a deletion by an older release',
    { deletedAt: T1 },
    { ...active, state: 'trashed', trashedAt: T1, changedAt: T1 },
  ],
  [
    'an archive time of its own',
    { archivedAt: T1 },
    { ...active, state: 'archived', archivedAt: T1, changedAt: T1 },
  ],
  [
    'a state without a time',
    { lifecycle: { state: 'archived', restoreTo: 'archived' }, updatedAt: T2 },
    { ...active, state: 'archived', changedAt: T2, restoreTo: 'archived' },
  ],
  [
    'an unknown state',
    { lifecycle: { state: 'lost', restoreTo: 'lost' }, archivedAt: T1, trashedAt: T2 },
    { ...active, state: 'trashed', archivedAt: T1, trashedAt: T2, changedAt: T2 },
  ],
])('reads the lifecycle of a record with %s', (_, item, lifecycle) => {
  expect(lifecycleOf(item)).toEqual(lifecycle);
});

// The record's own `archivedAt` gets T1 from `changedAt`, though it was never archived. The null
// within the lifecycle keeps that from being read as an archive time, so the second pass must
// return the very same object.
test('an item trashed while active goes back to active, however often it is read', () => {
  const item = { id: 'rifle-1', lifecycle: { state: 'trashed', trashedAt: T1 } };
  const once = withLifecycleOf(item, item);
  expect(once).toMatchObject({
    archivedAt: T1,
    trashedAt: T1,
    lifecycle: { archivedAt: null, restoreTo: 'active' },
  });
  expect(withLifecycleOf(once, once)).toBe(once);
});

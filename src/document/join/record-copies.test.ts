/*
 * Checks how two copies of one record become one. What a record says and where it stands are
 * judged apart, so text may come from one copy and its state from the other. Most cases let both
 * sides count as changed, which leaves the decision to the times in the copies; one case names the
 * changed sides itself, and the last joins field by field.
 */
import { expect, test } from 'vitest';
import type { LifecycleState, PersonalRecord } from '../items/kinds';
import { editedAtOf, putAway } from '../items/lifecycle';
import { joinFields } from './join-fields';
import { joinRecordCopies } from './record-copies';
import type { ChangedBy } from './sides';

const at = (minute: number) => `2026-05-01T08:${String(minute).padStart(2, '0')}:00.000Z`;

/** Edited at one minute; archived, moved to Trash or restored at another. */
function copy(text: string, edited: number, state?: LifecycleState, moved = edited, restored?: number) {
  const times = { archivedAt: null, trashedAt: null, restoreTo: 'active' as const };
  const restoredAt = restored === undefined ? null : at(restored);
  // Without a state the record has no lifecycle, as one that was never moved. `restoredAt` is
  // separate from `changedAt`, so a copy can be archived at 4 and still know that it was restored
  // at 1.
  const lifecycle = state && { ...times, state, restoredAt, changedAt: at(moved) };
  return { id: 'load-1', text, updatedAt: at(edited), lifecycle } as PersonalRecord & { text: string };
}

const both: ChangedBy = (localMark, remoteMark) => (localMark === remoteMark ? null : 'both');

// In the sixth case Trash at 3 meets a copy archived at 4 and restored at 1. The restoring is
// older than Trash, so the record stays trashed, yet its text comes from the edit at 4.
test.each([
  ['the later edit wins', copy('here', 1), copy('there', 2), 'there', undefined],
  ['of equal times, the local copy wins', copy('here', 1), copy('there', 1), 'here', undefined],
  [
    'Trash beats a later edit, and keeps it',
    copy('here', 1, 'trashed'),
    copy('there', 5),
    'there',
    'trashed',
  ],
  [
    'an archived record keeps a later edit',
    copy('here', 5),
    copy('there', 1, 'archived'),
    'here',
    'archived',
  ],
  [
    'a later restoring beats Trash',
    copy('here', 1, 'trashed'),
    copy('there', 2, 'active', 2, 2),
    'there',
    'active',
  ],
  [
    'an earlier restoring does not, whatever came later',
    copy('here', 3, 'trashed'),
    copy('there', 4, 'archived', 4, 1),
    'there',
    'trashed',
  ],
  [
    'the later of archiving and restoring counts',
    copy('here', 3, 'active', 3, 3),
    copy('there', 2, 'archived'),
    'here',
    'active',
  ],
])('of a record that both phones changed, %s', (_, local, remote, text, state) => {
  const joined = joinRecordCopies(local, remote, both);
  expect(joined.text).toBe(text);
  expect(joined.lifecycle?.state).toBe(state);
});

test('a restoring beats an older Trash, whichever of three phones meet first', () => {
  const [trashed, restored, archived] = [
    copy('', 1, 'trashed', 2),
    copy('', 1, 'active', 3, 3),
    copy('', 1, 'archived', 4),
  ];
  // When the restored and the archived copy meet first, the result must still carry the restoring
  // at 3. Otherwise Trash from 2 would win over the archiving at 4 when it joins last.
  const join = (...copies: PersonalRecord[]) => copies.reduce((a, b) => joinRecordCopies(a, b, both));
  for (const joined of [
    join(restored, archived, trashed),
    join(trashed, restored, archived),
    join(archived, trashed, restored),
  ])
    expect(joined.lifecycle?.state).not.toBe('trashed');
});

test.each([
  ['left there', 'archived'],
  ['restored and archived again', 'active'],
] as const)('an archived record that one phone restores and the other has %s', (_, before) => {
  const archive = { action: 'archive', nextState: 'archived' } as const;
  const restore = { action: 'restore', nextState: 'active' } as const;
  const archived = putAway(copy('', 1), { ...archive, byItself: true }, at(2));
  const restored = putAway(archived, restore, at(4));
  // Both variants end with an archiving at 5, after the other phone's restoring at 4, so the last
  // time alone can't decide. Only an archiving that follows a restoring, here at 3, is a new
  // decision that outweighs the one at 4.
  const later = putAway(before === 'active' ? putAway(archived, restore, at(3)) : archived, archive, at(5));
  const state = before === 'active' ? 'archived' : 'active';
  for (const [local, remote] of [
    [restored, later],
    [later, restored],
  ] as const)
    expect(joinRecordCopies(local, remote, both).lifecycle?.state).toBe(state);
});

test('what a record says and where it stands each go by who changed them, whatever the clocks say', () => {
  const edited = copy('edited by a slow clock', 1);
  const moved = copy('old', 9, 'archived');
  for (const [local, remote, sides] of [
    [edited, moved, ['local', 'remote']],
    [moved, edited, ['remote', 'local']],
  ] as const) {
    // The answers ignore the marks and are handed out in order of the calls: first for what the
    // record says, then for where it stands. Each join needs a fresh array, as `shift` empties it.
    const changers = [...sides];
    const joined = joinRecordCopies(local, remote, () => changers.shift()!);
    expect(joined).toMatchObject({ text: edited.text, lifecycle: { state: 'archived' }, updatedAt: at(9) });
    // The joined record takes the later `updatedAt`, 9, but its content keeps its own time, 1.
    expect(editedAtOf(joined)).toBe(at(1));
  }
});

test('two phones that each join their edit with the same later one lose neither', () => {
  const join = (local: PersonalRecord, remote: PersonalRecord) =>
    joinRecordCopies(local, remote, both, (...sides) => joinFields({}, ...sides));
  const edited = (field: string, minute: number): PersonalRecord => {
    // Only the edited field carries its own minute; `others` dates the rest to 0.
    const times = { editedAt: at(minute), others: at(0), fields: { [field]: at(minute) } };
    return { ...copy('old', minute), [field]: 'edited', fieldTimes: times };
  };
  const later = edited('notes', 9);
  // Both results hold the same notes from minute 9. Name from 1 and caliber from 2 survive because
  // each is compared with the other side's 0 for that field.
  const [one, other] = [join(edited('name', 1), later), join(edited('caliber', 2), later)];
  expect(join(one, other)).toMatchObject({ name: 'edited', caliber: 'edited', notes: 'edited' });
});

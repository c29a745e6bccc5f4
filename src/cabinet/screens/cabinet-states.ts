import type { LifecycleState } from '../../document/items/kinds';

interface StateRow {
  state: LifecycleState;
  chip: string;
  badge: string;
  /** Where its records are, in a sentence. */
  place: string;
  /** What stands in an empty section under the line that nothing is there. */
  emptyHint(createLabel: string): string;
}

export const STATE_ROWS: readonly StateRow[] = [
  {
    state: 'active',
    chip: 'Active',
    // Every record that wasn't put away would seem to be the one in use.
    badge: '',
    place: 'active',
    emptyHint: (createLabel) => `Use ${createLabel} to create the first one.`,
  },
  {
    state: 'archived',
    chip: 'Archived',
    badge: 'ARCHIVED',
    place: 'archived',
    emptyHint: () => 'Archived items will appear here and can be restored.',
  },
  {
    state: 'trashed',
    chip: 'Trash',
    badge: 'IN TRASH',
    place: 'in Trash',
    emptyHint: () => 'Items moved to Trash will stay recoverable here.',
  },
];

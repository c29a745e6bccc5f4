/*
 * Holds the wording for lifecycle states and record kinds as two fixed tables. Each row ties a
 * stored value to its texts, so a new state or kind needs a row here to have any wording in these
 * tables. The order of the rows matters to whoever draws them one after another.
 */
import type { LifecycleState, PersonalItemKind } from '../kinds';

export interface StateRow {
  state: LifecycleState;
  chip: string;
  badge: string;
  /** What stands in an empty section under the line that nothing is there. */
  emptyHint(createLabel: string): string;
}

/**
 * One row for each of the three states, from in use to thrown away.
 */
export const STATE_ROWS: readonly StateRow[] = [
  {
    state: 'active',
    chip: 'Active',
    badge: 'ACTIVE',
    // Given 'ADD RIFLE', this reads "Use ADD RIFLE to create the first one." The other two states
    // ignore the label, since records reach them by being moved, not created.
    emptyHint: (createLabel) => `Use ${createLabel} to create the first one.`,
  },
  {
    state: 'archived',
    chip: 'Archived',
    badge: 'ARCHIVED',
    emptyHint: () => 'Archived items will appear here and can be restored.',
  },
  {
    state: 'trashed',
    chip: 'Trash',
    badge: 'IN TRASH',
    emptyHint: () => 'Items moved to Trash will stay recoverable here.',
  },
];

/**
 * The same kind is worded by place: 'Parts and components' as a title, 'Parts' on a chip, 'parts'
 * within a sentence.
 */
export interface KindRow {
  kind: PersonalItemKind;
  title: string;
  chip: string;
  /** The kind inside a sentence. */
  emptyName: string;
  createLabel: string;
}

/** The kinds in the order of the chips and sections. */
export const KIND_ROWS: readonly KindRow[] = [
  { kind: 'rifle', title: 'Rifles', chip: 'Rifles', emptyName: 'rifles', createLabel: 'ADD RIFLE' },
  { kind: 'load', title: 'Loads', chip: 'Loads', emptyName: 'loads', createLabel: 'ADD LOAD' },
  {
    kind: 'component',
    title: 'Parts and components',
    chip: 'Parts',
    emptyName: 'parts',
    createLabel: 'ADD PART',
  },
  {
    kind: 'equipment',
    title: 'Reloading equipment',
    chip: 'Equipment',
    emptyName: 'equipment',
    createLabel: 'ADD EQUIPMENT',
  },
  {
    kind: 'equipmentSetting',
    title: 'Equipment settings',
    chip: 'Settings',
    emptyName: 'settings',
    createLabel: 'ADD SETTING',
  },
  {
    kind: 'reloadBatch',
    title: 'Reload batches',
    chip: 'Batches',
    emptyName: 'batches',
    createLabel: 'ADD BATCH',
  },
  {
    kind: 'dopeRecord',
    title: 'DOPE records',
    chip: 'DOPE',
    emptyName: 'DOPE records',
    createLabel: 'ADD DOPE',
  },
  {
    kind: 'chronographSession',
    title: 'Chronograph sessions',
    chip: 'Chrono',
    emptyName: 'chronograph sessions',
    createLabel: 'ADD CHRONO',
  },
];

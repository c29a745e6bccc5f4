import type { LifecycleState, PersonalItemRef } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import type { LifecycleAction } from '../lifecycle-plans';
import type { ActionTone } from './ActionButton';

interface RecordAction {
  id: LifecycleAction | 'permanent-delete';
  label: string;
  /** The states of a record in which it is offered. */
  states: readonly LifecycleState[];
  tone: ActionTone;
  accessibilityLabel(record: string): string;
  hint: string;
}

/** What can become of a record, in the order of the buttons. */
const RECORD_ACTIONS: readonly RecordAction[] = [
  {
    id: 'archive',
    label: 'ARCHIVE',
    states: ['active'],
    tone: 'warning',
    accessibilityLabel: (record) => `Archive ${record}`,
    hint: 'Hides this item from active lists without deleting its history.',
  },
  {
    id: 'trash',
    label: 'DELETE (MOVE TO TRASH)',
    states: ['active', 'archived'],
    tone: 'danger',
    accessibilityLabel: (record) => `Move ${record} to Trash`,
    hint: 'Moves this item to Trash while preserving linked history.',
  },
  {
    id: 'restore',
    label: 'RESTORE',
    states: ['archived', 'trashed'],
    tone: 'success',
    accessibilityLabel: (record) => `Restore ${record}`,
    hint: 'Returns this item to the state it had before this action.',
  },
  {
    id: 'permanent-delete',
    label: 'DELETE PERMANENTLY',
    states: ['trashed'],
    tone: 'danger',
    accessibilityLabel: (record) => `Permanently delete ${record}`,
    hint: 'Reviews linked history, then asks for a second confirmation before removing only the live item.',
  },
];

export const recordActionsIn = (state: LifecycleState): RecordAction[] =>
  RECORD_ACTIONS.filter(({ states }) => states.includes(state));

/** Why a load's velocity may not hold, in the words of where it is shot with; empty where there is nothing to say. */
export interface VelocityWarning {
  velocityWarning?: (ref: PersonalItemRef, document: LocalData) => string;
}

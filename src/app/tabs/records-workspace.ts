import type { PersonalItemKind } from '../../cabinet/kinds';
import type { RecordTab, Tab } from '../navigation';

/** The record tabs in the order of the ribbon. */
export const RECORD_WORKSPACE_TABS: readonly { value: RecordTab; label: string }[] = [
  { value: 'cabinet', label: 'My Workspace' },
  { value: 'rifles', label: 'Rifles' },
  { value: 'loads', label: 'Loads' },
  { value: 'components', label: 'Parts' },
  { value: 'equipment', label: 'Equipment' },
  { value: 'reloading', label: 'Reloading' },
  { value: 'dope', label: 'DOPE' },
  { value: 'chronograph', label: 'Chronograph' },
];

const RECORD_TAB_OF_KIND: Partial<Record<PersonalItemKind, RecordTab>> = {
  rifle: 'rifles',
  load: 'loads',
  component: 'components',
  equipment: 'equipment',
  equipmentSetting: 'equipment',
  reloadBatch: 'reloading',
  dopeRecord: 'dope',
  chronographSession: 'chronograph',
};

/** Where records of a kind are made; "import" for a kind without a record tab of its own. */
export const recordTabForKind = (kind: PersonalItemKind): RecordTab | 'import' =>
  RECORD_TAB_OF_KIND[kind] ?? 'import';

/** The kinds whose record screen can begin with an empty form. */
export const KINDS_WITH_FORM: readonly PersonalItemKind[] = [
  'rifle',
  'load',
  'component',
  'equipment',
  'equipmentSetting',
];

export interface WorkspaceMountPlan {
  active: boolean;
  shouldMount: boolean;
  /** Names the account: another one gets a workspace of its own. */
  key: string;
}

/** The workspace is built when it is first shown to an account, and then stays, hidden or not. */
export function planGenericRecordWorkspace(
  tab: Tab,
  accountId: string | null,
  owner: string | null,
): WorkspaceMountPlan {
  const active = tab === 'records';
  return {
    active,
    shouldMount: active || (Boolean(accountId) && accountId === owner),
    key: `generic-record-workspace:${accountId || 'unverified'}`,
  };
}

/** The account that the workspace was last shown to. */
export function recordWorkspaceOwnerAfterNavigation(
  tab: Tab,
  accountId: string | null,
  previous: string | null,
): string | null {
  return tab === 'records' && accountId ? accountId : previous;
}

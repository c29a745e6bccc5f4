import type { ComponentType } from 'react';
import { ChronographImport } from '../chronograph/screens/ChronographImport';
import type { Tab } from '../core/navigation';
import { LoadDevelopmentTab } from '../load-development/screens/LoadDevelopmentTab';
import { TargetLibraryTab } from '../targets/screens/TargetLibraryTab';
import { DevicesPage } from './DevicesPage';
import { SolutionPage } from './SolutionPage';
import { SettingsTab } from './settings/SettingsTab';
import { WorkspaceTab } from './workspace/WorkspaceTab';

export interface TabPage {
  label: string;
  Body: ComponentType<{ shown: boolean }>;
  /** Stays as it was left while other tabs are shown. It is built when it is first opened. */
  staysAlive?: boolean;
  scrollsItself?: boolean;
  /** Concerns the active rifle and load without showing them: they stand in a bar above. */
  showsActiveSetup?: boolean;
}

/** The app's tabs in the order of the menu. One that holds unsaved input guards the way out: see `navigation.guard`. */
export const TABS: Readonly<Record<Tab, TabPage>> = {
  solution: { label: 'SOLUTION', Body: SolutionPage },
  records: {
    label: 'MY WORKSPACE',
    Body: WorkspaceTab,
    staysAlive: true,
    scrollsItself: true,
    showsActiveSetup: true,
  },
  development: {
    label: 'LOAD DEVELOPMENT',
    Body: LoadDevelopmentTab,
    staysAlive: true,
    scrollsItself: true,
  },
  targets: { label: 'TARGET LIBRARY', Body: TargetLibraryTab, scrollsItself: true },
  import: { label: 'IMPORT', Body: ChronographImport, showsActiveSetup: true },
  devices: { label: 'DEVICES', Body: DevicesPage, showsActiveSetup: true },
  settings: { label: 'SETTINGS', Body: SettingsTab, showsActiveSetup: true },
};

export const TAB_NAMES = Object.keys(TABS) as Tab[];

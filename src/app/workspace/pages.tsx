import type { ComponentType } from 'react';
import type { ProposalDestination } from '../../cabinet/proposals/proposals';
import { DopeRecords } from '../../calibration/screens/DopeRecords';
import { ChronographImport } from '../../chronograph/screens/ChronographImport';
import type { RecordTab } from '../../core/navigation';
import { ComponentRecords } from '../../records/screens/ComponentRecords';
import { EquipmentRecords } from '../../records/screens/EquipmentRecords';
import { LoadRecords } from '../../records/screens/LoadRecords';
import { RifleRecords } from '../../records/screens/RifleRecords';
import { CabinetPage } from './CabinetPage';
import { ReloadingPage } from './ReloadingPage';
import { recordPage } from './record-page';

export interface PageProps {
  /** A hidden page stays as it was left. */
  shown: boolean;
}

export interface WorkspacePage {
  label: string;
  Body: ComponentType<PageProps>;
  scrollsItself?: boolean;
  /** Begins with a title of its own; the others stand under the vault's. */
  hasOwnTitle?: boolean;
  /** The proposals that wait above these records. */
  proposals?: ProposalDestination;
}

/** The pages of MY WORKSPACE in the order of the ribbon. */
export const PAGES: Readonly<Record<RecordTab, WorkspacePage>> = {
  cabinet: { label: 'My Workspace', Body: CabinetPage, scrollsItself: true },
  rifles: { label: 'Rifles', Body: recordPage(RifleRecords), proposals: 'profile' },
  loads: { label: 'Loads', Body: recordPage(LoadRecords), proposals: 'profile' },
  components: { label: 'Parts', Body: recordPage(ComponentRecords) },
  equipment: { label: 'Equipment', Body: recordPage(EquipmentRecords) },
  reloading: { label: 'Reloading', Body: ReloadingPage, proposals: 'reloading' },
  dope: { label: 'DOPE', Body: DopeRecords, proposals: 'dope' },
  chronograph: { label: 'Chronograph', Body: ChronographImport, hasOwnTitle: true },
};

export const PAGE_NAMES = Object.keys(PAGES) as RecordTab[];

import type { Environment } from '../ballistics/environment/environment';
import type { EnvironmentProvenance } from '../ballistics/environment/provenance';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { ProposalRecord } from '../cabinet/proposals/proposal-types';
import type { CalibrationLedger } from '../calibration/ledger/ledger-types';
import type { Zeroing } from '../calibration/shots/zero/zeroing';
import type { PairInUse } from '../records/active-pair';
import type { SeenAbove } from '../records/charges/ended-warnings';
import type { PublishedCharge, ToldMaximum } from '../records/charges/published/published-charges';
import type { RifleMaximum } from '../records/charges/published/rifle-maxima';
import type { StatedMaximum } from '../records/charges/published/stated-maxima';
import type { FormerRecord } from '../records/names/former-records';
import type {
  ComponentRecord,
  EquipmentRecord,
  EquipmentSettingRecord,
  LoadProfile,
  RifleProfile,
} from '../records/record-types';
import type { ChronographSession } from '../records/velocity/chronograph-session';
import type { KnownBox } from '../reloading/book/boxes';
import type { SeenClicks } from '../solution/seen-clicks';
import type { TargetPhotoWorkspace } from '../targets/photos/workspace/workspace';
import type { AccountUnits } from './account-units';
import type { PersonalRecord } from './items/kinds';
import type { PersonalItemDeletionTombstone } from './items/tombstones';
import type { Lineage } from './join/lineage';
import type { OverruledEdit } from './join/overruled-edits';
import type { UnreadableRecord } from './join/unreadable';

/** A record of a subject that keeps its form to itself: it travels through the document as it is. */
export type StoredRecord = PersonalRecord & Record<string, unknown>;

export interface DocumentSettings {
  distanceUnit: 'm' | 'yd';
  velocityUnit: 'fps' | 'mps';
  temperatureUnit: 'c' | 'f';
  pressureUnit: 'hpa' | 'inhg';
  windUnit: 'kmh' | 'mph' | 'mps';
  angularUnit: 'moa' | 'mil';
  language: 'en' | 'af';
  audibleFeedback: boolean;
  serverAddress: string;
  autoSync: boolean;
  lastSyncAt: string | null;
  aiConfigured: boolean;
  earbudButtonAction: string;
  /** The verified account's e-mail in lower case. */
  ownerUserId?: string;
  /** The e-mails that the account had before; another phone's copy may still name one. */
  formerOwnerUserIds?: string[];
  reloadWorksheetTemplate?: unknown;
  reloadWorksheetTemplates?: unknown[];
  /** When each setting was last changed. */
  changedAt?: Readonly<Record<string, string>>;
  /** For a phone on which nobody has chosen units. */
  accountUnits?: AccountUnits;
}

/** What the subjects keep in the document. Each describes its own part: see `parts.ts`. */
export interface DocumentParts {
  settings: DocumentSettings;
  rifles: RifleProfile[];
  loads: LoadProfile[];
  activeRifleId: string;
  activeLoadId: string;
  lastPair: PairInUse | null;
  lastLoads: Readonly<Record<string, string>>;
  statedMaxima: StatedMaximum[];
  rifleMaxima: RifleMaximum[];
  publishedCharges: PublishedCharge[];
  toldMaxima: ToldMaximum[];
  seenAbove: SeenAbove[];
  formerRecords: FormerRecord[];
  components: ComponentRecord[];
  reloadingEquipment: EquipmentRecord[];
  equipmentSettings: EquipmentSettingRecord[];
  reloadBatches: StoredRecord[];
  reloadPhotoDrafts: StoredRecord[];
  dopeRecords: StoredRecord[];
  chronographSessions: ChronographSession[];
  proposals: ProposalRecord[];
  deviceCaptures: unknown[];
  chatMessages: unknown[];
  environment: Environment;
  environmentProvenance: EnvironmentProvenance;
  lastSolution: BallisticSolution | null;
  seenClicks: SeenClicks[];
  calibration: CalibrationLedger;
  firedBoxes: KnownBox[];
  rangeDayId: string;
  confirmedChanges: string[];
  zeroings: Zeroing[];
  targetPhotoWorkspace: TargetPhotoWorkspace;
  overruledEdits: OverruledEdit[];
  unreadable: UnreadableRecord[];
}

/** Everything that a verified account keeps on the phone outside load development. Never changed in place. */
export interface LocalData extends DocumentParts {
  schemaVersion: number;
  updatedAt: string;
  /** Something was changed that the server doesn't have yet. */
  pendingSync: boolean;
  personalItemTombstones?: readonly PersonalItemDeletionTombstone[];
  lineage?: Lineage;
}

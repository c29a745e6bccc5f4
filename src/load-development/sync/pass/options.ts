import type { LoadDevelopmentRequest } from '../../../account/development-session/request';
import type { Timers } from '../../../shared/timers';
import type { CabinetBootstrapReply } from '../../commands/envelope';
import type { SQLiteLoadDevelopmentRepository } from '../../store/repository';
import type { LoadDevelopmentDeviceRegistration } from '../device';
import type { ChangeHandler } from '../pull';
import type { Introductions } from './introduce';

/** Stays set until the server's whole history has been compared with the phone's records, also over the app's end. */
export interface RecountMark {
  isSet(): Promise<boolean>;
  set(): Promise<void>;
  /** Ends with the comparison, unless it was set again meanwhile. */
  settle(compare: () => Promise<void>): Promise<void>;
}

/**
 * A command of the server's history, and its place there. It is known by its id and the phone that sent it: one that was set
 * up with another's data sends the same again.
 */
export interface Landmark {
  place: number;
  command: string;
}

/**
 * Keeps the last command that the phone knows of the server's history. When another one stands there, the server was put
 * back from a backup, or set up anew, and has lost what followed.
 */
export interface LandmarkStore {
  load(): Promise<Landmark | null>;
  keep(landmark: Landmark): Promise<void>;
  /** Any history is a new one. */
  forget(): Promise<void>;
}

export interface UnifiedSyncOptions {
  repository: SQLiteLoadDevelopmentRepository;
  api: LoadDevelopmentRequest;
  device: LoadDevelopmentDeviceRegistration;
  /** How far this phone has read the server's changes; 0: it reads them all. */
  cursor: number;
  /** Takes over a page of changes. Nothing is read past one that it fails with. */
  onPulledChanges: ChangeHandler;
  /** Hears of every page that was taken over, and so needs no reading again. */
  onCursor?(cursor: number): Promise<void>;
  /** Whether the phone may hold records that neither it nor another one has told the server. */
  recount: RecountMark;
  landmark: LandmarkStore;
  /** What the cabinet says of a rifle by now; nothing when it has left. */
  chamberingOf?(rifleId: string): string | null | undefined;
  /** What an earlier pass has told the server; without it, all is told anew. */
  introductions?: Introductions;
  timers: Timers;
  /** Does something that may take as long as it needs. */
  untimed?<Result>(work: () => Promise<Result>): Promise<Result>;
}

export interface UnifiedSyncResult {
  /** What the server calls each workspace, by the phone's id of it. */
  scopes: ReadonlyMap<string, CabinetBootstrapReply>;
  /** How many queued changes the server has taken. */
  delivered: number;
  nextCursor: number;
  /** Why a workspace can't go to the server yet, by its id. */
  workspaceProblems: Readonly<Record<string, string>>;
  /** Changes that stay on the phone, and why. */
  waiting: readonly string[];
}

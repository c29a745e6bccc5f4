import type { HeldGrains } from '../../records/charges/held-rounds';
import type { ReloadWorksheetLayout, ReloadWorksheetTemplate } from '../worksheet/template';
import type { ReloadCell } from './cell';
import type { ReloadNumericStatistics } from './statistics';

export const RELOAD_RECORD_SCHEMA_VERSION = 1;

export interface ReloadRoundRow {
  id: string;
  /** Its page's. */
  pageIndex: number;
  /** From 0. */
  rowIndex: number;
  handwrittenRoundNumber: string | null;
  /** One for each field of the template, in their order. */
  cells: readonly ReloadCell[];
}

export interface ReloadWorksheetPage {
  id: string;
  /** From 1. */
  pageIndex: number;
  templateId: string;
  layout: ReloadWorksheetLayout;
  handwrittenPageNumber: string | null;
  /** Twelve for individual rounds, none for a form of the whole batch. */
  rows: readonly ReloadRoundRow[];
}

/** A file that belongs to a batch. */
export interface ReloadArtifactReference {
  id: string;
  kind: 'photo' | 'pdf' | 'worksheet' | 'other';
  uri: string;
  createdAt: string;
  caption: string | null;
}

export interface ReloadBatchAggregate {
  /** For each number field of the template. */
  statisticsByField: Readonly<Record<string, ReloadNumericStatistics>>;
  /** Rounds with at least one counted value. */
  measuredRoundCount: number;
}

/** One reloading batch, with its own copy of the form that it was recorded on. */
export interface ReloadRecordBatch {
  schemaVersion: typeof RELOAD_RECORD_SCHEMA_VERSION;
  id: string;
  loadId: string;
  loadedAt: string;
  /** Follows from `loadedAt` and `id`. */
  displayNumber: string;
  handwrittenBatchNumber: string | null;
  lot: string;
  intendedRoundCount: number | null;
  powderChargeGrains: number | null;
  /** Some of its rounds hold so much: their owner knows that, and nobody which ones. */
  grainsOfSome?: HeldGrains | null;
  notes: string;
  template: ReloadWorksheetTemplate;
  /** The values of the batch as a whole: one for each field of the template, in their order. */
  cells: readonly ReloadCell[];
  pages: readonly ReloadWorksheetPage[];
  artifactRefs: readonly ReloadArtifactReference[];
  /** Follows from the rounds. */
  aggregate: ReloadBatchAggregate;
  createdAt: string;
  updatedAt: string;
}

import type { FiredRound } from '../../../chronograph/same-rounds';
import type { RunScope } from './record-scopes';
import type { ObservationSource } from './run-types';

// A completed range record, as it is reviewed and kept with its run.

export type RowReview = 'unreviewed' | 'approved' | 'corrected' | 'rejected';

/** What a row gives its test point once somebody has approved it. */
export interface IntakeValues {
  readonly groupSizeMm: number | null;
  readonly groupSizeMoa: number | null;
  readonly velocitiesFps: readonly number[];
  readonly notes: string;
}

/** The printed target that a row was read from; null where there is none. */
export interface IntakeTarget {
  readonly targetAssignmentId: string | null;
  readonly targetPrintInstanceId: string | null;
  readonly scannedQrPayload: string | null;
}

export interface IntakeRow extends IntakeTarget {
  readonly id: string;
  readonly runId: string;
  readonly testPointId: string;
  /** As it was read; a correction never changes it. */
  readonly raw: { readonly [Name in keyof IntakeValues]: string | null };
  readonly proposed: IntakeValues;
  /** From 0 to 1; null when nobody claims any. */
  readonly confidence: number | null;
  readonly review: RowReview;
  readonly warnings: readonly string[];
}

/** What could not be read, or belongs to no test point for certain. It stays in sight and never enters the run. */
export interface QuarantineItem {
  readonly id: string;
  readonly parserId: string;
  /** From 1; null when it stands for the whole file. */
  readonly sourceRowNumber: number | null;
  readonly raw: string;
  readonly reason: string;
  /** What its rounds were loaded with by the file. It is asked about once somebody types them in by hand. */
  readonly chargeGrains?: number;
}

export interface IntakeParser {
  readonly id: string;
  readonly version: '1';
  /** For the owner. */
  readonly detectedFormat: string;
  readonly warnings: readonly string[];
}

export interface ControlledIntake extends RunScope {
  readonly schemaVersion: 1;
  readonly id: string;
  readonly source: Exclude<ObservationSource, 'manual'>;
  readonly sourceUri: string;
  readonly sourceFileName: string;
  readonly sourceSha256: string | null;
  readonly rows: readonly IntakeRow[];
  readonly parser: IntakeParser;
  readonly proposalStatus: 'proposed' | 'partially_quarantined' | 'quarantined';
  readonly quarantine: readonly QuarantineItem[];
  readonly createdAt: string;
  /** The day of its shots, where the source names a single one. */
  readonly firedAt?: string | null;
  /** The rounds of a chronograph's session, as they were fired: those of its only row. */
  readonly measured?: readonly FiredRound[];
  /** The kept copy of the source, once the intake was applied. */
  readonly durableOriginalUri?: string;
}

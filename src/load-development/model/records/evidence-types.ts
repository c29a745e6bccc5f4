import type { RevisionScope, RunScope } from './record-scopes';

// What documents a run beside its own results, and the owner's choice of what counts. All of it is only ever added to.

export type EvidenceKind = 'manual_attachment' | 'target_photo' | 'controlled_form' | 'chronograph_import';

export type EvidenceReviewStatus = 'record_only' | 'confirmed' | 'partially_reviewed' | 'quarantined';

/** A photo, an import, a form or a note, tied to one run. */
export interface EvidenceEnvelope extends RunScope {
  schemaVersion: 1;
  id: string;
  kind: EvidenceKind;
  /** SHA-256 of the source file, or the payload's fingerprint when there is no file. */
  sourceFingerprint: string;
  reviewStatus: EvidenceReviewStatus;
  payload: Readonly<Record<string, unknown>>;
  createdAt: string;
}

/** One imported velocity or impact; the members of the other one are null. */
export interface ProjectionEvent {
  id: string;
  runId: string;
  testPointId: string;
  physicalShotNumber: number;
  dimension: 'velocity' | 'impact';
  source: 'chronograph_file' | 'target_photo';
  sourceReference: string;
  sourceObservationId: string;
  observedAt: string | null;
  velocityFps: number | null;
  impactXmm: number | null;
  impactYmm: number | null;
}

/** The imported observations of one run, kept apart from it so that none is lost between devices. */
export interface EvidenceProjection extends RunScope {
  schemaVersion: 1;
  events: readonly ProjectionEvent[];
  fingerprint: string;
}

export type DispositionTarget = 'run' | 'point_group' | 'shot_all' | 'shot_velocity' | 'shot_impact';

export type DispositionReason =
  | 'called_shooter_error'
  | 'wrong_batch'
  | 'chronograph_error'
  | 'target_read_error'
  | 'equipment_interruption'
  | 'data_entry_error'
  | 'other';

/** Leaves something out of the analysis, or takes it back in. */
export interface DevelopmentDisposition extends RunScope {
  schemaVersion: 1;
  id: string;
  targetType: DispositionTarget;
  /** The id of the run, the point result or the shot. */
  targetId: string;
  decision: 'exclude' | 'include';
  reason: DispositionReason;
  timing: 'called_at_shot' | 'after_review';
  note: string;
  createdAt: string;
  /** The shots that a mistaken one was a double of: whoever takes it back says that one of them was fired. */
  keeps?: readonly string[];
}

/** The last two come only from the server. */
export type DevelopmentArtifactKind =
  | 'plan_pdf'
  | 'results_pdf'
  | 'target_pdf'
  | 'results_csv'
  | 'results_xlsx'
  | 'portable_archive'
  | 'source_form'
  | 'ai_audit_pdf';

/** A file that was made of a plan or a run, and what it showed. */
export interface DevelopmentArtifact extends RevisionScope {
  schemaVersion: 1;
  id: string;
  /** Null for a file of the plan itself. */
  runId: string | null;
  kind: DevelopmentArtifactKind;
  safetyNoticeVersion: string;
  uri: string;
  fileName: string;
  sha256: string;
  createdAt: string;
  metadata: Readonly<Record<string, unknown>>;
  manifest: Readonly<Record<string, unknown>>;
}

import type { ChronographSession } from '../../records/velocity/chronograph-session';
import type { ApparentG7FitEvidence } from '../labradar/g7-evidence';
import type { LabradarImport } from '../labradar/labradar-types';
import type { SessionFacts } from '../session-facts';
import type { GarminShotViewImport } from '../shotview/shotview-types';
import type { ChronographEvent } from './event-log';

/** What of a session a load can take. */
export type CalibrationMetric = 'mean_v0' | 'apparent_g7';

export interface ChronographCalibrationSide {
  metric: CalibrationMetric;
  value: number;
  unit: string;
  /** The profile version that held this value. */
  versionId: string;
  /** Since when the load had this velocity before another one was applied. Events of older releases don't say. */
  since?: string;
}

/** One value put into the session's load, or taken back out of it. */
export interface ChronographCalibrationEvent extends ChronographEvent {
  type: 'applied' | 'reverted';
  sessionId: string;
  loadId: string;
  from: ChronographCalibrationSide;
  to: ChronographCalibrationSide;
  actorId: string;
  reason: string;
  /** The apply that a revert takes back; empty for an apply. */
  revertsEventId: string;
  sourceEvidence: { parsedModelSha256: string; fitEvidenceId: string };
}

/** One shot of a Range Day said to belong to the session, with what was known of it then; or the end of that. */
export interface ChronographEvidenceLinkEvent extends ChronographEvent {
  schemaVersion: 1;
  type: 'linked' | 'unlinked';
  /** Shared by a link and its end. */
  linkId: string;
  sessionId: string;
  loadId: string;
  rifleId: string;
  profileVersionId: string;
  profileFingerprint: string;
  shotEventId: string;
  shotSnapshotFingerprint: string;
  rangeSessionId: string;
  rangeDayId: string;
  rangeDayRowId: string;
  targetId: string;
  distanceM: number;
  dopeObservationId: string | null;
  targetPhotoRecordIds: readonly string[];
  targetPhotoRecordId: string | null;
  actorId: string;
  reason: string;
  /** The link that an unlinked event ends. */
  revertsEventId: string | null;
}

/** A saved session with all that this subject keeps in it. */
export interface EvidenceSession extends ChronographSession {
  labradarImport?: LabradarImport;
  garminShotViewImport?: GarminShotViewImport;
  apparentG7FitEvidence?: ApparentG7FitEvidence | null;
  /** Sessions of older releases lack them. */
  facts?: SessionFacts;
  /** Applied values of releases that kept no events. */
  appliedVelocity?: { previousFps: number; appliedFps: number } | null;
  appliedG7?: { previousG7: number; appliedG7: number; fitEvidenceId: string } | null;
  calibrationEvents: ChronographCalibrationEvent[];
  evidenceLinkEvents: ChronographEvidenceLinkEvent[];
}

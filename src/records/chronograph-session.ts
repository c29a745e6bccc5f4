import type { PersonalRecord } from '../document/items/kinds';

/** The frozen rifle, load and profile version that a chronograph session was shot with. */
export interface ChronographEvidenceScope {
  schemaVersion: 1;
  rifleId: string;
  loadId: string;
  profileVersionId: string;
  profileFingerprint: string;
  recordFingerprint: string;
}

/** What a chronograph measured, as evidence; calculators only change when the user applies it. */
export interface ChronographSession extends PersonalRecord {
  loadId: string;
  source?: 'manual' | 'garmin' | 'labradar' | 'csv';
  fileName?: string;
  capturedAt?: string;
  rawVelocitiesFps?: number[];
  acceptedVelocitiesFps?: number[];
  rejectedVelocitiesFps?: number[];
  estimatedBcG7?: number | null;
  report?: string[];
  meanFps?: number;
  standardDeviationFps?: number;
  extremeSpreadFps?: number;
  bcDifferencePct?: number | null;
  evidenceScope: ChronographEvidenceScope | null;
  /** Why the stored scope couldn't be trusted; such a session is never linked to shots. */
  evidenceScopeIntegrityError: string | null;
  calibrationEvents: unknown[];
  evidenceLinkEvents: unknown[];
  updatedAt: string;
  [member: string]: unknown;
}

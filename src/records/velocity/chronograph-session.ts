import type { PersonalRecord } from '../../document/items/kinds';
import { listOf, membersOf, textOf } from '../../shared/stored-values';
import type { FromBox } from '../rounds/boxes';
import type { LoadSaidThen } from '../rounds/former-recipes';

/** The frozen rifle, load and profile version that a chronograph session was shot with. */
export interface ChronographEvidenceScope {
  schemaVersion: 1;
  rifleId: string;
  loadId: string;
  profileVersionId: string;
  profileFingerprint: string;
  recordFingerprint: string;
}

/** Where its velocities were read; "csv" is any chronograph without a reader of its own. */
export type ChronographSource = 'labradar' | 'garmin' | 'csv';

/** What a chronograph measured, as evidence; calculators only change when the user applies it. */
export interface ChronographSession extends PersonalRecord {
  loadId: string;
  source?: ChronographSource | 'manual';
  fileName?: string;
  capturedAt?: string;
  /** What its owner has said of the rounds, where the load has boxes with others. */
  fromBox?: FromBox;
  /** As its phone knew the load. Sessions of earlier releases don’t say it. */
  loadSaid?: LoadSaidThen;
  /** How many barrels its phone knew to be off the rifle. */
  formerBarrelsKnown?: number;
  rawVelocitiesFps?: number[];
  acceptedVelocitiesFps?: number[];
  rejectedVelocitiesFps?: number[];
  /** The different charges that its rounds had in load development. */
  firedGrains?: readonly number[];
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

/** Whose file it was: tables of other chronographs are read as ShotView’s. */
export const toldSource = ({
  source,
  garminShotViewImport,
}: Pick<ChronographSession, 'source'> & { garminShotViewImport?: unknown }): ChronographSession['source'] =>
  membersOf(garminShotViewImport).isOfOtherDevice ? 'csv' : source;

/** The ids of all that was logged of a session: where its values went, and to which shots it belongs. */
export function loggedIds(session: PersonalRecord): string[] {
  const { calibrationEvents, evidenceLinkEvents, contradictedEvents } = membersOf(session);
  return [calibrationEvents, evidenceLinkEvents, contradictedEvents]
    .flatMap(listOf)
    .map((event) => textOf(membersOf(event).id));
}

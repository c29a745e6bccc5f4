/*
 * Works on a projection from both ends. Observations of a chronograph file or a target photo
 * become events and go through the shared append step with its checks. The other way round, events
 * are gathered into one row per physical shot, by test point and shot number. Appending accepts
 * two velocities of one shot under different ids; gathering them then fails.
 */
import { compareText } from '../../../shared/text-order';
import type { EvidenceProjection, ProjectionEvent } from '../records/evidence-types';
import { developmentFingerprint, immutableDevelopmentSnapshot } from '../values/fingerprint';
import { appendDevelopmentEvidenceProjectionEvents } from './projection';

/** All that is known of one physical shot. */
export interface ProjectedShot {
  key: string;
  runId: string;
  testPointId: string;
  shotNumber: number;
  velocityFps: number | null;
  impactXmm: number | null;
  impactYmm: number | null;
  velocityEventId: string | null;
  impactEventId: string | null;
  velocitySourceReference: string | null;
  impactSourceReference: string | null;
}

export function projectDevelopmentEvidenceShots(projection: EvidenceProjection): readonly ProjectedShot[] {
  const shots = new Map<string, ProjectedShot>();
  for (const event of projection.events) {
    const key = `${event.testPointId}:${event.physicalShotNumber}`;
    // A shot's first event starts from a row of nulls, so a shot with a velocity alone keeps null
    // impacts.
    const shot = shots.get(key) ?? unmeasuredShot(key, event);
    // The event id marks a dimension as taken, so a second velocity is refused even when it equals
    // the first.
    if (shot[`${event.dimension}EventId`]) {
      throw new Error(`Physical shot ${key} has conflicting ${event.dimension} observations.`);
    }
    // Only the event's own dimension is copied: its nulls for the other one would wipe out what an
    // earlier event brought.
    const measured =
      event.dimension === 'velocity'
        ? { velocityFps: event.velocityFps }
        : { impactXmm: event.impactXmm, impactYmm: event.impactYmm };
    shots.set(key, {
      ...shot,
      ...measured,
      [`${event.dimension}EventId`]: event.id,
      [`${event.dimension}SourceReference`]: event.sourceReference,
    });
  }
  // Shot numbers are subtracted, so 2 comes before 10, which a comparison as text would turn
  // round.
  return immutableDevelopmentSnapshot(
    [...shots.values()].sort(
      (a, b) => compareText(a.testPointId, b.testPointId) || a.shotNumber - b.shotNumber,
    ),
  );
}

function unmeasuredShot(key: string, event: ProjectionEvent): ProjectedShot {
  return {
    key,
    runId: event.runId,
    testPointId: event.testPointId,
    shotNumber: event.physicalShotNumber,
    velocityFps: null,
    impactXmm: null,
    impactYmm: null,
    velocityEventId: null,
    impactEventId: null,
    velocitySourceReference: null,
    impactSourceReference: null,
  };
}

interface ImportedObservation {
  sourceObservationId: string;
  physicalShotNumber: number;
  observedAt?: string | null;
}

interface Import<Observation> {
  projection: EvidenceProjection;
  testPointId: string;
  sourceReference: string;
  observations: readonly (ImportedObservation & Observation)[];
}

export function appendChronographEvidenceProjection(
  file: Import<{ velocityFps: number }>,
): EvidenceProjection {
  return appendImport(file, { dimension: 'velocity', source: 'chronograph_file' });
}

export function appendTargetPhotoEvidenceProjection(
  photo: Import<{ impactXmm: number; impactYmm: number }>,
): EvidenceProjection {
  return appendImport(photo, { dimension: 'impact', source: 'target_photo' });
}

function appendImport(
  { projection, testPointId, sourceReference, observations }: Import<Partial<ProjectionEvent>>,
  origin: Pick<ProjectionEvent, 'dimension' | 'source'>,
): EvidenceProjection {
  // The same import made twice gives the same ids and content, so the second adds nothing. A
  // missing measurement becomes null, and the append step refuses a velocity event without its
  // velocity. It also refuses a time that Date.parse can't read.
  const events = observations.map((observation) => ({
    id: developmentFingerprint({
      source: origin.source,
      sourceReference,
      sourceObservationId: observation.sourceObservationId,
    }),
    runId: projection.runId,
    testPointId,
    ...origin,
    sourceReference,
    sourceObservationId: observation.sourceObservationId,
    physicalShotNumber: observation.physicalShotNumber,
    observedAt: observation.observedAt ?? null,
    velocityFps: observation.velocityFps ?? null,
    impactXmm: observation.impactXmm ?? null,
    impactYmm: observation.impactYmm ?? null,
  }));
  return appendDevelopmentEvidenceProjectionEvents(projection, events);
}

import { isSameContent } from '../../../shared/same-content';
import type { EvidenceProjection, ProjectionEvent } from '../records/evidence-types';
import { isOfRun, scopeOfRun } from '../records/run-scope';
import type { DevelopmentRun, DevelopmentShot } from '../records/run-types';
import { developmentFingerprint, fingerprinted } from '../values/fingerprint';

export function createDevelopmentEvidenceProjection(run: DevelopmentRun): EvidenceProjection {
  return fingerprinted({ schemaVersion: 1, ...scopeOfRun(run), events: [] });
}

/** Adds the events that the projection doesn't hold yet. Adding one again is harmless; changing one is refused. */
export function appendDevelopmentEvidenceProjectionEvents(
  projection: EvidenceProjection,
  newEvents: readonly ProjectionEvent[],
): EvidenceProjection {
  const events = new Map(projection.events.map((event) => [event.id, event]));
  for (const event of newEvents) {
    if (!isWellFormed(event, projection.runId)) {
      throw new Error('Append-only evidence projection event is malformed or belongs to another run.');
    }
    const held = events.get(event.id);
    if (held && !isSameContent(held, event)) {
      throw new Error(
        `Evidence projection conflict: event ${event.id} already exists with different content.`,
      );
    }
    if (!held) events.set(event.id, { ...event });
  }
  const { accountId, rifleProjectileProfileId, planId, revisionId, runId } = projection;
  return fingerprinted({
    schemaVersion: 1,
    accountId,
    rifleProjectileProfileId,
    planId,
    revisionId,
    runId,
    events: [...events.values()],
  });
}

/**
 * The events of observations that the projection lacks, each once. Two phones may have numbered the same round in their own way:
 * what was told first stays.
 */
function newsFor(
  { events: held }: EvidenceProjection,
  events: readonly ProjectionEvent[],
): ProjectionEvent[] {
  const known = new Set(held.map(({ id }) => id));
  return events.filter(({ id }) => !known.has(id) && known.add(id));
}

/** What two phones added to one run. Both come to the same observations, whichever hears of the other first. */
export function joinedProjection(pulled: EvidenceProjection, stored: EvidenceProjection): EvidenceProjection {
  const news = newsFor(stored, pulled.events);
  if (news.length === 0) return stored;
  const { events } = appendDevelopmentEvidenceProjectionEvents(stored, news);
  return appendDevelopmentEvidenceProjectionEvents({ ...stored, events: [] }, inOneOrder(events));
}

/** The same events stand so wherever they are. */
const inOneOrder = (events: readonly ProjectionEvent[]): ProjectionEvent[] =>
  [...events].sort((a, b) => (a.id < b.id ? -1 : 1));

/** What each kind of event comes from and measures. */
const DIMENSIONS = {
  velocity: { source: 'chronograph_file', measured: ['velocityFps'] },
  impact: { source: 'target_photo', measured: ['impactXmm', 'impactYmm'] },
} as const;

const MEASURABLE = ['velocityFps', 'impactXmm', 'impactYmm'] as const;

function isWellFormed(event: ProjectionEvent, runId: string): boolean {
  const names = [event.id, event.testPointId, event.sourceReference, event.sourceObservationId];
  if (event.dimension !== 'velocity' && event.dimension !== 'impact') return false;
  const { source, measured } = DIMENSIONS[event.dimension];
  return (
    event.runId === runId &&
    names.every((name) => typeof name === 'string' && name !== '') &&
    Number.isInteger(event.physicalShotNumber) &&
    event.physicalShotNumber >= 1 &&
    (event.observedAt === null || isTime(event.observedAt)) &&
    event.source === source &&
    MEASURABLE.every((member) =>
      (measured as readonly string[]).includes(member)
        ? Number.isFinite(event[member])
        : event[member] === null,
    )
  );
}

const isTime = (text: unknown): boolean => typeof text === 'string' && !Number.isNaN(Date.parse(text));

/** Adds every velocity of a chronograph file and every impact of a target photo that stands on the run's shots. */
export function appendCapturedRunEvidenceProjection(
  projection: EvidenceProjection,
  run: DevelopmentRun,
): EvidenceProjection {
  if (!isOfRun(run, projection)) {
    throw new Error('Run evidence projection crossed its immutable scope.');
  }
  const events = run.results.flatMap(({ testPointId, shots }) =>
    shots.flatMap((shot) => [
      ...importedEvent('velocity', run.id, testPointId, shot),
      ...importedEvent('impact', run.id, testPointId, shot),
    ]),
  );
  return appendDevelopmentEvidenceProjectionEvents(projection, newsFor(projection, events));
}

/** None for what was typed, and for what the shot doesn't hold. */
function importedEvent(
  dimension: ProjectionEvent['dimension'],
  runId: string,
  testPointId: string,
  shot: DevelopmentShot,
): ProjectionEvent[] {
  const { source, measured } = DIMENSIONS[dimension];
  const sourceReference = shot[`${dimension}SourceReference`];
  const sourceObservationId = shot[`${dimension}SourceObservationId`];
  const isImported = shot[`${dimension}Source`] === source && sourceReference && sourceObservationId;
  if (!isImported || measured.some((member) => shot[member] === null)) return [];
  const identity = { runId, testPointId, dimension, sourceReference, sourceObservationId };
  const isVelocity = dimension === 'velocity';
  return [
    {
      id: developmentFingerprint(identity),
      ...identity,
      source,
      physicalShotNumber: shot.shotNumber,
      // A chronograph's own way of writing a date must not keep the run from being saved.
      observedAt: isTime(shot.firedAt) ? shot.firedAt : null,
      velocityFps: isVelocity ? shot.velocityFps : null,
      impactXmm: isVelocity ? null : shot.impactXmm,
      impactYmm: isVelocity ? null : shot.impactYmm,
    },
  ];
}

/** Fails when the next version of a projection lost or changed an event. */
export function assertDevelopmentEvidenceProjectionAppendOnly(
  previous: EvidenceProjection,
  next: EvidenceProjection,
): void {
  if (previous.runId !== next.runId) throw new Error('Evidence projection cannot change runs.');
  const events = new Map(next.events.map((event) => [event.id, event]));
  if (!previous.events.every((event) => isSameContent(event, events.get(event.id)))) {
    throw new Error('Evidence projection events are immutable and append-only.');
  }
}

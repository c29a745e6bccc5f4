import { APP_NOTES } from '../../../records/app-notes';
import { preferStored } from '../../../shared/prefer-stored';
import type { EvidenceProjection, ProjectionEvent } from '../records/evidence-types';
import { isOfRun } from '../records/run-scope';
import type { DevelopmentPointResult, DevelopmentRun, DevelopmentShot } from '../records/run-types';
import { importedShotId } from '../runs/shot-with-velocity';
import { countedAnew } from '../runs/shots-among';
import { stableDevelopmentUuid } from '../values/ids';
import { holdsObservation } from './run-collections';

/** Marks the shots that were made of the projection, and can be made of it again. */
export const MATERIALIZED_NOTES = APP_NOTES.shotRestored;

/** Gives the run a shot for every observation that reached this phone in the projection alone. */
export function hydrateDevelopmentRunFromEvidenceProjection(
  run: DevelopmentRun,
  projection: EvidenceProjection,
): DevelopmentRun {
  if (!isOfRun(run, projection)) {
    throw new Error('Evidence projection cannot hydrate a different frozen run.');
  }
  const results = run.results.map((result) =>
    withEvents(
      result,
      projection.events.filter(({ testPointId }) => testPointId === result.testPointId),
      run.results.filter((other) => other !== result),
    ),
  );
  return preferStored(run, { ...run, results: preferStored(run.results, results) });
}

function withEvents(
  result: DevelopmentPointResult,
  events: readonly ProjectionEvent[],
  others: readonly DevelopmentPointResult[],
): DevelopmentPointResult {
  const shots = [...result.shots];
  for (const event of events) {
    const { dimension, sourceReference, sourceObservationId } = event;
    const isIn = (held: readonly DevelopmentShot[]) =>
      holdsObservation(held, dimension, sourceReference, sourceObservationId);
    // Another phone may have given the round to this point: it was fired once. A photo can show the targets of several.
    const isHeld = isIn(shots) || (dimension === 'velocity' && others.some((other) => isIn(other.shots)));
    if (!isHeld) shots.push(materializedShot(event));
  }
  if (shots.length === result.shots.length) return result;
  const physicalShots = new Set(shots.map(({ shotNumber }) => shotNumber));
  return { ...result, shots, ...countedAnew(result, physicalShots.size) };
}

function materializedShot(event: ProjectionEvent): DevelopmentShot {
  const { source, sourceReference, sourceObservationId } = event;
  const isVelocity = event.dimension === 'velocity';
  return {
    // The shot itself may still come, and what was said of this one holds for that.
    id: isVelocity
      ? importedShotId(sourceReference, sourceObservationId)
      : stableDevelopmentUuid(`evidence-projection-row|${event.id}`),
    shotNumber: event.physicalShotNumber,
    firedAt: event.observedAt,
    velocityFps: event.velocityFps,
    impactXmm: event.impactXmm,
    impactYmm: event.impactYmm,
    source,
    sourceReference,
    sourceObservationId,
    velocitySource: isVelocity ? source : null,
    velocitySourceReference: isVelocity ? sourceReference : null,
    velocitySourceObservationId: isVelocity ? sourceObservationId : null,
    impactSource: isVelocity ? null : source,
    impactSourceReference: isVelocity ? null : sourceReference,
    impactSourceObservationId: isVelocity ? null : sourceObservationId,
    calledErrorAtShot: false,
    notes: MATERIALIZED_NOTES,
  };
}

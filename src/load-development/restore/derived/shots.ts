import { textOf } from '../../../shared/stored-values';
import { isToldByPhone } from '../../commands/evidence/layers';
import type { RestoredEvidence } from '../../commands/evidence/restored-evidence';
import type { Mutable } from '../../commands/replayed-cabinet';
import type { DevelopmentShot } from '../../model/records/run-types';
import { shotWithVelocity } from '../../model/runs/shot-with-velocity';
import { stableDevelopmentUuid } from '../../model/values/ids';
import { originOf } from './origin';
import { ownRecord, type ReadingPlace } from './readings';

const isImpactAfterVelocity = (velocity: RestoredEvidence, impact: RestoredEvidence): boolean =>
  velocity.rawObservation.kind === 'velocity' &&
  impact.rawObservation.kind === 'impact' &&
  isToldByPhone(velocity.mapping) &&
  isToldByPhone(impact.mapping) &&
  velocity.mapping.runId === impact.mapping.runId &&
  velocity.mapping.testPointId === impact.mapping.testPointId &&
  velocity.rawObservation.observedAt === impact.rawObservation.observedAt;

/** Names the shot of each measurement, one after another. */
function createShotNames(): (reading: RestoredEvidence) => string {
  let last: RestoredEvidence | null = null;
  return (reading) => {
    const name = textOf(reading.mapping.shotEventId) || textOf(ownRecord(reading).shotId);
    // Earlier releases didn't name the shot, but told of its impact right after its velocity.
    const first = last && isImpactAfterVelocity(last, reading) ? last : reading;
    last = name ? null : reading;
    return name.toLowerCase() || stableDevelopmentUuid(`owner-restore-shot|${first.rawObservation.id}`);
  };
}

/** Finds the shot of each measurement, or adds it: a shot's velocity and its impact must not become two shots. */
export function createShotFinder() {
  const nameOf = createShotNames();
  /** By point result: a run may hold thousands of them. */
  const known = new Map<ReadingPlace['result'], Map<string, Mutable<DevelopmentShot>>>();
  const shotsOf = (result: ReadingPlace['result']) => {
    const shots = known.get(result) ?? new Map(result.shots.map((shot) => [shot.id, shot]));
    known.set(result, shots);
    return shots;
  };

  return (reading: RestoredEvidence, { run, result }: ReadingPlace): Mutable<DevelopmentShot> => {
    const id = nameOf(reading);
    const shots = shotsOf(result);
    const found = shots.get(id);
    if (found) return found;
    const { source, sourceReference, sourceObservationId } = originOf(reading);
    const observedAt = textOf(reading.rawObservation.observedAt);
    const shotNumber = result.shots.length + 1;
    const shot: Mutable<DevelopmentShot> = {
      ...shotWithVelocity({ id, shotNumber, velocityFps: null, source }),
      velocitySource: null,
      sourceReference,
      sourceObservationId,
      // A phone tells of a shot without a time by the time at which its run was made.
      firedAt: isToldByPhone(reading.mapping) && observedAt === run.createdAt ? null : observedAt,
    };
    shots.set(id, shot);
    result.shots.push(shot);
    return shot;
  };
}

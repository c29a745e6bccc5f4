/*
 * Translates the server's exclusions, which name a reading, into dispositions of a run, a group or
 * a shot. `restoreDisposition` takes the readings once and returns the function that is called for
 * each event. It finds the reading and its place, and `targetOf` picks the target from the event's
 * scope and dimensions. For a single shot, `shotIdOf` looks up the names of the reading among the
 * shots of the run. A subject that can't be placed throws, and the caller leaves it out with a
 * warning.
 */
import { remembered } from '../../../shared/remembered';
import { listOf, type Stored, textOf } from '../../../shared/stored-values';
import type { RestoredEvidence } from '../../commands/evidence/restored-evidence';
import { optionalText, record, uuid } from '../../commands/field-checks';
import type { ReplayedCabinet } from '../../commands/replayed-cabinet';
import type {
  DevelopmentDisposition,
  DispositionReason,
  DispositionTarget,
} from '../../model/records/evidence-types';
import { scopeOfRun } from '../../model/records/run-scope';
import type { DevelopmentRun } from '../../model/records/run-types';
import {
  isPlaced,
  ownRecord,
  placeOfReading,
  type ReadingPlace,
  type Readings,
  readingNamed,
} from './readings';

/** The phone's words for the server's. Any other reason is "other". */
const REASONS: ReadonlyMap<unknown, DispositionReason> = new Map([
  ['called_at_firing', 'called_shooter_error'],
  ['wrong_batch_target', 'wrong_batch'],
  ['device_failure', 'chronograph_error'],
  ['reading_entry_problem', 'data_entry_error'],
  ['execution_error', 'equipment_interruption'],
]);

const UNMAPPED = 'Canonical disposition cannot be mapped to an Android run/test-point without guessing.';

/** The run's shots by their own ids, and by those of the observations that came to them from the server. */
const shotIdsIn = remembered((run: DevelopmentRun) => {
  // A shot without a source observation is entered under null. That does no harm, as lookups are
  // made with text.
  const ids = new Map<string | null, string>();
  for (const { shots } of run.results) {
    for (const { id, velocitySourceObservationId, impactSourceObservationId } of shots) {
      for (const name of [velocitySourceObservationId, impactSourceObservationId, id]) ids.set(name, id);
    }
  }
  return ids;
});

function shotIdOf(reading: RestoredEvidence, run: DevelopmentRun): string {
  const { mapping, rawObservation } = reading;
  // Tried in this order, and the first that the run knows wins: the shot of the mapping, that of
  // the reading's own record, then the observation itself.
  const names = [mapping.shotEventId, ownRecord(reading).shotId, rawObservation.id].map(textOf);
  const id = names.map((name) => shotIdsIn(run).get(name)).find(Boolean);
  if (id) return id;
  throw new Error(UNMAPPED);
}

function targetOf(
  { scope, dimensions }: Stored,
  reading: RestoredEvidence,
  { run, result }: ReadingPlace,
): Pick<DevelopmentDisposition, 'targetType' | 'targetId'> {
  // The whole run or group needs no shot, so these work even if the reading can't be matched to
  // one.
  if (scope === 'run') return { targetType: 'run', targetId: run.id };
  if (scope === 'group') return { targetType: 'point_group', targetId: result.id };
  const [dimension, ...others] = listOf(dimensions);
  const ofShot: DispositionTarget = dimension === 'velocity' ? 'shot_velocity' : 'shot_impact';
  // One dimension limits the exclusion: `velocity` alone gives `shot_velocity`. With two or more
  // the shot is out altogether.
  return { targetType: others.length > 0 ? 'shot_all' : ofShot, targetId: shotIdOf(reading, run) };
}

/** Leaves out what the owner left out elsewhere. */
export const restoreDisposition =
  (readings: Readings) =>
  (event: Stored, cabinet: ReplayedCabinet): void => {
    const subject = record(event.subject, 'Canonical disposition subject');
    const reading = readingNamed(uuid(subject.id, 'Canonical disposition subject ID'), readings, cabinet);
    // A reading that is known but not placed has no run or point, and `placeOfReading` is asked
    // only after this check.
    if (!reading || !isPlaced(reading)) throw new Error(UNMAPPED);
    const place = placeOfReading(reading, cabinet);
    const id = textOf(event.id);
    cabinet.dispositions.set(id, {
      schemaVersion: 1,
      id,
      ...scopeOfRun(place.run),
      ...targetOf(event, reading, place),
      decision: event.action === 'restore' ? 'include' : 'exclude',
      reason: REASONS.get(event.reason) ?? 'other',
      timing: event.reason === 'called_at_firing' ? 'called_at_shot' : 'after_review',
      note: optionalText(event.note, 'Canonical disposition note'),
      createdAt: textOf(event.occurredAt),
    });
  };

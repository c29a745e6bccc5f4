/*
 * Changes runs that the cabinet already holds, so the command that created a run has to be
 * replayed before these. Status commands set the status and its time, conditions overwrite a fixed
 * set of fields, and shot events add shots to the result of one test point. The values of a
 * payload are checked before the run is altered, so a refused command leaves it as it was.
 */
import { type Stored, textOf } from '../../../shared/stored-values';
import type { BoreState, DevelopmentRunStatus } from '../../model/records/run-types';
import { shotWithVelocity } from '../../model/runs/shot-with-velocity';
import { canonicalNumber, optionalText, positiveInteger, record, uuid } from '../field-checks';
import { findPlan, findRun } from '../replayed-cabinet';
import type { ReadCommand } from '../server-command';
import { firstTime } from '../times';

// How the server hears from others of what becomes of a run. Phones send their runs whole.

const statusCommand = (type: string, status: DevelopmentRunStatus): ReadCommand => ({
  type,
  // The payload gives only the run; the time is that of the command.
  replay({ runId }, cabinet, occurredAt) {
    Object.assign(findRun(cabinet, runId), { status, updatedAt: occurredAt });
  },
});

/** The conditions of a run, each under its name. What isn't among them isn't known. */
function conditionsIn(values: Stored) {
  // Null stands both for a name that was left out and for a value of another kind, so text under
  // 'distance' counts as unknown and is not an error.
  const condition = (name: string, kind: string): Stored | null => {
    const value = values[name] === undefined ? null : record(values[name], `Canonical condition ${name}`);
    return value?.kind === kind ? value : null;
  };
  return {
    quantity(name: string, unit: string): number | null {
      // Only a quantity gets as far as the check of its unit, which throws for 'yd' where 'm' is
      // asked for.
      const value = condition(name, 'quantity');
      return value && canonicalNumber(value.quantity, unit, `Canonical condition ${name}`);
    },
    text: (name: string): string =>
      optionalText(condition(name, 'text')?.value, `Canonical condition ${name}`),
  };
}

const BORE_STATES: readonly BoreState[] = ['clean', 'fouled'];

const recordRunConditions: ReadCommand = {
  type: 'record_run_conditions',
  replay(payload, cabinet, occurredAt) {
    findPlan(cabinet, payload.planId);
    const run = findRun(cabinet, payload.runId);
    const { quantity, text } = conditionsIn(record(payload.values, 'Canonical run conditions'));
    // All the conditions are worked out before the run is touched, so a refused unit can't leave
    // it half changed. Unknown ones are set too, which clears what an earlier command had
    // recorded.
    const conditions = {
      distanceM: quantity('distance', 'm'),
      ambientTemperatureC: quantity('ambient_temperature', 'c'),
      ammunitionTemperatureC: quantity('ammunition_temperature', 'c'),
      wind: text('wind'),
      boreState: BORE_STATES.find((state) => state === text('bore_state')) ?? 'unknown',
      shooter: text('shooter'),
    };
    Object.assign(run, conditions, { updatedAt: firstTime(textOf(payload.observedAt), occurredAt) });
  },
};

const recordShotEvent: ReadCommand = {
  type: 'record_shot_event',
  replay(payload, cabinet, occurredAt) {
    findPlan(cabinet, payload.planId);
    const event = record(payload.event, 'Canonical shot event');
    const run = findRun(cabinet, event.runId);
    // Results carry the phone's point ids, so the server's id is translated before the search.
    const pointId = cabinet.localIds.of(uuid(event.testPointId, 'Canonical shot point ID'));
    const result = run.results.find(({ testPointId }) => testPointId === pointId);
    if (!result) throw new Error('Canonical shot event referenced a point outside its run.');
    const id = uuid(event.id, 'Canonical shot-event ID');
    const { shots } = result;
    // An event may be replayed again. Its id is looked for among the shots of this point, and a
    // known one neither adds a shot nor changes the one that is there.
    if (!shots.some((shot) => shot.id === id)) {
      const shotNumber = positiveInteger(event.sequence, 'Canonical shot sequence');
      // `velocitySource` has to follow the spread: `shotWithVelocity` is given 'manual' as the
      // source, but there is no velocity that could have one.
      shots.push({
        ...shotWithVelocity({ id, shotNumber, velocityFps: null, source: 'manual' }),
        sourceObservationId: id,
        velocitySource: null,
        firedAt: firstTime(textOf(event.occurredAt), occurredAt),
        notes: optionalText(event.note, 'Canonical shot note'),
      });
    }
    if (event.event === 'fired') {
      result.actualShotsFired = Math.max(
        result.actualShotsFired,
        shots.filter(({ firedAt }) => firedAt).length,
      );
    }
  },
};

/**
 * Abandoned and voided runs both end as 'stopped', which agrees with how `runStatusOf` reads
 * 'voided'.
 */
export const PROGRESS_COMMANDS = [
  statusCommand('continue_test_run', 'at_range'),
  statusCommand('complete_test_run', 'complete'),
  statusCommand('mark_test_run_partial', 'partial'),
  statusCommand('abandon_test_run', 'stopped'),
  statusCommand('void_test_run', 'stopped'),
  recordRunConditions,
  recordShotEvent,
];

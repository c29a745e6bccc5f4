/*
 * Translates a choice to exclude or restore a measurement into the event that the server keeps,
 * and reads such events back from the history. On the way out, the choice's target is matched to a
 * measurement of the run, and the event refers to that measurement's mapping. On the way back, the
 * event's owner and shape are checked before it joins the server's list of dispositions.
 */
import { grouped } from '../../../shared/grouped';
import { remembered } from '../../../shared/remembered';
import { textOf } from '../../../shared/stored-values';
import type {
  DevelopmentDisposition,
  DispositionReason,
  DispositionTarget,
} from '../../model/records/evidence-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import { fingerprinted } from '../../model/values/fingerprint';
import { record, uuid } from '../field-checks';
import type { CommandWorld } from '../telling';
import { firstTime } from '../times';
import { evidenceCommand } from './evidence-commands';
import { type Dimension, type Measurement, measurementsOf } from './measurements';
import { evidenceReferences } from './references';

/**
 * The single dimension says which measurement to look for first; the list says what the choice
 * covers. They can differ: shot_all looks for the velocity but covers impact and velocity.
 */
interface Target {
  dimension: Dimension;
  dimensions: readonly string[];
  scope: string;
}

/** What a choice is about, in the server's words. It has none for a whole run. */
const TARGETS: Partial<Record<DispositionTarget, Target>> = {
  shot_all: { dimension: 'velocity', dimensions: ['impact', 'velocity'], scope: 'observation' },
  shot_velocity: { dimension: 'velocity', dimensions: ['velocity'], scope: 'observation' },
  shot_impact: { dimension: 'impact', dimensions: ['impact'], scope: 'observation' },
  point_group: { dimension: 'group', dimensions: ['impact'], scope: 'group' },
};

/**
 * Reasons that read the same whenever they were given. Those absent here depend on the timing.
 */
const REASONS: Partial<Record<DispositionReason, string>> = {
  wrong_batch: 'wrong_batch_target',
  chronograph_error: 'device_failure',
  equipment_interruption: 'device_failure',
  target_read_error: 'reading_entry_problem',
  data_entry_error: 'reading_entry_problem',
};

/**
 * A shooter error called at the shot becomes called_at_firing, but the same error named after
 * review becomes retrospective_flag. A wrong batch stays wrong_batch_target in both cases.
 */
export function dispositionReason({
  reason,
  timing,
}: Pick<DevelopmentDisposition, 'reason' | 'timing'>): string {
  if (reason === 'called_shooter_error' && timing === 'called_at_shot') return 'called_at_firing';
  return REASONS[reason] ?? (timing === 'after_review' ? 'retrospective_flag' : 'other');
}

/**
 * Grouped by target, so that a shot's velocity and impact are found together under the shot's id.
 */
const measuredIn = remembered((run: DevelopmentRun) =>
  grouped(measurementsOf(run), ({ targetId }) => targetId),
);

/** What was measured on the target: that which the choice is about, else its impact, else its group. */
function subjectOf(targetId: string, dimension: Dimension, run: DevelopmentRun): Measurement | undefined {
  const measured = measuredIn(run).get(targetId);
  // The fallback lets a choice about the velocity of a shot that has only an impact still point at
  // something the server knows. The dimensions sent remain those of the choice.
  const ofDimension = (wanted: Dimension) => measured?.find((each) => each.dimension === wanted);
  return ofDimension(dimension) ?? ofDimension('impact') ?? ofDimension('group');
}

/** Null where the server knows nothing that the choice could be about. */
export function dispositionEvent(disposition: DevelopmentDisposition, world: CommandWorld) {
  const { id, runId, targetType, targetId } = disposition;
  const run = world.find('runs', runId);
  const target = TARGETS[targetType];
  const subject = run && target && subjectOf(targetId, target.dimension, run);
  // Reached when the run isn't found, when the choice is about a whole run, or when nothing was
  // measured on the target.
  if (!subject) return null;
  const { dimensions, scope } = target;
  // Any decision other than exclude is sent as restore.
  return fingerprinted({
    id,
    subject: evidenceReferences(subject, run, world).mapping,
    dimensions,
    scope,
    action: disposition.decision === 'exclude' ? 'exclude' : 'restore',
    reason: dispositionReason(disposition),
    note: disposition.note,
    actorUserId: world.placeOf(disposition.rifleProjectileProfileId).receipt.scope.ownerUserId,
    occurredAt: firstTime(disposition.createdAt),
    supersedesId: null,
  });
}

export const changeObservationDisposition = evidenceCommand(
  'change_observation_disposition',
  'event',
  'Canonical observation disposition',
  (event, { scope, server }, occurredAt) => {
    const id = uuid(event.id, 'Canonical disposition ID');
    // The actor must be the owner of the scope being replayed; otherwise reading stops with an
    // error.
    if (uuid(event.actorUserId, 'Canonical disposition actor') !== scope.ownerUserId) {
      throw new Error('Canonical disposition crossed the authenticated owner.');
    }
    record(event.subject, 'Canonical disposition subject');
    if (!Array.isArray(event.dimensions) || event.dimensions.length === 0) {
      throw new Error('Canonical disposition has no evidence dimensions.');
    }
    // Events are appended in the order of replay, not keyed by id, so a later choice about the
    // same subject stands beside the earlier one.
    server.dispositions.push({
      ...event,
      id,
      occurredAt: firstTime(textOf(event.occurredAt), occurredAt),
    });
  },
);

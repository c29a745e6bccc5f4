/*
 * Compares a run with the state of it that the server last heard, and yields commands for each
 * measurement that is new. A source is told once per origin, followed for each measurement by its
 * raw observation, its interpretation and its mapping. The order matters, as each of these builds
 * on ids told before it.
 */
import type { DevelopmentRun } from '../../model/records/run-types';
import type { SyncCommand } from '../envelope';
import { type ServerCommand, writeCommand } from '../server-command';
import type { CommandWorld } from '../telling';
import {
  createInterpretationVersion,
  createMappingRevision,
  type EvidenceItem,
  recordRawObservation,
  registerEvidenceSource,
} from './evidence-commands';
import { observationLayer, reviewedLayers, sourceLayer } from './layers';
import { measurementKey, measurementsOf } from './measurements';
import { rememberReferences } from './references';
import { restoredLayers } from './restored-evidence';

/** Tells of what was measured since the server last heard of the run. What came from there isn't told again. */
export function* tellMeasurements(run: DevelopmentRun, world: CommandWorld): Generator<SyncCommand> {
  const placed = { run, place: world.placeOf(run.rifleProjectileProfileId) };
  const { evidence } = world.snapshot;
  const heardRun = world.heardRun(run.id);
  // Keys hold the target and the dimension but no value, so a measurement counts as heard whatever
  // it now reads. Without a heard run the set is empty.
  const heard = new Set(heardRun ? Array.from(measurementsOf(heardRun), measurementKey) : []);
  const command = (type: ServerCommand<EvidenceItem>, item: { id: string }, occurredAt: string) =>
    writeCommand(type, { planId: run.planId, item, occurredAt }, placed.place);

  const sourceIds = new Map<string, string>();
  for (const measurement of measurementsOf(run)) {
    // Skipping comes before details(), which spares that work for what is already told.
    if (heard.has(measurementKey(measurement)) || restoredLayers(measurement, evidence)) continue;
    const details = measurement.details();
    const { source: kind, sourceReference, observedAt } = details;
    // Ten typed velocities without a reference share the origin "manual|null": one source command
    // and thirty others.
    const origin = `${kind}|${sourceReference}`;
    let sourceId = sourceIds.get(origin);
    if (!sourceId) {
      const source = sourceLayer(details, placed);
      yield command(registerEvidenceSource, source, source.capturedAt);
      sourceId = source.id;
      sourceIds.set(origin, sourceId);
    }
    const layers = reviewedLayers(measurement, details, placed);
    // Lets evidenceReferences find shots and checks later without working out their layers again.
    rememberReferences(measurement, placed, layers);
    const { interpretation, mapping } = layers;
    // Taken from the interpretation, so that both commands name the same raw observation.
    const id = interpretation.rawObservationId;
    yield command(recordRawObservation, observationLayer(measurement, details, { id, sourceId }), observedAt);
    yield command(createInterpretationVersion, interpretation, observedAt);
    yield command(createMappingRevision, mapping, observedAt);
  }
}

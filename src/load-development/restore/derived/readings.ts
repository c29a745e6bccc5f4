import type { Steps } from '../../../shared/in-turns';
import { membersOf, numberOr, type Stored, textOf } from '../../../shared/stored-values';
import { isToldByPhone } from '../../commands/evidence/layers';
import type { RestoredEvidence } from '../../commands/evidence/restored-evidence';
import { uuid } from '../../commands/field-checks';
import { findRun, type Mutable, type ReplayedCabinet } from '../../commands/replayed-cabinet';
import type { DevelopmentPointResult, DevelopmentRun } from '../../model/records/run-types';
import { orLeaveOut } from './leave-out';

// The server keeps every measurement in layers, and corrects one by adding a later version of a layer.

/** What was measured, by its raw observation: the latest word on how it reads, and on what it belongs to. */
export type Readings = ReadonlyMap<string, RestoredEvidence>;

function layerOf(layers: ReadonlyMap<string, Stored>, id: unknown, label: string, refusal: string): Stored {
  const layer = layers.get(uuid(id, label));
  if (layer) return layer;
  throw new Error(refusal);
}

function readingOf(mapping: Stored, { server }: ReplayedCabinet): RestoredEvidence {
  const interpretation = layerOf(
    server.interpretations,
    mapping.interpretationId,
    'Canonical mapping interpretation ID',
    'Canonical mapping referenced an unknown interpretation version.',
  );
  const rawObservation = layerOf(
    server.observations,
    interpretation.rawObservationId,
    'Canonical interpretation raw-observation ID',
    'Canonical interpretation referenced an unknown raw observation.',
  );
  const canonicalEvidenceSource = layerOf(
    server.sources,
    rawObservation.sourceId,
    'Canonical raw-observation source ID',
    'Canonical raw observation referenced an unknown evidence source.',
  );
  return { canonicalEvidenceSource, rawObservation, interpretation, mapping };
}

/** The measurement as the phone that told of it recorded it; nothing where it was made elsewhere. */
export const ownRecord = ({ mapping, rawObservation }: RestoredEvidence): Stored =>
  isToldByPhone(mapping) ? membersOf(rawObservation.raw) : {};

const versionOf = ({ version }: Stored): number => numberOr(version, 0);

const isLater = (reading: RestoredEvidence, known: RestoredEvidence): boolean =>
  (versionOf(reading.interpretation) - versionOf(known.interpretation) ||
    versionOf(reading.mapping) - versionOf(known.mapping)) > 0;

export function* readingsIn(cabinet: ReplayedCabinet): Steps<Readings> {
  const readings = new Map<string, RestoredEvidence>();
  for (const mapping of cabinet.server.mappings.values()) {
    orLeaveOut(cabinet, 'A measurement', () => {
      const reading = readingOf(mapping, cabinet);
      const id = textOf(reading.rawObservation.id);
      const known = readings.get(id);
      if (!known || isLater(reading, known)) readings.set(id, reading);
    });
    yield;
  }
  return readings;
}

const idOf = (value: unknown): string => textOf(value).trim().toLowerCase();

/** The measurement that a record of the server speaks of, whichever layer of it that names. */
export function readingNamed(
  id: string,
  readings: Readings,
  { server }: ReplayedCabinet,
): RestoredEvidence | undefined {
  const mapping = server.mappings.get(id);
  const interpretation = server.interpretations.get(mapping ? idOf(mapping.interpretationId) : id);
  return readings.get(interpretation ? idOf(interpretation.rawObservationId) : id);
}

/** Where a measurement was made. */
export interface ReadingPlace {
  run: Mutable<DevelopmentRun>;
  result: Mutable<DevelopmentPointResult>;
}

/** The server also keeps what belongs to no run. */
export const isPlaced = ({ mapping }: RestoredEvidence): boolean =>
  mapping.runId !== null && mapping.testPointId !== null;

/** Fails when that isn't here. */
export function placeOfReading({ mapping }: RestoredEvidence, cabinet: ReplayedCabinet): ReadingPlace {
  const run = findRun(cabinet, mapping.runId);
  const pointId = cabinet.localIds.of(uuid(mapping.testPointId, 'Canonical evidence test-point ID'));
  const result = run.results.find(({ testPointId }) => testPointId === pointId);
  if (result) return { run, result };
  throw new Error('Canonical evidence mapping referenced a point outside its run.');
}

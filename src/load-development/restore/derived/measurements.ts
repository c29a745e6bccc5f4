/*
 * Carries the latest readings of the server into the cabinet, one by one. Each that belongs to a
 * run and a point is turned into evidence, and, if accepted and in a run that no phone sent, also
 * written on the result by the writer for its kind. A reading that fails becomes a warning and the
 * pass goes on. Shots are counted after the last reading, so the steps must be run to their end.
 */
import type { Steps } from '../../../shared/in-turns';
import { textOf } from '../../../shared/stored-values';
import { isToldByPhone } from '../../commands/evidence/layers';
import type { RestoredEvidence } from '../../commands/evidence/restored-evidence';
import { record } from '../../commands/field-checks';
import type { ReplayedCabinet } from '../../commands/replayed-cabinet';
import type { EvidenceEnvelope, EvidenceReviewStatus } from '../../model/records/evidence-types';
import { scopeOfRun } from '../../model/records/run-scope';
import type { DevelopmentRun } from '../../model/records/run-types';
import { developmentFingerprint } from '../../model/values/fingerprint';
import { orLeaveOut } from './leave-out';
import { countShots, WRITERS } from './measured-values';
import { originOf } from './origin';
import type { IsSent } from './projections';
import { isPlaced, placeOfReading, type ReadingPlace, type Readings } from './readings';
import { createShotFinder } from './shots';

/**
 * A status that isn't listed, such as 'pending', falls back to 'record_only' in evidenceOf.
 */
const REVIEWS: ReadonlyMap<unknown, EvidenceReviewStatus> = new Map([
  ['accepted', 'confirmed'],
  ['quarantined', 'quarantined'],
  ['invalid', 'quarantined'],
]);

/**
 * The evidence takes its id from the mapping, not from the raw observation. Where the source
 * brings no fingerprint, one is computed from source and observation.
 */
function evidenceOf(reading: RestoredEvidence, run: DevelopmentRun): EvidenceEnvelope {
  const { canonicalEvidenceSource: source, rawObservation: observation, mapping } = reading;
  return {
    schemaVersion: 1,
    id: textOf(mapping.id),
    ...scopeOfRun(run),
    kind: originOf(reading).evidenceKind,
    sourceFingerprint: textOf(source.fingerprint) || developmentFingerprint({ source, observation }),
    reviewStatus: REVIEWS.get(mapping.status) ?? 'record_only',
    payload: { ...reading },
    createdAt: textOf(mapping.createdAt),
  };
}

/** Gives the runs that no phone sent what was measured in them, and keeps all that was measured elsewhere as evidence. */
export function* restoreMeasurements(
  readings: Readings,
  cabinet: ReplayedCabinet,
  isSent: IsSent,
): Steps<void> {
  // One finder serves the whole pass, because the velocity and the impact of a shot arrive as
  // separate readings.
  const shotOf = createShotFinder();
  const measured = new Set<ReadingPlace['result']>();

  const restore = (reading: RestoredEvidence) => {
    const { interpretation, mapping } = reading;
    if (!isPlaced(reading)) {
      cabinet.warnings.push(
        `Canonical evidence mapping ${mapping.id} is retained on the server but has no Android run/test-point destination.`,
      );
      return;
    }
    const place = placeOfReading(reading, cabinet);
    const { run, result } = place;
    const isRunSent = isSent('test_run', run.id);
    // The phone's own run holds what the phone measured.
    if (isRunSent && isToldByPhone(mapping)) return;
    const evidence = evidenceOf(reading, run);
    // Stored before the value is read: a velocity in m/s ends in a warning and leaves no shot, but
    // its evidence stays.
    if (!isSent('raw_observation', evidence.id)) cabinet.evidence.set(evidence.id, evidence);
    if (isRunSent || mapping.status !== 'accepted') return;
    const value = record(interpretation.value, 'Canonical interpreted observation');
    const write = WRITERS.get(value.kind);
    if (write) {
      write(value, { reading, result, shot: () => shotOf(reading, place) });
    } else {
      cabinet.warnings.push(
        `Canonical interpreted value ${value.kind} remains in evidence but has no scalar Android run projection.`,
      );
    }
    // A set, so a result with several measurements is counted once. It isn't reached when the
    // writer throws.
    measured.add(result);
  };

  for (const reading of readings.values()) {
    orLeaveOut(cabinet, 'A measurement', () => restore(reading));
    yield;
  }
  // Counts shots and not measurements: a velocity and an impact on the same shot make one. That is
  // known only when the last reading is written.
  for (const result of measured) countShots(result);
}

import type { Stored } from '../../../shared/stored-values';
import type { DevelopmentRun, ObservationSource } from '../../model/records/run-types';
import { fingerprinted } from '../../model/values/fingerprint';
import { stableDevelopmentUuid } from '../../model/values/ids';
import type { CommandPlace } from '../server-command';
import { firstTime } from '../times';
import type { Measurement, MeasurementDetails } from './measurements';

// The layers in which the server keeps a measurement. All their ids are made of the measurement's own.

/** A run, and where it lies on the server. */
export interface PlacedRun {
  run: DevelopmentRun;
  place: CommandPlace;
}

const SOURCE_KINDS: Record<ObservationSource, string> = {
  manual: 'manual',
  chronograph_file: 'chronograph_file',
  target_photo: 'target_photo',
  controlled_form: 'worksheet',
};

/** Whatever the run has from one file, or was typed, shares one source. */
export function sourceLayer({ source, sourceReference }: MeasurementDetails, { run, place }: PlacedRun) {
  return fingerprinted({
    id: stableDevelopmentUuid(`evidence-source|${run.id}|${source}|${sourceReference ?? 'manual'}`),
    ownerUserId: place.receipt.scope.ownerUserId,
    kind: SOURCE_KINDS[source] ?? 'manual',
    fileName: sourceReference,
    mimeType: null,
    sha256: null,
    // What was shot first isn't settled before the last shot is entered.
    capturedAt: firstTime(run.createdAt),
    provenance: source === 'manual' ? 'user_entered' : 'imported',
  });
}

const observationId = ({ targetId, dimension }: Measurement): string =>
  stableDevelopmentUuid(`raw|${targetId}|${dimension}`);

export const observationLayer = (
  { dimension }: Measurement,
  { raw, observedAt }: MeasurementDetails,
  { id, sourceId }: { id: string; sourceId: string },
) =>
  fingerprinted({
    id,
    sourceId,
    kind: dimension === 'group' ? 'group_summary' : dimension,
    raw,
    observedAt,
  });

const TOLD_BY_PHONE = 'Reviewed Android load-development evidence mapping';

/** Whether a phone measured it: the phone's run holds it, too, and its raw observation is the phone's own record. */
export const isToldByPhone = ({ reason }: Stored): boolean => reason === TOLD_BY_PHONE;

/** How the observation reads, and what it belongs to. */
export function reviewedLayers(
  measurement: Measurement,
  { value, observedAt: createdAt }: MeasurementDetails,
  { run, place }: PlacedRun,
) {
  const { ownerUserId, rifleProjectileProfileId } = place.receipt.scope;
  const rawObservationId = observationId(measurement);
  const interpretation = fingerprinted({
    id: stableDevelopmentUuid(`interpretation|${rawObservationId}|v1`),
    rawObservationId,
    version: 1,
    supersedesId: null,
    value,
    parserId: null,
    parserVersion: null,
    reviewedByUser: true,
    createdAt,
  });
  const mapping = fingerprinted({
    id: stableDevelopmentUuid(`mapping|${interpretation.id}|v1`),
    interpretationId: interpretation.id,
    version: 1,
    supersedesId: null,
    ownerUserId,
    rifleProjectileProfileId,
    runId: run.id,
    testPointId: place.identities.resolve('point', run.revisionId, measurement.testPointId),
    shotEventId: null,
    targetPrintInstanceId: null,
    intakePageId: null,
    status: 'accepted',
    reason: TOLD_BY_PHONE,
    createdAt,
  });
  return { interpretation, mapping };
}

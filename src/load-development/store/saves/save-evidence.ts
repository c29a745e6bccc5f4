/*
 * Saves evidence projections and keeps the stored run in step with them. A projection that arrives
 * by itself is checked against its run and brought together with the stored one; if that adds
 * events, the run is completed first and the projection written and queued after it. The two
 * smaller steps are exported, and writing a projection does no checking of its own.
 */
import { hydrateDevelopmentRunFromEvidenceProjection } from '../../model/evidence/hydration';
import { assertProjectionOf, type ProjectionRefusals } from '../../model/evidence/projection-check';
import type { EvidenceProjection } from '../../model/records/evidence-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import { queueCommand } from '../queue/outbox';
import type { StoreHandle, WriteOptions } from '../tables/handle';
import { changeRecord, type RecordRow, storedRecord } from '../tables/record-rows';
import { assertPlace, nextVersion, writeNewest } from './write-rules';

/** Writes a projection that is known to be right. */
export async function writeProjection(
  transaction: StoreHandle,
  projection: EvidenceProjection,
  stored: RecordRow<EvidenceProjection> | null,
  savedAt: string,
  options?: WriteOptions,
): Promise<boolean> {
  const { payload, isChanged } = await writeNewest(
    transaction,
    'evidenceProjections',
    projection,
    stored,
    savedAt,
  );
  // The fields set here come after the spread, so they win over whatever the options say of them.
  const command = { ...options, isNew: !stored, savedAt };
  if (isChanged) await queueCommand(transaction, 'evidenceProjections', projection, payload, command);
  return isChanged;
}

/** Gives the stored run the shots that only the projection knows. */
export async function completeRun(
  transaction: StoreHandle,
  run: DevelopmentRun,
  projection: EvidenceProjection,
): Promise<void> {
  const complete = hydrateDevelopmentRunFromEvidenceProjection(run, projection);
  // Compared by identity: if the hydration hands back the very object it was given, there is
  // nothing to write.
  if (complete === run) return;
  await changeRecord(transaction, 'runs', complete, canonicalDevelopmentJson(complete));
}

/** Saves a projection that wasn't made of the stored run. */
export async function saveEvidenceProjectionIn(
  transaction: StoreHandle,
  projection: EvidenceProjection,
  savedAt: string,
  options?: WriteOptions,
): Promise<boolean> {
  await assertPlace(transaction, 'evidenceProjections', projection);
  // The assertion relies on the run being stored, since without it there is nothing to check the
  // projection against.
  const run = (await storedRecord(transaction, 'runs', projection.runId))!.record;
  assertProjectionOf(run, projection, REFUSALS);
  const stored = await storedRecord(transaction, 'evidenceProjections', projection.runId);
  const whole = stored ? nextVersion('evidenceProjections', stored.record, projection, options) : projection;
  // The count of events decides. With 5 stored and still 5 in the outcome, neither run nor
  // projection is written. With nothing stored the right side is undefined, so even a projection
  // without events goes on to be written.
  if (whole.events.length === stored?.record.events.length) return false;
  await completeRun(transaction, run, whole);
  return writeProjection(transaction, whole, stored, savedAt, options);
}

const REFUSALS: ProjectionRefusals = {
  fingerprint: 'Evidence projection fingerprint is invalid.',
  scope: 'Evidence projection event referenced a point outside its frozen run.',
  events: 'Evidence projection did not pass canonical event validation.',
};

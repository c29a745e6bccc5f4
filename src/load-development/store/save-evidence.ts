import { isRecord } from '../../shared/stored-values';
import { hydrateDevelopmentRunFromEvidenceProjection } from '../model/evidence/hydration';
import {
  appendDevelopmentEvidenceProjectionEvents,
  assertDevelopmentEvidenceProjectionAppendOnly,
  createDevelopmentEvidenceProjection,
} from '../model/evidence/projection';
import { normalizeDevelopmentRunEvidenceCollections } from '../model/evidence/run-collections';
import type { EvidenceEnvelope, EvidenceProjection } from '../model/evidence-types';
import { canonicalDevelopmentJson } from '../model/fingerprint';
import type { DevelopmentRun } from '../model/run-types';
import { enqueue, type StoreHandle, type WriteOptions } from './handle';
import { artifactFile, evidenceFile, queueMediaTransfer } from './media-transfers';
import { queueCommand } from './outbox';
import { assertProjectionOf, type ProjectionRefusals } from './projection-check';
import { changeRecord, type RecordRow, storedRecord } from './record-rows';
import type { DevelopmentArtifact } from './record-types';
import { assertPlace, saveOnce, writeNewest } from './write-rules';

export async function storedRun(
  transaction: StoreHandle,
  id: string,
): Promise<RecordRow<DevelopmentRun> | null> {
  const stored = await storedRecord(transaction, 'runs', id);
  return stored && { ...stored, record: normalizeDevelopmentRunEvidenceCollections(stored.record) };
}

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
  const run = (await storedRun(transaction, projection.runId))!.record;
  assertProjectionOf(run, projection, REFUSALS);
  const stored = await storedRecord(transaction, 'evidenceProjections', projection.runId);
  const whole = stored && !enqueue(options) ? joinedProjection(run, projection, stored.record) : projection;
  if (stored) assertDevelopmentEvidenceProjectionAppendOnly(stored.record, whole);
  if (whole.events.length === stored?.record.events.length) return false;
  await completeRun(transaction, run, whole);
  return writeProjection(transaction, whole, stored, savedAt, options);
}

/** What two phones added to one run. Both come to the same text, whichever hears of the other first. */
function joinedProjection(
  run: DevelopmentRun,
  pulled: EvidenceProjection,
  stored: EvidenceProjection,
): EvidenceProjection {
  const { events } = appendDevelopmentEvidenceProjectionEvents(stored, pulled.events);
  if (events.length === stored.events.length) return stored;
  if (events.length === pulled.events.length) return pulled;
  const inOneOrder = [...events].sort((a, b) => (a.id < b.id ? -1 : 1));
  return appendDevelopmentEvidenceProjectionEvents(createDevelopmentEvidenceProjection(run), inOneOrder);
}

const REFUSALS: ProjectionRefusals = {
  fingerprint: 'Evidence projection fingerprint is invalid.',
  scope: 'Evidence projection event referenced a point outside its frozen run.',
  events: 'Evidence projection did not pass canonical event validation.',
};

/** The file of a pulled record goes to the server from the phone that made it. */
const fileState = (options?: WriteOptions) => (enqueue(options) ? 'pending' : 'uploaded');

export async function saveEvidenceIn(
  transaction: StoreHandle,
  evidence: EvidenceEnvelope,
  options?: WriteOptions,
): Promise<boolean> {
  const isNew = await saveOnce(transaction, 'evidence', evidence, options);
  if (isNew && isRecord(evidence.payload)) {
    await queueMediaTransfer(transaction, evidenceFile(evidence), evidence.createdAt, fileState(options));
  }
  return isNew;
}

export async function saveArtifactIn(
  transaction: StoreHandle,
  artifact: DevelopmentArtifact,
  options?: WriteOptions,
): Promise<boolean> {
  const isNew = await saveOnce(transaction, 'artifacts', artifact, options);
  if (isNew) {
    await queueMediaTransfer(transaction, artifactFile(artifact), artifact.createdAt, fileState(options));
  }
  return isNew;
}

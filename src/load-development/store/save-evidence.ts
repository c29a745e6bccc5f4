import { isSameContent } from '../../shared/same-content';
import { isRecord } from '../../shared/stored-values';
import { hydrateDevelopmentRunFromEvidenceProjection } from '../model/evidence/hydration';
import {
  appendDevelopmentEvidenceProjectionEvents,
  assertDevelopmentEvidenceProjectionAppendOnly,
  createDevelopmentEvidenceProjection,
} from '../model/evidence/projection';
import { normalizeDevelopmentRunEvidenceCollections } from '../model/evidence/run-collections';
import type { EvidenceEnvelope, EvidenceProjection } from '../model/evidence-types';
import { canonicalDevelopmentJson, developmentFingerprint } from '../model/fingerprint';
import type { DevelopmentRun } from '../model/run-types';
import { enqueue, type StoreHandle, type WriteOptions } from './handle';
import { artifactFile, evidenceFile, queueMediaTransfer } from './media-transfers';
import { queueCommand } from './outbox';
import { changeRecord, type StoredRecord, storedRecord } from './record-rows';
import type { DevelopmentArtifact } from './record-types';
import { assertPlace, saveOnce, writeNewest } from './write-rules';

export async function storedRun(
  transaction: StoreHandle,
  id: string,
): Promise<StoredRecord<DevelopmentRun> | null> {
  const stored = await storedRecord(transaction, 'runs', id);
  return stored && { ...stored, record: normalizeDevelopmentRunEvidenceCollections(stored.record) };
}

/** Writes a projection that is known to be right. */
export async function writeProjection(
  transaction: StoreHandle,
  projection: EvidenceProjection,
  stored: StoredRecord<EvidenceProjection> | null,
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

/** Saves a projection that wasn't made of the stored run, and gives the run the shots that only it knows. */
export async function saveEvidenceProjectionIn(
  transaction: StoreHandle,
  projection: EvidenceProjection,
  savedAt: string,
  options?: WriteOptions,
): Promise<boolean> {
  await assertPlace(transaction, 'evidenceProjections', projection);
  const run = (await storedRun(transaction, projection.runId))!;
  assertWellMade(projection, run.record);
  const stored = await storedRecord(transaction, 'evidenceProjections', projection.runId);
  if (stored && !enqueue(options) && holdsEvents(stored.record, projection)) return false;
  if (stored) assertDevelopmentEvidenceProjectionAppendOnly(stored.record, projection);
  const hydrated = hydrateDevelopmentRunFromEvidenceProjection(run.record, projection);
  if (hydrated !== run.record) {
    await changeRecord(transaction, 'runs', hydrated, canonicalDevelopmentJson(hydrated));
  }
  return writeProjection(transaction, projection, stored, savedAt, options);
}

/** The server may still show an earlier version of what this phone holds. */
const holdsEvents = (stored: EvidenceProjection, { events }: EvidenceProjection): boolean =>
  events.every((event) => stored.events.some((held) => isSameContent(held, event)));

function assertWellMade(projection: EvidenceProjection, run: DevelopmentRun): void {
  const { fingerprint, ...content } = projection;
  if (developmentFingerprint(content) !== fingerprint) {
    throw new Error('Evidence projection fingerprint is invalid.');
  }
  const points = new Set(run.results.map(({ testPointId }) => testPointId));
  if (!projection.events.every(({ testPointId }) => points.has(testPointId))) {
    throw new Error('Evidence projection event referenced a point outside its frozen run.');
  }
  const rebuilt = appendDevelopmentEvidenceProjectionEvents(
    createDevelopmentEvidenceProjection(run),
    projection.events,
  );
  if (canonicalDevelopmentJson(rebuilt) !== canonicalDevelopmentJson(projection)) {
    throw new Error('Evidence projection did not pass canonical event validation.');
  }
}

export async function saveEvidenceIn(
  transaction: StoreHandle,
  evidence: EvidenceEnvelope,
  options?: WriteOptions,
): Promise<boolean> {
  const isNew = await saveOnce(transaction, 'evidence', evidence, options);
  if (isNew && enqueue(options) && isRecord(evidence.payload)) {
    await queueMediaTransfer(transaction, evidenceFile(evidence), evidence.createdAt);
  }
  return isNew;
}

export async function saveArtifactIn(
  transaction: StoreHandle,
  artifact: DevelopmentArtifact,
  options?: WriteOptions,
): Promise<boolean> {
  const isNew = await saveOnce(transaction, 'artifacts', artifact, options);
  if (isNew && enqueue(options)) {
    await queueMediaTransfer(transaction, artifactFile(artifact), artifact.createdAt);
  }
  return isNew;
}

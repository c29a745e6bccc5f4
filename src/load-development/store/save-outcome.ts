import { isSameContent } from '../../shared/same-content';
import { assertAcceptedLoadIntegrity } from '../model/accepted-load/accepted-load';
import { canonicalDevelopmentJson, developmentFingerprint, fingerprinted } from '../model/fingerprint';
import type { AcceptedLoad } from '../model/outcome-types';
import type { DevelopmentBatch, DevelopmentBatchAllocation } from '../model/run-types';
import { enqueue, type StoreHandle, type WriteOptions } from './handle';
import { queueCommand } from './outbox';
import { insertRecords, storedPayload, storedRecord } from './record-rows';
import type { WorkflowTemplate } from './record-types';
import { assertOwner, assertPlace, saveOnce, writeNewest } from './write-rules';

export async function saveAcceptedLoadIn(
  transaction: StoreHandle,
  load: AcceptedLoad,
  options?: WriteOptions,
): Promise<void> {
  assertOwner(transaction.accountId, load, 'Accepted load');
  assertAcceptedLoadIntegrity(load);
  await assertLineage(transaction, load);
  const present = await transaction.first(
    `SELECT 1 FROM ld_accepted_loads
      WHERE account_id = ? AND rifle_id = ? AND content_fingerprint = ? AND load_version_id <> ?`,
    [load.accountId, load.rifleId, load.contentFingerprint, load.loadVersionId],
  );
  if (present)
    throw new Error('This accepted load recipe and provenance already exist in the rifle cabinet.');
  const payload = canonicalDevelopmentJson(load);
  const stored = await storedPayload(transaction, 'acceptedLoads', load.loadVersionId);
  if (stored === payload) return;
  if (stored !== null) throw new Error(`Immutable accepted load ${load.loadVersionId} cannot be changed.`);
  await insertRecords(transaction, 'acceptedLoads', [{ record: load, payload }]);
  await queueCommand(transaction, 'acceptedLoads', load, payload, { ...options, isNew: true });
}

/** The load must come of a stored decision on a stored analysis, down to their fingerprints. */
async function assertLineage(transaction: StoreHandle, load: AcceptedLoad): Promise<void> {
  const { provenance } = load;
  const lineage = await transaction.first(
    `SELECT 1 FROM ld_decisions AS decision
      JOIN ld_profiles AS profile ON profile.id = decision.profile_id AND profile.account_id = decision.account_id
      JOIN ld_analyses AS analysis ON analysis.id = decision.analysis_id AND analysis.account_id = decision.account_id
      WHERE decision.account_id = ? AND decision.id = ? AND decision.profile_id = ? AND decision.plan_id = ?
        AND decision.revision_id = ? AND decision.analysis_id = ? AND decision.candidate_id = ?
        AND profile.rifle_id = ? AND analysis.input_fingerprint = ? AND analysis.analysis_fingerprint = ?`,
    [
      load.accountId,
      provenance.decisionId,
      load.rifleProjectileProfileId,
      provenance.planId,
      provenance.revisionId,
      provenance.analysisRunId,
      provenance.candidateId,
      load.rifleId,
      provenance.analysisInputHash,
      provenance.analysisFingerprint,
    ],
  );
  if (!lineage) {
    throw new Error('Accepted load does not match its retained decision, analysis, rifle, and plan lineage.');
  }
}

function assertFingerprint(record: { fingerprint: string }, label: string): void {
  const { fingerprint, ...content } = record;
  if (developmentFingerprint(content) !== fingerprint) throw new Error(`${label} fingerprint is invalid.`);
}

export async function saveDevelopmentBatchIn(
  transaction: StoreHandle,
  batch: DevelopmentBatch,
  options?: WriteOptions,
): Promise<boolean> {
  assertFingerprint(batch, 'Development batch');
  await assertPlace(transaction, 'developmentBatches', batch);
  const stored = await storedRecord(transaction, 'developmentBatches', batch.id);
  if (stored) {
    const members = ['accountId', 'runId', 'testPointId', 'revisionId'] as const;
    if (members.some((member) => stored.record[member] !== batch[member])) {
      throw new Error('A development batch cannot be reassigned.');
    }
  }
  const whole = stored && !enqueue(options) ? joinedBatch(batch, stored.record) : batch;
  if (stored && !holdsConfirmations(whole, stored.record)) {
    throw new Error('Development batch confirmations are append-only and immutable.');
  }
  const { payload, isChanged } = await writeNewest(transaction, 'developmentBatches', whole, stored);
  await queueCommand(transaction, 'developmentBatches', whole, payload, { ...options, isNew: !stored });
  return isChanged;
}

/** The later version, with what was confirmed on either phone. */
function joinedBatch(pulled: DevelopmentBatch, stored: DevelopmentBatch): DevelopmentBatch {
  const [later, earlier] = isEarlierBatch(pulled, stored) ? [stored, pulled] : [pulled, stored];
  const others = earlier.confirmations.filter(
    ({ id }) => !later.confirmations.some((held) => held.id === id),
  );
  if (others.length === 0) return later;
  const { fingerprint, ...content } = later;
  const confirmations = [...others, ...later.confirmations].sort((a, b) =>
    a.loadedAt < b.loadedAt ? -1 : 1,
  );
  return fingerprinted({ ...content, confirmations });
}

function isEarlierBatch(batch: DevelopmentBatch, other: DevelopmentBatch): boolean {
  const holdsMore = (a: DevelopmentBatch, b: DevelopmentBatch) =>
    a.confirmations.length > b.confirmations.length && holdsConfirmations(a, b);
  return holdsMore(other, batch) || (!holdsMore(batch, other) && isEarlier(batch.updatedAt, other.updatedAt));
}

const holdsConfirmations = (batch: DevelopmentBatch, { confirmations }: DevelopmentBatch): boolean =>
  confirmations.every((confirmation) =>
    batch.confirmations.some((held) => isSameContent(held, confirmation)),
  );

const isEarlier = (time: string, than: string): boolean => Date.parse(time) < Date.parse(than);

export async function saveBatchAllocationIn(
  transaction: StoreHandle,
  allocation: DevelopmentBatchAllocation,
  options?: WriteOptions,
): Promise<boolean> {
  assertFingerprint(allocation, 'Development batch allocation');
  return saveOnce(transaction, 'batchAllocations', allocation, options);
}

export async function saveTemplateIn(
  transaction: StoreHandle,
  template: WorkflowTemplate,
  options?: WriteOptions,
): Promise<boolean> {
  await assertPlace(transaction, 'templates', template);
  const stored = await storedRecord(transaction, 'templates', template.id);
  // Two accounts of one phone may take over the same template of the community.
  if (stored) await assertPlace(transaction, 'templates', stored.record);
  if (stored && !enqueue(options) && isEarlierTemplate(template, stored.record)) return false;
  const { payload, isChanged } = await writeNewest(transaction, 'templates', template, stored);
  if (isChanged)
    await queueCommand(transaction, 'templates', template, payload, { ...options, isNew: !stored });
  return isChanged;
}

const isEarlierTemplate = (pulled: WorkflowTemplate, stored: WorkflowTemplate): boolean =>
  pulled.revision < stored.revision ||
  (pulled.revision === stored.revision && isEarlier(pulled.updatedAt, stored.updatedAt));

import { assertAcceptedLoadIntegrity } from '../../model/accepted-load/accepted-load';
import type { AcceptedLoad } from '../../model/records/outcome-types';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import { queueCommand } from '../queue/outbox';
import { isPulled, type StoreHandle, type WriteOptions } from '../tables/handle';
import { insertRecords, storedPayload } from '../tables/record-rows';
import { assertOwner } from './write-rules';

export async function saveAcceptedLoadIn(
  transaction: StoreHandle,
  load: AcceptedLoad,
  options?: WriteOptions,
): Promise<void> {
  assertOwner(transaction.accountId, load, 'Accepted load');
  assertAcceptedLoadIntegrity(load);
  await assertLineage(transaction, load, options);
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

/**
 * The load must come of a stored decision on a stored analysis, down to their fingerprints. Of one that was accepted
 * elsewhere only the decision must be known: the phone that made it has looked at the rest.
 */
async function assertLineage(
  transaction: StoreHandle,
  load: AcceptedLoad,
  options?: WriteOptions,
): Promise<void> {
  const { provenance } = load;
  const lineage = await transaction.first(
    `SELECT 1 FROM ld_decisions AS decision
      JOIN ld_profiles AS profile ON profile.id = decision.profile_id AND profile.account_id = decision.account_id
      JOIN ld_analyses AS analysis ON analysis.id = decision.analysis_id AND analysis.account_id = decision.account_id
      WHERE decision.account_id = ? AND decision.id = ? AND decision.profile_id = ? AND decision.plan_id = ?
        AND decision.revision_id = ? AND decision.analysis_id = ? AND decision.candidate_id = ?
        AND (? OR (profile.rifle_id = ? AND analysis.input_fingerprint = ? AND analysis.analysis_fingerprint = ?))`,
    [
      load.accountId,
      provenance.decisionId,
      load.rifleProjectileProfileId,
      provenance.planId,
      provenance.revisionId,
      provenance.analysisRunId,
      provenance.candidateId,
      Number(isPulled(options)),
      load.rifleId,
      provenance.analysisInputHash,
      provenance.analysisFingerprint,
    ],
  );
  if (!lineage) {
    throw new Error('Accepted load does not match its retained decision, analysis, rifle, and plan lineage.');
  }
}

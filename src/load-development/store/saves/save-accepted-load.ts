/*
 * Stores an accepted load so that its recipe can't change afterwards. A load passes the checks of
 * owner, integrity, lineage and duplicate recipe before it is compared with what is stored under
 * its version id. A new one is inserted and queued for the server, and an equal one is left alone.
 * A differing one is refused unless it was pulled and has the same recipe, in which case it
 * replaces the stored load and the outstanding commands about that are withdrawn.
 */
import { assertAcceptedLoadIntegrity } from '../../model/accepted-load/accepted-load';
import { isSameLoad } from '../../model/accepted-load/same-load';
import type { AcceptedLoad } from '../../model/records/outcome-types';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import { queueCommand } from '../queue/outbox';
import { outstandingIds, withdrawUnsent } from '../queue/outbox-states';
import { isPulled, type StoreHandle, type WriteOptions } from '../tables/handle';
import { insertRecords, replaceRecord, storedRecord } from '../tables/record-rows';
import { assertOwner } from './write-rules';

export async function saveAcceptedLoadIn(
  transaction: StoreHandle,
  load: AcceptedLoad,
  options?: WriteOptions,
): Promise<void> {
  assertOwner(transaction.accountId, load, 'Accepted load');
  assertAcceptedLoadIntegrity(load);
  await assertLineage(transaction, load, options);
  // Looks for the same content under another version id on the same rifle. The load's own id is
  // left out, or else saving it a second time would be refused here instead of reaching the
  // comparison of payloads. Pulled loads have to pass this too.
  const present = await transaction.first(
    `SELECT 1 FROM ld_accepted_loads
      WHERE account_id = ? AND rifle_id = ? AND content_fingerprint = ? AND load_version_id <> ?`,
    [load.accountId, load.rifleId, load.contentFingerprint, load.loadVersionId],
  );
  if (present)
    throw new Error('This accepted load recipe and provenance already exist in the rifle cabinet.');
  // Canonical JSON makes the comparison of texts below a comparison of contents, whatever the
  // order of the members in either object.
  const payload = canonicalDevelopmentJson(load);
  const stored = await storedRecord(transaction, 'acceptedLoads', load.loadVersionId);
  // Saving the same load again writes no row and queues no second command.
  if (stored?.payload === payload) return;
  if (stored) {
    if (isPulled(options)) {
      if (isSameLoad(stored.record, load)) return takeServersWords(transaction, load, payload);
      throw new Error(
        `Another phone has accepted “${load.name}” with another recipe. Each phone keeps its own: compare the two.`,
      );
    }
    throw new Error(`Immutable accepted load ${load.loadVersionId} cannot be changed.`);
  }
  await insertRecords(transaction, 'acceptedLoads', [{ record: load, payload }]);
  await queueCommand(transaction, 'acceptedLoads', load, payload, { ...options, isNew: true });
}

/** The load that reached the server first holds on every phone. Of this one's own the server never hears. */
async function takeServersWords(
  transaction: StoreHandle,
  load: AcceptedLoad,
  payload: string,
): Promise<void> {
  // The row and its commands change in one transaction: a command left in the queue would still
  // carry the words that were just replaced.
  await replaceRecord(transaction, 'acceptedLoads', load, payload);
  await withdrawUnsent(transaction, await outstandingIds(transaction, 'accepted_load', load.loadVersionId));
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
  // The flag is 1 for a pulled load and switches off the comparison of rifle and fingerprints. The
  // joins hold regardless, so a profile and an analysis of the same account must be stored in
  // either case. The values are bound by position: seven for the decision, then the flag, then the
  // three that it can switch off.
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

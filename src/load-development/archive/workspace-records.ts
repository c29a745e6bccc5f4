/*
 * Cuts one workspace out of an account's snapshot, for an archive to hold. The snapshot is first
 * given a full set of lists, then the profile is looked up, then its plans, and the ids of those
 * plans decide which of the plan-bound records come along. The cut is checked last, so what is
 * handed back has passed the archive's own check.
 */
import { COLLECTIONS } from '../kinds/kinds';
import { isWhole } from '../kinds/record-members';
import { normalizeDevelopmentRunEvidenceCollections } from '../model/evidence/run-collections';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { validateDevelopmentArchiveSnapshot } from './archive-check';

/**
 * A run that isn't whole goes on as it stands, so the normaliser never meets one with damaged
 * members.
 */
const completeRun = (run: DevelopmentRun): DevelopmentRun =>
  isWhole('runs', run) ? normalizeDevelopmentRunEvidenceCollections(run) : run;

/** The records of an older archive, with the lists that it doesn't know yet. */
export function normalizeDevelopmentArchiveSnapshot(
  snapshot: LoadDevelopmentSnapshot,
): LoadDevelopmentSnapshot {
  const none = Object.fromEntries(COLLECTIONS.map((name) => [name, []]));
  // Null lists are dropped before the merge; otherwise `runs: null` would be spread over the empty
  // list from `none`.
  const given = Object.fromEntries(Object.entries(snapshot).filter(([, list]) => (list ?? null) !== null));
  const whole = { ...none, ...given } as unknown as LoadDevelopmentSnapshot;
  return { ...whole, runs: Array.isArray(whole.runs) ? whole.runs.map(completeRun) : [] };
}

const NOT_WHOLE =
  'Some records of this workspace are still on their way to this phone, or are damaged. Try again once everything is in step.';

/** All that belongs to one workspace. Earlier archives of it stay behind: each would hold all those before it. */
export function archivedWorkspace(
  given: LoadDevelopmentSnapshot,
  accountId: string,
  workspaceId: string,
): LoadDevelopmentSnapshot {
  const snapshot = normalizeDevelopmentArchiveSnapshot(given);
  const profile = snapshot.profiles.find((each) => each.id === workspaceId && each.accountId === accountId);
  if (!profile) throw new Error('The selected rifle/projectile workspace is not available for export.');
  const isOwn = (record: { accountId: string; rifleProjectileProfileId: string }) =>
    record.accountId === accountId && record.rifleProjectileProfileId === workspaceId;
  const plans = snapshot.plans.filter(isOwn);
  const planIds = new Set(plans.map(({ id }) => id));
  // Goes by plan id alone: a record whose plan didn't pass `isOwn` is left out with that plan.
  const ofPlans = <Item extends { planId: string }>(records: readonly Item[]): Item[] =>
    records.filter(({ planId }) => planIds.has(planId));
  // Accepted loads name their plan inside `provenance`. Templates are taken by account, so they
  // come along whichever workspace is archived.
  const workspace: LoadDevelopmentSnapshot = {
    profiles: [profile],
    plans,
    branches: ofPlans(snapshot.branches),
    revisions: ofPlans(snapshot.revisions),
    safetyAcknowledgements: snapshot.safetyAcknowledgements.filter(isOwn),
    runs: ofPlans(snapshot.runs),
    developmentBatches: ofPlans(snapshot.developmentBatches),
    batchAllocations: ofPlans(snapshot.batchAllocations),
    dispositions: ofPlans(snapshot.dispositions),
    analyses: ofPlans(snapshot.analyses),
    decisions: ofPlans(snapshot.decisions),
    acceptedLoads: snapshot.acceptedLoads.filter(({ provenance }) => planIds.has(provenance.planId)),
    templates: snapshot.templates.filter((template) => template.accountId === accountId),
    evidence: ofPlans(snapshot.evidence),
    evidenceProjections: ofPlans(snapshot.evidenceProjections),
    artifacts: ofPlans(snapshot.artifacts).filter(({ kind }) => kind !== 'portable_archive'),
    audits: ofPlans(snapshot.audits),
  };
  try {
    validateDevelopmentArchiveSnapshot(workspace, accountId, workspaceId);
  } catch (cause) {
    // Whatever the check found, the message is the same; the finding itself stays in `cause`.
    throw new Error(NOT_WHOLE, { cause });
  }
  return workspace;
}

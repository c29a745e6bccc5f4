/*
 * Builds a snapshot in which the records belong together, by taking the same path as an owner:
 * profile, notice, plan, run, shots, loaded batch, analysis, decision and accepted load. Each step
 * takes what the earlier ones gave, so their ids agree without being written down twice. Only the
 * template, the scope and a few ids are fixed values. The smaller fixtures can also be used alone,
 * and archiveOf turns the finished snapshot into an archive.
 */
import { resolveAcceptedLoad } from '../../model/accepted-load/accepted-load';
import { createDevelopmentDecision } from '../../model/analysis/decisions';
import { createDevelopmentEvidenceEnvelope } from '../../model/evidence/envelope';
import {
  appendCapturedRunEvidenceProjection,
  createDevelopmentEvidenceProjection,
} from '../../model/evidence/projection';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import type { DevelopmentArtifact } from '../../model/records/evidence-types';
import type { CanonicalScope, WorkflowTemplate } from '../../model/records/plan-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import {
  confirmDevelopmentReloadBatch,
  createDevelopmentReloadBatches,
  createDevelopmentRunBatchAllocations,
} from '../../model/runs/reload-batches';
import { updateDevelopmentPointResult } from '../../model/runs/runs';
import { analysisWithCandidate } from '../../model/testing/analysis-fixture';
import { createRun, createWorkspace } from '../../model/testing/plan-fixture';
import { importedVelocity, typedShot } from '../../model/testing/shot-fixture';
import { exclusionOf } from '../../model/testing/shot-step';
import { rawObservations } from '../saves/save-run';
import { ACCOUNT } from './account';
import { createReadyBundle } from './ready-plan';

/**
 * 64 hexadecimal digits, the length of a SHA-256, in upper case. Code that compares it with a
 * computed hash has to lower it first, as upload does and as the archive fixture does for its
 * manifest.
 */
export const FILE_HASH = 'A'.repeat(64);

/**
 * The server's ids for the workspace. Its rifleProjectileProfileId is what goes into the paths of
 * requests for files, while the records here carry the profile's own local id.
 */
export const scope: CanonicalScope = {
  ownerUserId: ACCOUNT,
  rifleId: 'rifle',
  projectileDefinitionId: 'projectile',
  rifleProjectileProfileId: 'profile',
  workspaceId: 'workspace',
  projectileDefinitionVersionId: 'projectile-version',
  rifleSetupVersionId: 'setup',
  rifleConfigurationEpochId: 'epoch',
};

/**
 * A personal template that was never published. It carries the account because assertOwner refuses
 * a record of any other; the plan of wholeWorkspace isn't made from it.
 */
export const template: WorkflowTemplate = {
  schemaVersion: 1,
  id: 'template-1',
  accountId: ACCOUNT,
  name: 'Ladder',
  description: '',
  visibility: 'personal',
  publicationStatus: 'not_requested',
  publicationAttestedAt: null,
  serverTemplateVersionId: null,
  publicationId: null,
  serverManaged: false,
  sanitizationWarnings: [],
  revision: 2,
  objective: 'general_precision',
  steps: [],
  createdAt: '2026-05-01T06:00:00.000Z',
  updatedAt: '2026-05-01T06:00:00.000Z',
};

/** A printed plan. */
export const artifactOf = (
  { accountId, rifleProjectileProfileId, planId, revisionId, createdAt }: DevelopmentRun,
  members: Partial<DevelopmentArtifact> = {},
): DevelopmentArtifact => ({
  schemaVersion: 1,
  id: 'plan-file',
  accountId,
  rifleProjectileProfileId,
  planId,
  revisionId,
  runId: null,
  kind: 'plan_pdf',
  safetyNoticeVersion: '1',
  uri: 'file:///plan.pdf',
  fileName: 'plan.pdf',
  sha256: FILE_HASH,
  createdAt,
  metadata: {},
  manifest: {},
  ...members,
});

/**
 * The photo has the same hash as the printed plan of artifactOf, so the two are told apart by
 * record type and id, not by content. Nothing is written at either address.
 */
export const photoOf = (run: DevelopmentRun) =>
  createDevelopmentEvidenceEnvelope({
    run,
    kind: 'target_photo',
    payload: { durableOriginalUri: 'file:///photo.jpg', sourceUri: 'file:///camera.jpg' },
    sourceFingerprint: FILE_HASH,
  });

/** One workspace that the server knows, with a record of every kind. */
export function wholeWorkspace(): LoadDevelopmentSnapshot {
  // The scope is added before anything is derived from the profile. Without it
  // canonicalLoadDevelopmentMediaCandidates would find no files for this workspace, as it passes
  // over profiles that have no canonical scope.
  const profile = { ...createWorkspace(), canonicalScope: scope };
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  const { plan, branch, revision } = createReadyBundle(profile, acknowledgement);
  const planned = createRun({ revision, acknowledgement });
  const [testPoint] = revision.steps[0]!.testPoints;
  const shots = [typedShot(1, 2700), importedVelocity(2, 2710)];
  // Only the first test point gets shots. The result is dated with the run's own creation time,
  // not with the clock. Records below are made from this run and not from the planned one, which
  // has no shots to observe.
  const run = updateDevelopmentPointResult(planned, testPoint!.id, { shots }, planned.createdAt);
  // One batch is enough: the first is confirmed with five rounds, and the same confirmed batch
  // goes into both developmentBatches and the allocations. Others that the run may need are left
  // out of the snapshot.
  const [batch] = createDevelopmentReloadBatches({ revision, run });
  const loaded = confirmDevelopmentReloadBatch({ batch: batch!, actualRoundsLoaded: 5 });
  const analysis = analysisWithCandidate(revision, testPoint!.id);
  // The decision is made on this analysis, and both go into the accepted load further down, so the
  // three have to come from the same revision.
  const decision = createDevelopmentDecision({
    analysis,
    candidateId: 'candidate-1',
    decision: 'selected_for_confirmation',
  });
  // The audit is written out by hand, so it borrows these from the run to lie in the same plan and
  // revision as the rest.
  const { accountId, rifleProjectileProfileId, planId, revisionId, createdAt } = run;
  return {
    profiles: [profile],
    plans: [plan],
    branches: [branch],
    revisions: [revision],
    safetyAcknowledgements: [acknowledgement],
    runs: [run],
    developmentBatches: [loaded],
    batchAllocations: createDevelopmentRunBatchAllocations({ run, batches: [loaded] }),
    dispositions: [exclusionOf(run)],
    analyses: [analysis],
    decisions: [decision],
    acceptedLoads: [resolveAcceptedLoad({ profile, revision, analysis, decision, name: 'Winter load' })],
    templates: [template],
    evidence: [...rawObservations(run), photoOf(run)],
    evidenceProjections: [appendCapturedRunEvidenceProjection(createDevelopmentEvidenceProjection(run), run)],
    artifacts: [artifactOf(run)],
    audits: [
      {
        schemaVersion: 1,
        id: 'audit-1',
        accountId,
        rifleProjectileProfileId,
        planId,
        revisionId,
        analysisRunId: analysis.id,
        analysisFingerprint: analysis.analysisFingerprint,
        inputManifestFingerprint: '',
        status: 'complete',
        title: 'A repeated pattern',
        summary: '',
        claims: [],
        suggestions: [],
        limitations: [],
        modelLabel: '',
        createdAt,
        completedAt: createdAt,
        error: null,
      },
    ],
  };
}

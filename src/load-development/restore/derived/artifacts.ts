/*
 * Builds file records in `cabinet.artifacts` for what the server knows of printed targets and
 * listed files. `deriveArtifacts` goes through the projections first and the references after
 * them, and runs each restore inside `orLeaveOut`, so that one that throws doesn't stop the next.
 * Both restore functions settle the revision that the file belongs to, have `serverFile` build the
 * record and store it under its ID. A target without a plan, or a reference without a content
 * hash, ends in a warning and no record.
 */
import { textOf } from '../../../shared/stored-values';
import { stripHash } from '../../commands/field-checks';
import { revisionOf } from '../../commands/plans/planned-step';
import { findPlan, findRevision, findRun, type ReplayedCabinet } from '../../commands/replayed-cabinet';
import { artifactKind } from '../../commands/runs/artifact-commands';
import { firstTime } from '../../commands/times';
import { stableDevelopmentUuid } from '../../model/values/ids';
import { orLeaveOut } from './leave-out';
import type { Projection, Projections } from './projections';
import { serverFile } from './server-files';

/** A file of the server, as it is listed beside the history. */
export interface ArtifactReference {
  id: string;
  planId: string;
  revisionId: string;
  runId: string | null;
  analysisRunId: string | null;
  /**
   * The server's word for the kind. `artifactKind` has to know it, or the reference is left out.
   */
  kind: string;
  safetyNoticeVersion: string;
  /**
   * With null there is no local record, only a warning.
   */
  contentHash: string | null;
  mimeType: string;
  byteSize: number | null;
  generatedAt: string;
  downloadPath: string | null;
}

/** Printed targets that the server keeps a record of, each by itself. */
export const TARGET_IDENTITIES: readonly string[] = [
  'target_pack',
  'target_assignment',
  'target_print_instance',
  'target_scan',
];

/**
 * The record's file is metadata: its hash is that of the projection's snapshot, and the snapshot
 * itself goes into the manifest.
 */
function restoreTargetIdentity(projection: Projection, cabinet: ReplayedCabinet): void {
  const { entityType, entityId, planId, snapshot, snapshotHash } = projection;
  // Without a plan there is no active revision to fall back on, so the target can't be placed.
  if (planId === null) {
    cabinet.warnings.push(
      `Projected target identity ${entityType}:${entityId} has no plan and remains server-only.`,
    );
    return;
  }
  const { revisions, runs, artifacts } = cabinet;
  const plan = findPlan(cabinet, planId);
  // The revision named in the snapshot wins if the cabinet holds it; otherwise the plan's active
  // revision takes the file.
  const revision =
    revisions.get(textOf(snapshot.revisionId).toLowerCase()) ?? findRevision(cabinet, plan.activeRevisionId);
  // The type is part of the name, so a `target_pack` and a `target_scan` with the same entity ID
  // don't share a record.
  const id = stableDevelopmentUuid(`owner-restore-target-identity|${entityType}|${entityId}`);
  const file = serverFile(revision, cabinet, {
    id,
    runId: runs.get(textOf(snapshot.runId).toLowerCase())?.id ?? null,
    uri: `canonical-owner-snapshot://target-identity/${entityType}/${entityId}`,
    fileName: `canonical-${entityType}-${entityId}.metadata.json`,
    sha256: stripHash(snapshotHash),
    createdAt: firstTime(textOf(snapshot.createdAt), revision.createdAt),
    metadata: { targetIdentityType: entityType, canonicalEntityId: entityId },
    manifest: { canonicalProjection: snapshot, entityType, entityId },
  });
  artifacts.set(id, file);
}

function restoreReference(reference: ArtifactReference, cabinet: ReplayedCabinet): void {
  const { id, planId, revisionId, runId, analysisRunId, contentHash } = reference;
  const local = artifactKind(reference.kind);
  if (!local) throw new Error(`Canonical artifact reference ${id} has no faithful Android artifact kind.`);
  if (contentHash === null) {
    cabinet.warnings.push(
      `Canonical artifact reference ${id} has no retained content hash and was not materialized as a local file record.`,
    );
    return;
  }
  const revision = revisionOf(cabinet, { planId, revisionId }, 'artifact reference');
  // A file without a run passes. One with a run must have the same revision as that run.
  if (runId !== null && findRun(cabinet, runId).revisionId !== revision.id) {
    throw new Error('Canonical artifact reference crossed its run scope.');
  }
  // An analysis that the cabinet doesn't hold gives undefined here, which differs from the
  // revision's ID, so it is refused like one of another revision.
  if (analysisRunId !== null && cabinet.analyses.get(analysisRunId)?.revisionId !== revision.id) {
    throw new Error('Canonical artifact reference crossed its analysis scope.');
  }
  // The record has the local kind and file extension, while the server's own kind, type, size and
  // download path are kept in the metadata.
  const file = serverFile(revision, cabinet, {
    id,
    runId,
    kind: local.kind,
    safetyNoticeVersion: reference.safetyNoticeVersion,
    uri: `canonical-owner-snapshot://artifact/${id}`,
    fileName: `canonical-${reference.kind}-${id}.${local.extension}`,
    sha256: stripHash(contentHash),
    createdAt: reference.generatedAt,
    metadata: {
      canonicalDownloadPath: reference.downloadPath,
      canonicalKind: reference.kind,
      canonicalMimeType: reference.mimeType,
      canonicalByteSize: reference.byteSize,
      canonicalAnalysisRunId: analysisRunId,
    },
    manifest: { canonicalArtifactReference: reference },
  });
  cabinet.artifacts.set(id, file);
}

/** What the server knows of printed targets and keeps in files. The bytes are fetched later, where it has them. */
export function deriveArtifacts(
  cabinet: ReplayedCabinet,
  projections: Projections,
  references: readonly ArtifactReference[],
): void {
  for (const projection of projections.values()) {
    const { entityType, operation } = projection;
    if (!TARGET_IDENTITIES.includes(entityType) || operation === 'deleted') continue;
    orLeaveOut(cabinet, 'A printed target', () => restoreTargetIdentity(projection, cabinet));
  }
  for (const reference of references) {
    // Projections are keyed by type and ID. A file that has a projection of its own isn't made
    // again from the list.
    if (projections.has(`generated_artifact|${reference.id}`)) continue;
    orLeaveOut(cabinet, 'A file', () => restoreReference(reference, cabinet));
  }
}

/*
 * Fills in an artifact record around what the caller gives. Order matters: the defaults stand
 * before the file's own members, so a given kind or runId wins over them. Metadata is merged
 * afterwards, or the file's own would replace the canonicalMetadataOnly mark.
 */
import { placeOf, type ReplayedCabinet } from '../../commands/replayed-cabinet';
import type { DevelopmentArtifact } from '../../model/records/evidence-types';
import type { DevelopmentRevision } from '../../model/records/plan-types';

type Given = Pick<
  DevelopmentArtifact,
  'id' | 'uri' | 'fileName' | 'sha256' | 'createdAt' | 'metadata' | 'manifest'
> &
  Partial<DevelopmentArtifact>;

/** Printed targets, unless it says otherwise: the phone knows of them, and has no file. */
export const serverFile = (
  { id: revisionId, planId, safetyEnvelope }: DevelopmentRevision,
  cabinet: ReplayedCabinet,
  file: Given,
): DevelopmentArtifact => ({
  ...placeOf(cabinet),
  planId,
  revisionId,
  runId: null,
  kind: 'target_pdf',
  safetyNoticeVersion: safetyEnvelope.safetyNoticeVersion || 'canonical-target-identity-metadata',
  ...file,
  metadata: { canonicalMetadataOnly: true, ...file.metadata },
});

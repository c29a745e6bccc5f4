/*
 * Restores the server's generated files as records in the phone's cabinet, without their contents.
 * A command's plan must already be known, then the file's kind decides: a kind with a local name
 * becomes an artifact, while another is noted and passed over so that the rest of the history can
 * still be read. Malformed ids or values throw instead.
 */
import { textOf } from '../../../shared/stored-values';
import type { DevelopmentArtifactKind } from '../../model/records/evidence-types';
import { positiveInteger, record, stripHash, text, uuid } from '../field-checks';
import { revisionOf } from '../plans/planned-step';
import { findPlan, placeOf } from '../replayed-cabinet';
import type { ReadCommand } from '../server-command';
import { firstTime } from '../times';

/** What a file of the server is called here. */
export interface LocalArtifactKind {
  kind: DevelopmentArtifactKind;
  extension: string;
}

/**
 * Keys are `unknown` so that a payload value can be looked up as it comes. Two server kinds share
 * `target_pdf`, so the way back from a local kind isn't unique.
 */
const KINDS: ReadonlyMap<unknown, LocalArtifactKind> = new Map([
  ['plan_pdf', { kind: 'plan_pdf', extension: 'pdf' }],
  ['target_pack_pdf', { kind: 'target_pdf', extension: 'pdf' }],
  ['labels_pdf', { kind: 'target_pdf', extension: 'pdf' }],
  ['range_pack_pdf', { kind: 'source_form', extension: 'pdf' }],
  ['results_pdf', { kind: 'results_pdf', extension: 'pdf' }],
  ['ai_audit_pdf', { kind: 'ai_audit_pdf', extension: 'pdf' }],
  ['csv', { kind: 'results_csv', extension: 'csv' }],
  ['xlsx', { kind: 'results_xlsx', extension: 'xlsx' }],
  ['portable_archive', { kind: 'portable_archive', extension: 'zip' }],
]);

/** Undefined for a kind that the phone has no word for. */
export const artifactKind = (serverKind: unknown): LocalArtifactKind | undefined => KINDS.get(serverKind);

/** A file that only the server has: the phone knows of it, and may fetch it. */
export const registerGeneratedArtifact: ReadCommand = {
  type: 'register_generated_artifact',
  replay(payload, cabinet, occurredAt) {
    const { planId, mimeType, byteSize, rendererVersion, sourceReferences } = payload;
    // Comes before the look at the kind, so an unknown plan throws even for a file that would be
    // passed over.
    findPlan(cabinet, planId);
    const artifact = record(payload.artifact, 'Canonical generated artifact');
    const serverKind = textOf(artifact.kind);
    const local = artifactKind(serverKind);
    if (!local) {
      // The set holds each kind once, while the warnings get an entry for every such file.
      cabinet.ignored.add(`register_generated_artifact:${serverKind}`);
      cabinet.warnings.push(
        `Canonical artifact kind ${serverKind} has no faithful Android artifact kind and remains server-only.`,
      );
      return;
    }
    const revision = revisionOf(cabinet, { planId, revisionId: artifact.revisionId }, 'generated artifact');
    const id = uuid(artifact.id, 'Canonical generated artifact ID');
    // The record is complete before `set` runs, so a value that fails its check leaves no
    // half-made artifact. The server's kind survives in the manifest and in the file name:
    // `plan_pdf` gives `canonical-plan_pdf-<id>.pdf`, since underscores are kept.
    cabinet.artifacts.set(id, {
      ...placeOf(cabinet),
      id,
      planId: revision.planId,
      revisionId: revision.id,
      runId: null,
      kind: local.kind,
      safetyNoticeVersion: text(artifact.safetyNoticeVersion, 'Canonical artifact safety version'),
      uri: `canonical-owner-snapshot://generated-artifact/${id}`,
      fileName: `canonical-${serverKind.replace(/[^\w-]+/g, '-')}-${id}.${local.extension}`,
      sha256: stripHash(text(artifact.contentHash, 'Canonical artifact content hash')),
      createdAt: firstTime(textOf(artifact.generatedAt), occurredAt),
      metadata: {
        canonicalMetadataOnly: true,
        mimeType: text(mimeType, 'Canonical artifact MIME type'),
        byteSize: positiveInteger(byteSize, 'Canonical artifact byte size', true),
        rendererVersion: text(rendererVersion, 'Canonical artifact renderer'),
      },
      manifest: { canonicalArtifact: artifact, sourceReferences },
    });
  },
};

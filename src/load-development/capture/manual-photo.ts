import { createDevelopmentEvidenceEnvelope } from '../model/evidence/envelope';
import type { EvidenceEnvelope } from '../model/records/evidence-types';
import { isOfRun } from '../model/records/run-scope';
import type { DevelopmentPointResult, DevelopmentRun } from '../model/records/run-types';
import { type Instant, isoTime } from '../model/values/creation';

/** Said where targets are printed, and where their photos are kept: nothing measures those. */
export const HOW_GROUPS_GET_IN =
  'After the shots, measure each group on the paper, and enter it at its test point under RESULTS. Photos are kept to look at: nothing is measured on them.';

/** A run that a photo can be for. */
export interface PhotoOption {
  run: DevelopmentRun;
}

/** What the owner chose; null until both are clear. */
export function findManualTargetPhotoResult(
  options: readonly PhotoOption[],
  runId: string,
  testPointId: string,
): { run: DevelopmentRun; result: DevelopmentPointResult } | null {
  const run = options.find((option) => option.run.id === runId)?.run;
  const result = run?.results.find((each) => each.testPointId === testPointId);
  return run && result ? { run, result } : null;
}

interface ManualPhoto {
  run: DevelopmentRun;
  result: DevelopmentPointResult;
  sourceUri: string;
  durableOriginalUri: string;
  sourceSha256: string;
  capturedAt: Instant;
  importedAt?: Instant;
}

/** The photo of a target without a code: only its owner says where it belongs, and nothing of it is measured. */
export function createResultsManualTargetPhotoEnvelope(photo: ManualPhoto): EvidenceEnvelope {
  const { run, result, sourceUri, durableOriginalUri, sourceSha256 } = photo;
  const { id, testPointId, testPointLabel } = result;
  if (!run.results.some((each) => each.id === id && each.testPointId === testPointId)) {
    throw new Error('Manual target photo test point is not part of the selected exact run.');
  }
  const importedAt = isoTime(photo.importedAt);
  return createDevelopmentEvidenceEnvelope({
    run,
    kind: 'manual_attachment',
    sourceFingerprint: sourceSha256,
    createdAt: importedAt,
    payload: {
      lane: 'manual_attachment',
      mediaKind: 'photo',
      runId: run.id,
      testPointId,
      testPointLabel,
      assignmentId: null,
      printInstanceId: null,
      scannedQrPayload: null,
      sourceUri,
      durableOriginalUri,
      sourceSha256,
      capturedAt: isoTime(photo.capturedAt),
      importedAt,
      review: 'record_only',
    },
  });
}

/** Says that a photo isn't wanted with its run any more. */
export const createPhotoRemoval = (run: DevelopmentRun, { id }: EvidenceEnvelope): EvidenceEnvelope =>
  createDevelopmentEvidenceEnvelope({
    run,
    kind: 'manual_attachment',
    payload: { lane: 'photo_removal', supersedesEvidenceId: id },
  });

export interface SavedTargetPhoto {
  evidence: EvidenceEnvelope;
  label: string;
}

/** The photos of a run's targets, with a code or without. */
export function savedTargetPhotos(
  evidence: readonly EvidenceEnvelope[],
  run: DevelopmentRun,
  nameOf: (result: DevelopmentPointResult) => string,
): SavedTargetPhoto[] {
  const removed = new Set(
    evidence.flatMap(({ payload }) => (payload.lane === 'photo_removal' ? payload.supersedesEvidenceId : [])),
  );
  return evidence.flatMap((each) => {
    const { kind, payload } = each;
    const isPhoto =
      kind === 'target_photo' || (kind === 'manual_attachment' && payload.mediaKind === 'photo');
    const at = run.results.findIndex(({ testPointId }) => testPointId === payload.testPointId);
    if (!isPhoto || at < 0 || !isOfRun(run, each) || removed.has(each.id)) return [];
    const linked = kind === 'target_photo' ? 'QR linked' : 'unlinked';
    const label = `Point ${at + 1} · ${nameOf(run.results[at]!)} · ${linked} · record only`;
    return { evidence: each, label };
  });
}

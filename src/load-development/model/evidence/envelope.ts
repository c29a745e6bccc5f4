/*
 * Builds the record that ties a structured payload to one run. The payload is checked first; then
 * the run's scope, a new id, a time and the defaults are put around it.
 */
import { isRecord } from '../../../shared/stored-values';
import type { EvidenceEnvelope, EvidenceKind, EvidenceReviewStatus } from '../records/evidence-types';
import { scopeOfRun } from '../records/run-scope';
import type { DevelopmentRun } from '../records/run-types';
import { type Instant, isoTime } from '../values/creation';
import { developmentFingerprint, immutableDevelopmentSnapshot } from '../values/fingerprint';
import { createDevelopmentId, type RandomSource } from '../values/ids';

export function createDevelopmentEvidenceEnvelope(evidence: {
  run: DevelopmentRun;
  kind: EvidenceKind;
  payload: Readonly<Record<string, unknown>>;
  /**
   * An empty string counts as none given, just like null, and the fingerprint of the payload takes
   * its place. The review status falls back only on null or undefined.
   */
  sourceFingerprint?: string | null;
  reviewStatus?: EvidenceReviewStatus;
  createdAt?: Instant;
  randomSource?: RandomSource;
}): EvidenceEnvelope {
  const { run, payload } = evidence;
  if (!isRecord(payload)) throw new Error('Development evidence payload must be a structured record.');
  return immutableDevelopmentSnapshot({
    schemaVersion: 1,
    id: createDevelopmentId('evidence', evidence.randomSource),
    ...scopeOfRun(run),
    kind: evidence.kind,
    sourceFingerprint: evidence.sourceFingerprint || developmentFingerprint(payload),
    reviewStatus: evidence.reviewStatus ?? 'record_only',
    payload,
    createdAt: isoTime(evidence.createdAt),
  });
}

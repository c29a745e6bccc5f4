/*
 * Finishes the review of a target photo and makes a frozen record of it. Group and eligibility are
 * worked out afresh from the original, the draft and the shot's conditions; a calibration
 * candidate with blockers is refused at that point. What was confirmed is then stored beside the
 * result, a fingerprint is taken of the whole, and the snapshot is made last.
 */
import {
  immutableSnapshot,
  recordFingerprint,
  requireIso,
  requireText,
} from '../../../shared/record-integrity';
import type { TargetPhotoOriginal } from '../photo-original';
import type { TargetPhotoReviewDraft } from '../review/draft';
import type { TargetPhotoGroup } from './group';
import {
  buildTargetPhotoReviewViewModel,
  type ShotConditions,
  type TargetPhotoEligibility,
} from './view-model';

/**
 * A calibration candidate must be eligible when it is finalised; "record_only" is accepted with
 * blockers as well.
 */
export type EvidenceUse = 'record_only' | 'calibration_candidate';
export type EvidenceConfidence = 'low' | 'medium' | 'high';

/** A finished review. It never changes: another look at the photo makes another one. */
export interface TargetPhotoEvidence {
  schemaVersion: 1;
  id: string;
  photoId: string;
  /**
   * Carried over from the original photo's record, unlike recordFingerprint below, which belongs
   * to this evidence.
   */
  originalFingerprint: string;
  targetId: string;
  templateChecksum: string;
  shotEventIds: readonly string[];
  finalizedAt: string;
  evidenceUse: EvidenceUse;
  confidence: EvidenceConfidence;
  /**
   * The confirmed inputs stay with the result, so that a later reader such as knownGroup can judge
   * the print scale again.
   */
  annotations: Pick<
    TargetPhotoReviewDraft,
    | 'orientation'
    | 'fiducials'
    | 'printScale'
    | 'confirmedAimPoint'
    | 'confirmedShotMarkers'
    | 'manualGroupMeasurement'
    | 'aiProposals'
  > & { sourceProposalIds: readonly string[] };
  /**
   * Null if there is neither a measurement on the paper nor a group that could be measured from
   * the marks.
   */
  group: TargetPhotoGroup | null;
  eligibility: TargetPhotoEligibility;
  recordFingerprint: string;
}

/**
 * Extends the shot's conditions so that the whole input can be passed on as the shot to be judged.
 */
interface EvidenceInput extends ShotConditions {
  id: string;
  finalizedAt: string;
  evidenceUse: EvidenceUse;
  confidence?: EvidenceConfidence;
  original: TargetPhotoOriginal;
  review: TargetPhotoReviewDraft;
}

export function finalizeTargetPhotoEvidence(input: EvidenceInput): TargetPhotoEvidence {
  const { original, review, evidenceUse, confidence = 'medium' } = input;
  const { group, eligibility } = buildTargetPhotoReviewViewModel(original, review, input);
  // Blockers stop nothing but a calibration candidate. The message lists them in the order in
  // which the view model checks them.
  if (evidenceUse === 'calibration_candidate' && !eligibility.calibrationEligible) {
    const blockers = eligibility.blockers.join(', ');
    throw new Error(`Photo is record-only; calibration is blocked by: ${blockers}.`);
  }
  // Built without its fingerprint first, since a fingerprint can't cover itself. A field added
  // here becomes part of what is fingerprinted.
  const evidence = {
    schemaVersion: 1 as const,
    id: requireText(input.id, 'Target-photo evidence ID'),
    photoId: original.id,
    originalFingerprint: original.recordFingerprint,
    targetId: original.target.targetId,
    templateChecksum: original.target.templateChecksum,
    shotEventIds: original.shotEventIds,
    finalizedAt: requireIso(input.finalizedAt, 'Target-photo evidence finalized at'),
    evidenceUse,
    confidence,
    annotations: {
      orientation: review.orientation,
      fiducials: review.fiducials,
      printScale: review.printScale,
      confirmedAimPoint: review.confirmedAimPoint,
      confirmedShotMarkers: review.confirmedShotMarkers,
      manualGroupMeasurement: review.manualGroupMeasurement,
      aiProposals: review.aiProposals,
      sourceProposalIds: review.aiProposals.map(({ id }) => id),
    },
    group,
    eligibility,
  };
  return immutableSnapshot(
    { ...evidence, recordFingerprint: recordFingerprint(evidence) },
    'Target-photo evidence',
  );
}

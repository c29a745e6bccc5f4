import type { TargetPhotoEvidence } from '../evidence/evidence';
import type { TargetPhotoOriginal } from '../photo-original';
import type { TargetPhotoReviewDraft } from '../review/draft';
import type { TargetLink } from '../target-link';

/** A stored record that failed its checks, as it was found. */
export interface TargetPhotoQuarantineEntry {
  reason: string;
  value: unknown;
}

/** The account's printed sheets, their photos, and what was measured in them. */
export interface TargetPhotoWorkspace {
  schemaVersion: 1;
  /** The one printed last stands at the end. */
  printedTargets: readonly TargetLink[];
  originals: readonly TargetPhotoOriginal[];
  drafts: readonly TargetPhotoReviewDraft[];
  evidenceRecords: readonly TargetPhotoEvidence[];
  legacyUnmigrated: readonly TargetPhotoQuarantineEntry[];
}

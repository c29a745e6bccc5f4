import type { FieldsByMember } from '../../../document/items/fields';
import type { FieldTimes } from '../../../document/items/kinds';
import { immutableSnapshot, requireIso, requireText } from '../../../shared/record-integrity';
import { isSameContent } from '../../../shared/same-content';
import type { CornerMark, PhotoRotation, PixelPoint } from '../homography';
import type { TargetPhotoAiProposal } from './ai-proposal';
import type { Boundary } from './points';

interface Confirmation {
  confirmedByUser: true;
  confirmedAt: string;
}

export interface PhotoOrientation extends Confirmation {
  topConfirmed: true;
  rotationDeg: PhotoRotation;
  mirrored: boolean;
}

export interface ConfirmedFiducial extends CornerMark, Confirmation {
  sourceProposalId: string | null;
}

/** The two scale bars of the sheet, as they measure on the paper. */
export interface PrintScaleConfirmation extends Confirmation {
  nominalHorizontalMm: 100;
  nominalVerticalMm: 100;
  measuredHorizontalMm: number;
  measuredVerticalMm: number;
  toleranceMm: number;
}

export interface ConfirmedPhotoPoint extends Confirmation {
  pixel: PixelPoint;
  sourceProposalId: string | null;
  sourceProposalPointId: string | null;
}

export interface ConfirmedShotMarker extends ConfirmedPhotoPoint {
  id: string;
}

export interface GroupMeasurement {
  shotCount: number;
  /** From the aim point on the paper. */
  centre: { horizontalRightMm: number; verticalHighMm: number } | null;
  extremeSpreadMm: number | null;
  meanRadiusMm: number | null;
}

/** A group measured on the paper itself. */
export interface ManualGroupMeasurement extends GroupMeasurement, Confirmation {
  method: 'manual_physical';
}

/** What the user has confirmed on a photo so far. */
export interface TargetPhotoReviewDraft {
  schemaVersion: 1;
  id: string;
  photoId: string;
  orientation: PhotoOrientation | null;
  fiducials: readonly ConfirmedFiducial[];
  printScale: PrintScaleConfirmation | null;
  aiProposals: readonly TargetPhotoAiProposal[];
  confirmedBoundaryPx: Boundary | null;
  confirmedAimPoint: ConfirmedPhotoPoint | null;
  confirmedShotMarkers: readonly ConfirmedShotMarker[];
  manualGroupMeasurement: ManualGroupMeasurement | null;
  updatedAt: string;
  fieldTimes?: FieldTimes;
}

/** Each thing is confirmed by itself. */
export const REVIEW_FIELDS: FieldsByMember = {};

export function createTargetPhotoReviewDraft({
  id,
  photoId,
  createdAt,
}: {
  id: string;
  photoId: string;
  createdAt: string;
}): TargetPhotoReviewDraft {
  const updatedAt = requireIso(createdAt, 'Target-photo review created at');
  return immutableSnapshot(
    {
      schemaVersion: 1,
      id: requireText(id, 'Target-photo review ID'),
      photoId: requireText(photoId, 'Target photo ID'),
      orientation: null,
      fiducials: [],
      printScale: null,
      aiProposals: [],
      confirmedBoundaryPx: null,
      confirmedAimPoint: null,
      confirmedShotMarkers: [],
      manualGroupMeasurement: null,
      updatedAt,
    },
    'Target-photo review draft',
  );
}

/** Nothing is confirmed in it. */
export const isUntouched = (draft: TargetPhotoReviewDraft): boolean =>
  isSameContent(draft, createTargetPhotoReviewDraft({ ...draft, createdAt: draft.updatedAt }));

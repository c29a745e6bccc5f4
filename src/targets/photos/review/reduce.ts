import { immutableSnapshot, requireFinite, requireIso, requireText } from '../../../shared/record-integrity';
import type { FiducialCorner } from '../../calibration/geometry';
import type { PhotoRotation, PixelPoint } from '../homography';
import { readAiProposal, type TargetPhotoAiProposal } from './ai-proposal';
import type { ConfirmedPhotoPoint, GroupMeasurement, TargetPhotoReviewDraft } from './draft';
import { type Boundary, readBoundary, readCorner, readPixel, readTextOrNull } from './points';

export const DEFAULT_PRINT_SCALE_TOLERANCE_MM = 1;
const WIDEST_TOLERANCE_MM = 10;
const ROTATIONS: readonly PhotoRotation[] = [0, 90, 180, 270];

/** Where a confirmed point was taken from, when a detector had proposed it. */
interface PointSource {
  sourceProposalId?: string | null;
  sourceProposalPointId?: string | null;
}

interface ActionFields {
  confirm_orientation: { rotationDeg: PhotoRotation; mirrored?: boolean };
  clear_orientation: object;
  set_fiducial: { corner: FiducialCorner; pixel: PixelPoint } & Pick<PointSource, 'sourceProposalId'>;
  confirm_print_scale: {
    measuredHorizontalMm: number;
    measuredVerticalMm: number;
    toleranceMm?: number | null;
  };
  clear_print_scale: object;
  add_ai_proposal: { proposal: TargetPhotoAiProposal };
  confirm_boundary: { points: Boundary };
  confirm_aim_point: { pixel: PixelPoint } & PointSource;
  add_shot_marker: { id: string; pixel: PixelPoint } & PointSource;
  move_shot_marker: { id: string; pixel: PixelPoint };
  remove_shot_marker: { id: string };
  set_manual_group: { measurement: Omit<GroupMeasurement, 'centre'> & Partial<GroupMeasurement> };
  clear_manual_group: object;
}

type ActionType = keyof ActionFields;

/** One thing that the user confirms, corrects or takes back. */
export type ReviewStep = { [Type in ActionType]: { type: Type } & ActionFields[Type] }[ActionType];
export type TargetPhotoReviewAction = ReviewStep & { at: string };

/** What each step changes in the draft. */
type Effects = {
  readonly [Type in ActionType]: (
    draft: TargetPhotoReviewDraft,
    fields: ActionFields[Type],
    confirmation: { confirmedByUser: true; confirmedAt: string },
  ) => Partial<TargetPhotoReviewDraft>;
};

const EFFECTS: Effects = {
  confirm_orientation(_, { rotationDeg, mirrored }, confirmation) {
    if (!ROTATIONS.includes(rotationDeg)) {
      throw new Error('Photo rotation must be 0, 90, 180 or 270 degrees.');
    }
    return {
      orientation: { topConfirmed: true, rotationDeg, mirrored: mirrored === true, ...confirmation },
    };
  },

  clear_orientation: () => ({ orientation: null }),

  set_fiducial({ fiducials }, { corner, pixel, sourceProposalId }, confirmation) {
    const fiducial = {
      corner: readCorner(corner),
      pixel: readPixel(pixel, `${corner} fiducial`),
      ...confirmation,
      sourceProposalId: readTextOrNull(sourceProposalId, 'Source proposal ID'),
    };
    return { fiducials: [...fiducials.filter((other) => other.corner !== corner), fiducial] };
  },

  confirm_print_scale(_, fields, confirmation) {
    const measuredHorizontalMm = requireFinite(
      fields.measuredHorizontalMm,
      'Measured horizontal print scale',
    );
    const measuredVerticalMm = requireFinite(fields.measuredVerticalMm, 'Measured vertical print scale');
    const toleranceMm = requireFinite(
      fields.toleranceMm ?? DEFAULT_PRINT_SCALE_TOLERANCE_MM,
      'Print-scale tolerance',
    );
    if (measuredHorizontalMm <= 0 || measuredVerticalMm <= 0) {
      throw new Error('Measured print scales must be positive.');
    }
    if (toleranceMm <= 0 || toleranceMm > WIDEST_TOLERANCE_MM) {
      throw new Error('Print-scale tolerance must be greater than 0 and no more than 10 mm.');
    }
    return {
      printScale: {
        nominalHorizontalMm: 100,
        nominalVerticalMm: 100,
        measuredHorizontalMm,
        measuredVerticalMm,
        toleranceMm,
        ...confirmation,
      },
    };
  },

  clear_print_scale: () => ({ printScale: null }),

  add_ai_proposal({ aiProposals }, { proposal }) {
    if (aiProposals.some(({ id }) => id === proposal.id)) {
      throw new Error(`AI proposal ${proposal.id} already exists.`);
    }
    return { aiProposals: [...aiProposals, readAiProposal(proposal)] };
  },

  confirm_boundary: (_, { points }) => ({
    confirmedBoundaryPx: readBoundary(points, 'Confirmed target boundary'),
  }),

  confirm_aim_point: (_, fields, confirmation) => ({
    confirmedAimPoint: confirmedPoint(fields, confirmation),
  }),

  add_shot_marker({ confirmedShotMarkers }, fields, confirmation) {
    const id = requireText(fields.id, 'Confirmed shot marker ID');
    if (confirmedShotMarkers.some((marker) => marker.id === id)) {
      throw new Error(`Confirmed shot marker ${id} already exists.`);
    }
    return {
      confirmedShotMarkers: [...confirmedShotMarkers, { id, ...confirmedPoint(fields, confirmation) }],
    };
  },

  move_shot_marker(draft, { id, pixel }, { confirmedAt }) {
    requireMarker(draft, id);
    const moved = { pixel: readPixel(pixel, 'Moved shot marker'), confirmedAt };
    return {
      confirmedShotMarkers: draft.confirmedShotMarkers.map((marker) =>
        marker.id === id ? { ...marker, ...moved } : marker,
      ),
    };
  },

  remove_shot_marker(draft, { id }) {
    requireMarker(draft, id);
    return { confirmedShotMarkers: draft.confirmedShotMarkers.filter((marker) => marker.id !== id) };
  },

  set_manual_group: (_, { measurement }, confirmation) => ({
    manualGroupMeasurement: { method: 'manual_physical', ...readMeasurement(measurement), ...confirmation },
  }),

  clear_manual_group: () => ({ manualGroupMeasurement: null }),
};

/** The draft after one step. A step that is refused leaves no draft at all. */
export function reduceTargetPhotoReview(
  draft: TargetPhotoReviewDraft,
  action: TargetPhotoReviewAction,
): TargetPhotoReviewDraft {
  const at = requireIso(action.at, 'Target-photo review action time');
  if (!Object.hasOwn(EFFECTS, action.type)) {
    throw new Error(`Unsupported target-photo action: ${action.type}`);
  }
  const effect = EFFECTS[action.type] as Effects[ActionType];
  const changes = effect(draft, action as never, { confirmedByUser: true, confirmedAt: at });
  return immutableSnapshot({ ...draft, ...changes, updatedAt: at }, 'Target-photo review draft');
}

const confirmedPoint = (
  { pixel, sourceProposalId, sourceProposalPointId }: { pixel: PixelPoint } & PointSource,
  confirmation: Pick<ConfirmedPhotoPoint, 'confirmedByUser' | 'confirmedAt'>,
): ConfirmedPhotoPoint => ({
  pixel: readPixel(pixel, 'Confirmed point'),
  ...confirmation,
  sourceProposalId: readTextOrNull(sourceProposalId, 'Source proposal ID'),
  sourceProposalPointId: readTextOrNull(sourceProposalPointId, 'Source proposal point ID'),
});

function requireMarker({ confirmedShotMarkers }: TargetPhotoReviewDraft, id: string): void {
  if (confirmedShotMarkers.some((marker) => marker.id === id)) return;
  throw new Error(`Confirmed shot marker ${id} was not found.`);
}

function readMeasurement(given: ActionFields['set_manual_group']['measurement']): GroupMeasurement {
  const shotCount = requireFinite(given.shotCount, 'Manual group shot count');
  if (!Number.isInteger(shotCount) || shotCount < 1) {
    throw new Error('Manual group shot count must be a positive integer.');
  }
  const centre = given.centre
    ? {
        horizontalRightMm: requireFinite(given.centre.horizontalRightMm, 'Manual group horizontal centre'),
        verticalHighMm: requireFinite(given.centre.verticalHighMm, 'Manual group vertical centre'),
      }
    : null;
  const extremeSpreadMm = sizeOrNull(given.extremeSpreadMm, 'Manual group extreme spread');
  const meanRadiusMm = sizeOrNull(given.meanRadiusMm, 'Manual group mean radius');
  if ((extremeSpreadMm ?? 0) < 0 || (meanRadiusMm ?? 0) < 0) {
    throw new Error('Manual group-size values cannot be negative.');
  }
  if (!centre && extremeSpreadMm === null && meanRadiusMm === null) {
    throw new Error('Manual group evidence needs a centre or a physical group-size measurement.');
  }
  return { shotCount, centre, extremeSpreadMm, meanRadiusMm };
}

const sizeOrNull = (value: number | null, label: string): number | null =>
  value === null ? null : requireFinite(value, label);

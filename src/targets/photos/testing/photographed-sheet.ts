/*
 * Builds one photographed sheet and what a review makes of it, for tests. The default shot gives
 * its ids to the photo, the photo's id ties the review to it, and the evidence is made of both.
 * Marks are given in millimetres on the paper and turned into pixels of the photo. Times share one
 * day and differ by the minute, so that import, review steps and evidence follow each other.
 * Minutes must stay below 60, as they are written into the time without a carry.
 */
import { createDefaultEnvironment } from '../../../ballistics/environment/environment';
import { calculateBallistics } from '../../../ballistics/firing-solution';
import { exampleLoad, exampleRifle } from '../../../ballistics/testing/firing-solution-examples';
import type { PrintableTargetMode } from '../../calibration/printable-target';
import type { TargetPaperSize } from '../../page-specs';
import { type EvidenceUse, finalizeTargetPhotoEvidence } from '../evidence/evidence';
import type { ShotConditions } from '../evidence/view-model';
import type { PixelPoint } from '../homography';
import { createTargetPhotoOriginal, type TargetPhotoOriginal } from '../photo-original';
import type { PhotographedShot } from '../photographed-shot';
import { qrResolutionFromLookup, resolveTargetQrPayload } from '../qr-resolution';
import type { TargetPhotoAiProposal } from '../review/ai-proposal';
import { createTargetPhotoReviewDraft, type TargetPhotoReviewDraft } from '../review/draft';
import { type ReviewStep, reduceTargetPhotoReview } from '../review/reduce';
import { createTargetPhotoTargetLink } from '../target-link';
import { normalizeTargetPhotoWorkspaceState } from '../workspace/restore';
import type { TargetPhotoWorkspace } from '../workspace/workspace';

/** A time on the day of the photo. */
export const at = (minute: number) => `2026-05-01T09:${String(minute).padStart(2, '0')}:00.000Z`;

/**
 * The distance stands here twice, as the target's and as the calculation's, and both must stay 100
 * m to describe the same shot. Its use at 08:00 comes before the photo, whose minutes count from
 * 09:00.
 */
export const shot: PhotographedShot = {
  id: 'shot-1',
  usedAt: '2026-05-01T08:00:00.000Z',
  evidenceRole: 'calibration_fit',
  targetId: 'QNT-0123456789AB',
  target: { distanceM: 100 },
  snapshot: {
    rifle: { id: 'rifle-1', name: 'Range rifle', clickUnit: 'moa', clickValue: 0.25 },
    load: { id: 'load-1', name: 'Match load' },
    calculation: calculateBallistics(exampleRifle, exampleLoad, {
      ...createDefaultEnvironment(),
      targetDistanceM: 100,
    }),
  },
  actualInitialDial: { elevationClicks: 0, windClicks: 0, scopeTrackingScale: 1 },
};

/** A sheet, photographed from straight above at ten pixels a millimetre of A4 paper. */
export function photoOf(
  { id: shotEventId, targetId }: Pick<PhotographedShot, 'id' | 'targetId'> = shot,
  id = 'photo-1',
  mode: PrintableTargetMode = 'zero-group',
  paperSize: TargetPaperSize = 'a4',
  codePlace?: PixelPoint,
): TargetPhotoOriginal {
  // The sheet is looked up by its own code among itself alone, so the photo carries a resolution
  // that came from a lookup.
  const target = createTargetPhotoTargetLink({ targetId, mode, paperSize });
  const lookup = resolveTargetQrPayload(target.qrPayload, [target]);
  // Only a resolved lookup can be turned into a resolution below; the check also narrows the type.
  if (lookup.status !== 'resolved') throw new Error('The sheet does not know its own code.');
  // A4 is 210 by 297 mm, which at ten pixels each gives 2100 by 2970. Another paper size changes
  // the link but not these pixels.
  return createTargetPhotoOriginal({
    id,
    originalUri: `file:///documents/target-photos/${id}.jpg`,
    sourceSha256: 'a'.repeat(64),
    pixelWidth: 2100,
    pixelHeight: 2970,
    codePlace,
    capturedAt: at(0),
    importedAt: at(1),
    target,
    targetResolution: qrResolutionFromLookup(lookup, at(1)),
    shotEventLinks: [{ shotEventId, targetId }],
  });
}

/**
 * Counts from the sheet's top left corner, with y growing downwards: the hole at (105, 150) is
 * pixel (1050, 1500), 5 mm above the aim at (100, 155).
 */
export const mm = (x: number, y: number): PixelPoint => ({ x: 10 * x, y: 10 * y });

/**
 * Each mark lies 9 mm from two edges of A4: 210 - 9 = 201 and 297 - 9 = 288. The order runs
 * clockwise, and tests take the steps apart by position.
 */
export const CORNER_STEPS: readonly ReviewStep[] = [
  { type: 'set_fiducial', corner: 'top-left', pixel: mm(9, 9) },
  { type: 'set_fiducial', corner: 'top-right', pixel: mm(201, 9) },
  { type: 'set_fiducial', corner: 'bottom-right', pixel: mm(201, 288) },
  { type: 'set_fiducial', corner: 'bottom-left', pixel: mm(9, 288) },
];

/** Where the photo shows the middle of the sheet's code. */
export const CODE = mm(186, 22);

/**
 * The ids count from hole-0 in every call, so the steps of two calls share ids.
 */
export const holes = (...places: readonly (readonly [x: number, y: number])[]): ReviewStep[] =>
  places.map(([x, y], i) => ({ type: 'add_shot_marker', id: `hole-${i}`, pixel: mm(x, y) }));

/** The middle one of the sheet's dots. */
export const AIM = mm(100, 155);

/** Everything that a review of one shot 5 mm high and 5 mm right takes. */
export const REVIEW_STEPS: readonly ReviewStep[] = [
  { type: 'confirm_orientation', rotationDeg: 0 },
  ...CORNER_STEPS,
  { type: 'confirm_print_scale', measuredHorizontalMm: 100, measuredVerticalMm: 100 },
  { type: 'confirm_aim_point', pixel: AIM },
  { type: 'add_shot_marker', id: 'hole-1', pixel: mm(105, 150) },
];

/** A detector that saw nothing. */
export const PROPOSAL: TargetPhotoAiProposal = {
  id: 'seen-1',
  proposedAt: at(0),
  method: 'local_detector',
  modelVersion: '1',
  targetBoundaryPx: null,
  aimPoint: null,
  fiducials: [],
  shotMarkers: [],
};

/** A review after these steps, a minute each. */
export function review(
  steps: readonly ReviewStep[] = REVIEW_STEPS,
  { id = 'review-1', photoId = 'photo-1' } = {},
): TargetPhotoReviewDraft {
  // The draft begins in the minute of the photo's import, and its first step follows a minute
  // later.
  const begun = createTargetPhotoReviewDraft({ id, photoId, createdAt: at(1) });
  // The eight default steps run from minute 2 to minute 9, well before the evidence at minute 40.
  return steps.reduce((draft, step, i) => reduceTargetPhotoReview(draft, { ...step, at: at(2 + i) }), begun);
}

export const conditions: ShotConditions = {
  distanceM: shot.target.distanceM,
  clickSettings: { ...shot.snapshot.rifle, ...shot.actualInitialDial },
};

/**
 * The default review takes over the id of the given photo; a draft that is passed in has to name
 * that photo itself. The cast keeps the use open to its other values.
 */
export const evidenceOf = (
  original = photoOf(),
  {
    draft = review(undefined, { photoId: original.id }),
    evidenceUse = 'calibration_candidate' as EvidenceUse,
    id = 'evidence-1',
  } = {},
) =>
  finalizeTargetPhotoEvidence({
    ...conditions,
    id,
    finalizedAt: at(40),
    evidenceUse,
    original,
    review: draft,
  });

export const workspaceWith = (lists: Partial<TargetPhotoWorkspace>) =>
  normalizeTargetPhotoWorkspaceState({ schemaVersion: 1, ...lists });

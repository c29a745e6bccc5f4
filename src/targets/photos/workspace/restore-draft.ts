/*
 * Rebuilds a stored review draft by entering it anew: a fresh draft is begun from the stored one,
 * then its elements are replayed as actions through the same reducer. The generator checks an
 * element's confirmation just before yielding it, so checks and reducer steps alternate and the
 * first failure ends the replay. The restoring wrapper turns that failure into a reason and
 * remembers the outcome for the stored object.
 */
import { immutableSnapshot } from '../../../shared/record-integrity';
import { createTargetPhotoReviewDraft, type TargetPhotoReviewDraft } from '../review/draft';
import { reduceTargetPhotoReview, type TargetPhotoReviewAction } from '../review/reduce';
import { restoring } from './restoring';

/** Confirms everything in a stored draft again: what couldn't be entered can't be restored. */
export const restoreDraft = restoring((stored) => {
  if (stored.schemaVersion !== 1) throw new Error('Unsupported target-photo review schema version.');
  const confirmed = stored as unknown as TargetPhotoReviewDraft;
  const begun = createTargetPhotoReviewDraft({ ...confirmed, createdAt: confirmed.updatedAt });
  let draft = begun;
  for (const action of actionsOf(confirmed)) draft = reduceTargetPhotoReview(draft, action);
  // Set after the replay, so that whatever the actions did to these times doesn't stay. Stored
  // fieldTimes are carried over as they are, and the member is left out when there were none.
  const { fieldTimes } = confirmed;
  const times = { updatedAt: begun.updatedAt, ...(fieldTimes && { fieldTimes }) };
  return immutableSnapshot({ ...draft, ...times }, 'Restored target-photo review');
});

/** The steps that lead to the draft; each element is looked at when its turn comes. */
function* actionsOf(draft: TargetPhotoReviewDraft): Generator<TargetPhotoReviewAction> {
  const { orientation, printScale, confirmedAimPoint: aim, manualGroupMeasurement: measurement } = draft;
  if (orientation) {
    requireConfirmed(
      orientation,
      'orientation is not explicitly user-confirmed',
      orientation.topConfirmed === true,
    );
    // The type and time follow the spread, so stored members of the same names can't turn this
    // into another step.
    yield { ...orientation, type: 'confirm_orientation', at: orientation.confirmedAt };
  }
  for (const fiducial of storedList(draft.fiducials)) {
    requireConfirmed(fiducial, 'fiducial is not explicitly user-confirmed');
    yield { ...fiducial, type: 'set_fiducial', at: fiducial.confirmedAt };
  }
  if (printScale) {
    const { nominalHorizontalMm, nominalVerticalMm } = printScale;
    requireConfirmed(
      printScale,
      'print scale is not an explicit two-axis 100 mm confirmation',
      nominalHorizontalMm === 100 && nominalVerticalMm === 100,
    );
    yield { ...printScale, type: 'confirm_print_scale', at: printScale.confirmedAt };
  }
  for (const proposal of storedList(draft.aiProposals)) {
    yield { type: 'add_ai_proposal', proposal, at: proposal.proposedAt };
  }
  // No confirmation time of its own is read for the boundary, so the draft's last change stands
  // in.
  if (draft.confirmedBoundaryPx) {
    yield { type: 'confirm_boundary', points: draft.confirmedBoundaryPx, at: draft.updatedAt };
  }
  if (aim) {
    requireConfirmed(aim, 'aim point is not explicitly user-confirmed');
    yield { ...aim, type: 'confirm_aim_point', at: aim.confirmedAt };
  }
  for (const marker of storedList(draft.confirmedShotMarkers)) {
    requireConfirmed(marker, 'shot marker is not explicitly user-confirmed');
    yield { ...marker, type: 'add_shot_marker', at: marker.confirmedAt };
  }
  if (measurement) {
    requireConfirmed(
      measurement,
      'manual group is not explicitly user-confirmed physical evidence',
      measurement.method === 'manual_physical',
    );
    yield { type: 'set_manual_group', measurement, at: measurement.confirmedAt };
  }
}

/**
 * The draft was only cast to its type, so a list may be missing or be something else; either
 * counts as empty.
 */
const storedList = <Item>(list: readonly Item[]): readonly Item[] => (Array.isArray(list) ? list : []);

/**
 * The type promises true, but a stored value can hold anything, so 1 or 'true' is refused here. A
 * scale of 100 by 50 fails through isComplete even when it was confirmed.
 */
function requireConfirmed(element: { confirmedByUser: true }, otherwise: string, isComplete = true): void {
  if (element.confirmedByUser !== true || !isComplete) throw new Error(`Legacy ${otherwise}.`);
}

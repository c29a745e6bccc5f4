/*
 * Follows marks from the finished evidence of one photo into the untouched review of another that
 * shows the same picture.
 */
import { expect, test } from 'vitest';
import { earlierMarks } from './open-review';
import { createTargetPhotoOriginal } from './photo-original';
import { evidenceOf, photoOf, REVIEW_STEPS, review, shot, workspaceWith } from './testing/photographed-sheet';

test('a picture that was marked for one group needs only the aim and the holes of the next', () => {
  const first = photoOf();
  const second = photoOf({ ...shot, id: 'shot-2' }, 'photo-2');
  const other = createTargetPhotoOriginal({ ...second, id: 'photo-3', sourceSha256: 'b'.repeat(64) });
  const workspace = workspaceWith({
    originals: [first, second, other],
    evidenceRecords: [evidenceOf(first)],
  });
  const begun = (photoId: string) => review([], { id: `of ${photoId}`, photoId });
  // Its own hash makes this photo a different picture, so nothing is taken over.
  expect(earlierMarks(workspace, begun(other.id))).toBeNull();

  const marks = earlierMarks(workspace, begun(second.id));
  expect(marks).not.toHaveProperty('confirmedShotMarkers');
  const ofGroup = review(REVIEW_STEPS.slice(-2), { photoId: second.id });
  // The marks are spread last and win, but carry only orientation, corners and print scale, so the
  // group's own aim and hole stay.
  expect(evidenceOf(second, { draft: { ...ofGroup, ...marks }, id: 'evidence-2' }).group).toMatchObject({
    shotCount: 1,
  });
});

import type { UnsavedForms } from '../../core/unsaved-forms';
import type { LocalData } from '../../document/local-data';
import { openReview } from './open-review';
import { keptPhoto } from './waiting-photo';

/** Where the photos lie that nobody has measured to the end. Other phones know of them without having them. */
export function photosToMeasure(document: LocalData, unsaved: Pick<UnsavedForms, 'read'>): string[] {
  const reviewed = document.targetPhotoWorkspace.drafts.flatMap(
    ({ id }) => openReview(document, id)?.original.originalUri ?? [],
  );
  return [...new Set([...reviewed, keptPhoto(unsaved)?.uri ?? []].flat())];
}

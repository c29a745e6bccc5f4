import type { PhonePart } from '../document/document-part';
import { preferStored } from '../shared/prefer-stored';
import { listOf } from '../shared/stored-values';
import { isSeenClicks, type SeenClicks } from './seen-clicks';

export const seenClicks: PhonePart<SeenClicks[]> = {
  belongsTo: 'phone',
  empty: () => [],
  repair: (stored) => preferStored(stored, listOf(stored).filter(isSeenClicks)),
};

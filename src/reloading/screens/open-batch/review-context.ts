import { createContext, use } from 'react';
import type { StoreApi } from 'zustand/vanilla';
import type { CellPlace } from '../../editor/inputs';
import type { PlacedValue } from '../../photo/to-check';

/** A value that the photo is to show. */
export interface ValueAtHand {
  place: CellPlace;
  fieldKey: string;
}

export interface Review {
  /** What is compared with the sheet one by one; a value stays among them until the review is saved. */
  toCheck: readonly PlacedValue[];
  keysToCheck: ReadonlySet<string>;
  atHand: StoreApi<ValueAtHand | null>;
}

export const ReviewContext = createContext<Review | null>(null);

export function useReview(): Review {
  const review = use(ReviewContext);
  if (!review) throw new Error('This value stands outside a review.');
  return review;
}

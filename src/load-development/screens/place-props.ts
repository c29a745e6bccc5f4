import type { Place } from '../workbench/place';

/** What a page of the workbench is given: all that lies open. */
export interface PlaceProps {
  place: Omit<Place, 'ownerUserId'>;
}

import type { PlaceKind, Places } from '../workbench/place';

/** What a page of the workbench is given: all that lies open, with what it can't do without. */
export interface PlaceProps<Kind extends PlaceKind = 'account'> {
  place: Places[Kind];
}

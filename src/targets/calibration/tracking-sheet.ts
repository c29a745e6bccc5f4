import type { PrintableTarget } from './printable-target';

/** Whether the sheet is there to try the turret: its holes lie where that was dialled, and nobody means to hit the centre. */
export const isTrackingSheet = ({ mode }: Pick<PrintableTarget, 'mode'>): boolean =>
  mode === 'scope-tracking';

/** Said of every result of such a sheet, wherever others have a correction. */
export const NO_ZERO_FROM_TRACKING =
  'SCOPE TRACKING: these holes show how far the turret moves, not where the zero is. No correction follows from their centre.';

/** For whoever has measured the holes. Solutions count in the clicks that the rifle's turret really makes. */
export const HOW_IT_TRACKS =
  'Tracking in percent: 100 × measured ÷ dialled, from one hole to the next. 10 clicks of 0.1 MRAD are 100 mm at 100 m, and 91 mm at 100 yards. At 97 %, one click is 0.97 of what is marked, such as 0.097 in place of 0.1 MRAD. Enter that in the rifle, under MANUAL SCOPE.';

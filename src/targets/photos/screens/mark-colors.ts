/*
 * Gives each kind of mark its chart color; a new kind needs one.
 */
import { chartColors } from '../../../ui/chart-colors';
import type { Mark } from '../marks';

export const MARK_COLORS: Readonly<Record<Mark['kind'], string>> = {
  fiducial: chartColors.markerFiducial,
  aim: chartColors.markerAim,
  shot: chartColors.markerShot,
};

/*
 * Holds the fixed table of designs that the library can print, and finds one by its id. The other
 * modules ask for a design here and let its artwork decide what is drawn, how wide the lines are
 * and what a square measures. The table is one shared snapshot, so callers must take its entries
 * as read-only.
 */
import { immutableSnapshot } from '../../shared/record-integrity';
import type { AimingMark, DevelopmentPresetKey } from './aiming-marks';

export type GenericTargetDesignId =
  | 'open-circle'
  | 'fine-crosshair'
  | 'diamond'
  | 'square-grid'
  | 'fine-dot'
  | 'scope-tracking-grid'
  | 'trajectory-grid';

export interface GenericTargetDesign {
  readonly id: GenericTargetDesignId;
  readonly label: string;
  readonly description: string;
  /**
   * Differs from the id: the design square-grid has the artwork "square". Its name doesn't end in
   * "_grid", so artworkLines gives it the wide lines of a mark, although gridSquareMm reports
   * squares of 10 mm for it.
   */
  readonly artwork: AimingMark | 'scope_tracking_grid' | 'trajectory_grid';
  /** The shared preset with the same mark. */
  readonly developmentPreset?: DevelopmentPresetKey;
  /** The size it is made for; the library offers the nearest one below. */
  readonly defaultPhysicalSizeMm: number;
}

/** In the order in which the library shows them. */
export const GENERIC_TARGET_DESIGNS: readonly GenericTargetDesign[] = immutableSnapshot([
  {
    id: 'open-circle',
    label: 'OPEN CIRCLE',
    description: 'High-visibility concentric rings for zeroing and groups.',
    artwork: 'open_circle',
    developmentPreset: 'scope_open_circle',
    defaultPhysicalSizeMm: 48,
  },
  {
    id: 'fine-crosshair',
    label: 'FINE CROSSHAIR',
    description: 'Fine centre reference for precise reticle alignment.',
    artwork: 'crosshair',
    developmentPreset: 'fine_crosshair',
    defaultPhysicalSizeMm: 38,
  },
  {
    id: 'diamond',
    label: 'PRECISION DIAMOND',
    description: 'Four exact corners give a repeatable fine aiming reference.',
    artwork: 'diamond',
    developmentPreset: 'diamond_precision',
    defaultPhysicalSizeMm: 42,
  },
  {
    id: 'square-grid',
    label: 'SQUARE + GRID',
    description: 'Square aiming mark with a calibrated measurement grid.',
    artwork: 'square',
    developmentPreset: 'square_grid',
    defaultPhysicalSizeMm: 40,
  },
  {
    id: 'fine-dot',
    label: 'FINE DOT BENCHREST',
    description: 'Small central dot with separated fine crosshair arms.',
    artwork: 'fine_dot',
    developmentPreset: 'fine_dot_benchrest',
    defaultPhysicalSizeMm: 32,
  },
  {
    id: 'scope-tracking-grid',
    label: 'SCOPE TRACKING GRID',
    description: 'Calibrated square grid for tracking and box tests.',
    artwork: 'scope_tracking_grid',
    defaultPhysicalSizeMm: 100,
  },
  {
    id: 'trajectory-grid',
    label: 'TRAJECTORY GRID',
    description: 'Calibrated elevation grid above a fixed point of aim.',
    artwork: 'trajectory_grid',
    defaultPhysicalSizeMm: 100,
  },
]);

/**
 * Takes any string, so that an id from unchecked input ends in an error that names it and not in
 * an undefined design further on. A new id in the type needs an entry in the table too, or it
 * compiles and throws here.
 */
export function genericTargetDesign(designId: string): GenericTargetDesign {
  const design = GENERIC_TARGET_DESIGNS.find(({ id }) => id === designId);
  if (!design) throw new Error(`Unsupported generic target design: ${designId}.`);
  return design;
}

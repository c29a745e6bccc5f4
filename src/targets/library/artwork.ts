import { circle, line, openPath, type Point, rectangle } from '../../paper/shapes';
import { GENERIC_TARGET_ARTWORK_CLASSES, sharedAimingMarkSvg, VISIBLE_LINES } from './aiming-marks';
import type { GenericTargetDesign } from './designs';

/** On a grid they must leave the squares in sight. */
const GRID_LINES = { heavy: 1, fine: 0.5 };

/** How wide a design's lines are, in hundredths of its size. */
export const artworkLines = ({ artwork }: GenericTargetDesign) =>
  artwork.endsWith('_grid') ? GRID_LINES : VISIBLE_LINES;

const STEPS = Array.from({ length: 11 }, (_, index) => index * 10);

/** Squares of a tenth: 10 mm when the artwork is printed at 100 mm. */
const grid = () =>
  rectangle([0, 0], 100, 100, 'fine') +
  STEPS.map((at) => {
    const look = at % 50 === 0 ? 'grid-major' : 'grid-minor';
    return line([at, 0], [at, 100], look) + line([0, at], [100, at], look);
  }).join('');

const TRACKING_PATH: Point[] = [
  [50, 90],
  [90, 90],
  [90, 10],
  [10, 10],
  [10, 90],
  [50, 90],
];

const scopeTrackingGrid = () =>
  grid() + openPath(TRACKING_PATH, 'heavy tracking') + circle([50, 90], 2.5, 'dot');

const trajectoryGrid = () =>
  grid() +
  line([50, 100], [50, 0], 'heavy') +
  line([44, 88], [56, 88], 'heavy') +
  circle([50, 88], 8, 'fine') +
  circle([50, 88], 1.8, 'dot');

const MEASURING_SQUARE_MM = 10;

/** Lines through the mark's centre, as far as the drawing goes. */
function measuringGrid(physicalSizeMm: number): string {
  const step = (MEASURING_SQUARE_MM * 100) / physicalSizeMm;
  const count = Math.floor(50 / step);
  return Array.from({ length: 2 * count + 1 }, (_, index) => {
    const at = 50 + (index - count) * step;
    return line([at, 0], [at, 100], 'grid-minor') + line([0, at], [100, at], 'grid-minor');
  }).join('');
}

/** What a square of the design's grid measures on the paper; null where there is none. */
export function gridSquareMm({ artwork }: GenericTargetDesign, physicalSizeMm: number): number | null {
  if (artwork === 'square') return MEASURING_SQUARE_MM;
  return artwork === 'scope_tracking_grid' || artwork === 'trajectory_grid' ? physicalSizeMm / 10 : null;
}

/** A design's drawing in a box of 100 by 100, to be printed at this size. */
export function genericArtwork(
  { artwork, defaultPhysicalSizeMm }: GenericTargetDesign,
  physicalSizeMm = defaultPhysicalSizeMm,
): string {
  if (artwork === 'scope_tracking_grid') return scopeTrackingGrid();
  if (artwork === 'trajectory_grid') return trajectoryGrid();
  const mark = sharedAimingMarkSvg(artwork, GENERIC_TARGET_ARTWORK_CLASSES, VISIBLE_LINES.heavy);
  return artwork === 'square' ? measuringGrid(physicalSizeMm) + mark : mark;
}

import { gridLines } from '../../paper/grid-lines';
import { circle, line, openPath, type Point, rectangle } from '../../paper/shapes';
import { GENERIC_TARGET_ARTWORK_CLASSES, sharedAimingMarkSvg, VISIBLE_LINES } from './aiming-marks';
import type { GenericTargetDesign } from './designs';

/** On a grid they must leave the squares in sight. */
const GRID_LINES = { heavy: 1, fine: 0.5 };

/** How wide a design's lines are, in hundredths of its size. */
export const artworkLines = ({ artwork }: GenericTargetDesign) =>
  artwork.endsWith('_grid') ? GRID_LINES : VISIBLE_LINES;

const BOX = { left: 0, top: 0, width: 100, height: 100 };

/** Squares of a tenth: 10 mm when the artwork is printed at 100 mm. */
const grid = (origin: Point) =>
  rectangle([0, 0], 100, 100, 'fine') + gridLines(BOX, origin, 10, 'grid-minor', 'grid-major');

const TRACKING_PATH: Point[] = [
  [50, 90],
  [90, 90],
  [90, 10],
  [10, 10],
  [10, 90],
  [50, 90],
];

const scopeTrackingGrid = () =>
  grid([50, 50]) + openPath(TRACKING_PATH, 'heavy tracking') + circle([50, 90], 2.5, 'dot');

/** On a line of the grid: heights are counted in squares from here. */
const AIM: Point = [50, 90];

function trajectoryGrid(): string {
  const [x, y] = AIM;
  return (
    grid(AIM) +
    line([x, 100], [x, 0], 'heavy') +
    line([x - 6, y], [x + 6, y], 'heavy') +
    circle(AIM, 8, 'fine') +
    circle(AIM, 1.8, 'dot')
  );
}

const MEASURING_SQUARE_MM = 10;

/** Counted from the mark's centre, as far as the drawing goes. */
const measuringGrid = (physicalSizeMm: number): string =>
  gridLines(BOX, [50, 50], (MEASURING_SQUARE_MM * 100) / physicalSizeMm, 'grid-minor');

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

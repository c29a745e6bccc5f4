import { marked } from '../../paper/fixed-pages';
import { decimal, element } from '../../paper/markup';
import { circle, closedPath, line, openPath, type Point, rectangle, text } from '../../paper/shapes';
import type { FiducialShape, TargetFiducial, TargetScaleBar } from './geometry';

const CENTRE: Point = [0, 0];

/** Draws around a point of the sheet, which becomes the drawing's own 0, 0. */
const around = (x: number, y: number, look: string, marks: Record<string, string>, ...content: string[]) =>
  element(
    'g',
    { class: look, transform: `translate(${decimal(x)} ${decimal(y)})`, ...marked(marks) },
    ...content,
  );

/** Where tick marks cross a ring, and what lies 1 further out. */
const DIRECTIONS: Point[] = [
  [-1, 0],
  [1, 0],
  [0, -1],
  [0, 1],
];

/** An aim mark with its label below the outer ring. */
export function renderBull(x: number, y: number, label: string, radius = 14): string {
  const ticks = DIRECTIONS.map(([dx, dy]) =>
    line([dx * (radius - 3), dy * (radius - 3)], [dx * (radius + 3), dy * (radius + 3)]),
  );
  return around(
    x,
    y,
    'aim',
    { 'aim-mark': label },
    ...[1, 0.66, 0.32].map((share) => circle(CENTRE, radius * share)),
    circle(CENTRE, 1.2, 'filled'),
    ...ticks,
    text(label, [0, radius + 5], { look: 'aim-label', anchor: 'middle' }),
  );
}

const BAND_SHARE = 0.34;

/** An aim mark that is seen from the firing line: a black band between its outer rings, with the middle left white for the holes. */
export const boldBull = (x: number, y: number, label: string, radius = 14): string =>
  element('circle', {
    cx: x,
    cy: y,
    r: radius * (1 - BAND_SHARE / 2),
    class: 'band',
    'stroke-width': radius * BAND_SHARE,
  }) + renderBull(x, y, label, radius);

/** Points to the sheet's top, which a photo doesn't tell by itself. */
export const orientationMark = (centreX: number): string =>
  element(
    'g',
    { class: 'mark' },
    line([centreX, 10], [centreX, 4]),
    openPath([
      [centreX - 3, 8],
      [centreX, 4],
      [centreX + 3, 8],
    ]),
    text('BO / TOP', [centreX, 14], { look: 'top', anchor: 'middle' }),
  );

const TICKS = Array.from({ length: 11 }, (_, index) => ({
  atMm: index * 10,
  halfMm: index % 5 === 0 ? 3 : 1.8,
}));

/** A ruler that shows whether the printer kept to the size. */
export function scaleBar({ axis, lengthMm, x1, y1, x2, y2 }: TargetScaleBar): string {
  const across = axis === 'horizontal';
  const ticks = TICKS.map(({ atMm, halfMm }) =>
    across
      ? line([x1 + atMm, y1 - halfMm], [x1 + atMm, y1 + halfMm])
      : line([x1 - halfMm, y1 + atMm], [x1 + halfMm, y1 + atMm]),
  );
  const place: Point = across ? [(x1 + x2) / 2, y1 - 5] : [x1 + 6, (y1 + y2) / 2];
  return element(
    'g',
    { class: 'bar', ...marked({ axis, 'length-mm': lengthMm }) },
    line([x1, y1], [x2, y2]),
    ...ticks,
    text(`${lengthMm} mm ${axis.toUpperCase()} PRINT CHECK`, place, {
      look: 'bar-label',
      anchor: 'middle',
      upwards: !across,
    }),
  );
}

const square = (half: number) => rectangle([-half, -half], 2 * half, 2 * half);

const FIDUCIAL_DRAWINGS: Record<FiducialShape, string> = {
  'circle-dot': circle(CENTRE, 3.2) + circle(CENTRE, 0.9, 'filled'),
  triangle: closedPath([
    [0, -3.7],
    [3.7, 3],
    [-3.7, 3],
  ]),
  cross: line([-3.2, -3.2], [3.2, 3.2]) + line([3.2, -3.2], [-3.2, 3.2]),
  'double-square': square(3.2) + square(1.4),
};

/** The mark in a corner: a photo is measured by the four of them. */
export const fiducialMark = ({ x, y, shape, corner }: TargetFiducial): string =>
  around(x, y, 'mark', { fiducial: shape, corner }, FIDUCIAL_DRAWINGS[shape]);

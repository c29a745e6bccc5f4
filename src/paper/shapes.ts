/*
 * Writes SVG elements as strings from points in the drawing's own units, where y grows downwards.
 * A look goes out as the element's class, so style rules can decide how it is drawn.
 */
import { decimal, element, escapeHtml } from './markup';

export type Point = readonly [x: number, y: number];

export const line = ([x1, y1]: Point, [x2, y2]: Point, look?: string): string =>
  element('line', { x1, y1, x2, y2, class: look });

export const circle = ([cx, cy]: Point, r: number, look?: string): string =>
  element('circle', { cx, cy, r, class: look });

export const rectangle = ([x, y]: Point, width: number, height: number, look?: string): string =>
  element('rect', { x, y, width, height, class: look });

/**
 * Two points give M, the first, L and the second; a lone point gets just its M.
 */
const path = (points: readonly Point[]) =>
  `M${points.map((point) => point.map(decimal).join(' ')).join('L')}`;

export const openPath = (points: readonly Point[], look?: string): string =>
  element('path', { d: path(points), class: look });

/**
 * Z draws the last side back to the first point, which needn't be repeated.
 */
export const closedPath = (points: readonly Point[], look?: string): string =>
  element('path', { d: `${path(points)}Z`, class: look });

/**
 * Upward text turns about its own point, so the anchor still holds: with 'end' it rises from below
 * and stops there.
 */
interface TextPlace {
  look?: string;
  /** Which part of the text stands at the point; its start unless told otherwise. */
  anchor?: 'middle' | 'end';
  /** Reads upwards. */
  upwards?: boolean;
}

/** A line of text on its baseline. */
export const text = (content: string, [x, y]: Point, { look, anchor, upwards }: TextPlace = {}): string =>
  element(
    'text',
    {
      x,
      y,
      class: look,
      'text-anchor': anchor,
      transform: upwards ? `rotate(-90 ${decimal(x)} ${decimal(y)})` : undefined,
    },
    escapeHtml(content),
  );

import { axisMarks } from '../shared/axis-marks';
import { element } from './markup';
import { REPORT_COLORS } from './report-pages';

/** Axes and what is written at them. */
export const PLOT_INK = '#19364e';

interface Axis {
  /** The values at its two ends. */
  from: number;
  to: number;
  /** Where its numbers stand, unless at round ones. */
  at?: readonly number[];
}

interface PlotPlace {
  /** The whole drawing, with its titles. */
  size: readonly [width: number, height: number];
  plot: { left: number; top: number; width: number; height: number };
  x: Axis;
  y: Axis;
}

/** A thin line through the plot for each number, and the number beside it. */
function numbered({ plot: { left, top, width, height }, x, y }: PlotPlace): string[] {
  const [right, bottom] = [left + width, top + height];
  const marked = ({ from, to, at = axisMarks(from, to) }: Axis) =>
    at.map((value) => ({ value, part: (value - from) / Math.max(1e-9, to - from) }));
  const line = (x1: number, y1: number, x2: number, y2: number) =>
    element('line', { x1, y1, x2, y2, stroke: REPORT_COLORS.line, 'stroke-width': 0.4 });
  const number = (value: number, place: Record<string, string | number>) =>
    element('text', { 'font-size': 11, fill: PLOT_INK, ...place }, String(value));
  return [
    ...marked(x).flatMap(({ value, part }) => {
      const at = left + part * width;
      return [line(at, top, at, bottom), number(value, { x: at, y: bottom + 13, 'text-anchor': 'middle' })];
    }),
    ...marked(y).flatMap(({ value, part }) => {
      const at = bottom - part * height;
      return [line(left, at, right, at), number(value, { x: left - 8, y: at + 4, 'text-anchor': 'end' })];
    }),
  ];
}

/** A graph that a report names, with a frame for what it plots, and the numbers to read it by. */
export const plotted = (name: string, place: PlotPlace, ...content: string[]): string => {
  const { left, top, width, height } = place.plot;
  return element(
    'svg',
    {
      class: 'graph',
      viewBox: `0 0 ${place.size.join(' ')}`,
      role: 'img',
      'aria-label': name,
      xmlns: 'http://www.w3.org/2000/svg',
    },
    element('rect', { x: left, y: top, width, height, fill: '#f7fafc', stroke: REPORT_COLORS.line }),
    ...numbered(place),
    ...content,
  );
};

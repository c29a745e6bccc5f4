import { element } from './markup';
import { REPORT_COLORS } from './report-pages';

/** Axes and what is written at them. */
export const PLOT_INK = '#19364e';

interface PlotPlace {
  /** The whole drawing, with its titles. */
  size: readonly [width: number, height: number];
  plot: { left: number; top: number; width: number; height: number };
}

/** A graph that a report names, with a frame for what it plots. */
export const plotted = (
  name: string,
  { size, plot: { left, top, width, height } }: PlotPlace,
  ...content: string[]
): string =>
  element(
    'svg',
    {
      class: 'graph',
      viewBox: `0 0 ${size.join(' ')}`,
      role: 'img',
      'aria-label': name,
      xmlns: 'http://www.w3.org/2000/svg',
    },
    element('rect', { x: left, y: top, width, height, fill: '#f7fafc', stroke: REPORT_COLORS.line }),
    ...content,
  );

/*
 * Draws the two SVG charts of a report: velocity over distance, and the residuals of the fit. Each
 * chart finds the ranges of its data, turns values into pixels within the shared PLOT rectangle,
 * and hands the same ranges to graph, which passes them to plotted and adds the axis titles. The
 * pixel formulas and those ranges must therefore change together. Without data a chart is an empty
 * string.
 */
import { element, escapeHtml } from '../../paper/markup';
import { PLOT_INK, plotted } from '../../paper/plot';
import { REPORT_COLORS } from '../../paper/report-pages';
import type { LabradarVelocityGraph } from '../labradar/labradar-types';
import { roundLabel } from './report-facts';
import { formatReportNumber } from './report-format';
import type { LabradarReportModel } from './report-model';

/**
 * Within a picture of 780 by 330 the plot spans x 55 to 745 and y 50 to 300. The legend at y 42
 * and the x title at y 325 stand in the margins this leaves.
 */
const PLOT = { left: 55, top: 50, width: 690, height: 250 };
const BOTTOM = PLOT.top + PLOT.height;
const { teal } = REPORT_COLORS;
const ORANGE = '#e0782f';

/**
 * Escapes the text itself, so callers pass it plain.
 */
const label = (x: number, y: number, size: number, fill: string, text: string): string =>
  element('text', { x, y, 'font-size': size, fill }, escapeHtml(text));

const line = (x1: number, y1: number, x2: number, y2: number, dashes?: string): string =>
  element('line', { x1, y1, x2, y2, stroke: PLOT_INK, 'stroke-dasharray': dashes });

interface Ranges {
  /** The x axis begins at 0. */
  xMax: number;
  /**
   * The values at the bottom and at the top edge of the plot.
   */
  y: { from: number; to: number };
}

/** A plot with the ranges of its axes in their titles, too. */
function graph(
  name: string,
  { xMax, y }: Ranges,
  xTitle: string,
  yTitle: string,
  ...content: string[]
): string {
  // 50 + 250 / 2 = 175. The y title is turned about its own anchor (18, 175), so it stays centred
  // beside the plot.
  const middle = PLOT.top + PLOT.height / 2;
  const title = { 'text-anchor': 'middle', 'font-size': 14 };
  return plotted(
    name,
    { size: [780, 330], plot: PLOT, x: { from: 0, to: xMax }, y },
    ...content,
    element('text', { ...title, x: PLOT.left + PLOT.width / 2, y: 325 }, escapeHtml(xTitle)),
    element(
      'text',
      { ...title, x: 18, y: middle, transform: `rotate(-90 18 ${middle})` },
      escapeHtml(yTitle),
    ),
  );
}

function graphOf({
  completeImport,
  importData,
}: LabradarReportModel): Pick<LabradarVelocityGraph, 'roundSeries' | 'meanSeries'> {
  if (completeImport) return completeImport.velocityGraph;
  // A point without a distance has no place on the x axis and is dropped. A round may end up with
  // no points, and its series is then skipped when the lines are drawn.
  const roundSeries = importData.shots.map((shot) => ({
    id: roundLabel(shot),
    label: shot.shotId,
    points: shot.trace.flatMap(({ distanceM, velocityFps }) =>
      distanceM === null ? [] : { distanceM, velocityFps, provenance: 'trace_exact' as const },
    ),
  }));
  return { roundSeries, meanSeries: [] };
}

/** Empty without a velocity downrange. */
export function createLabradarVelocitySvg(model: LabradarReportModel): string {
  const { roundSeries, meanSeries } = graphOf(model);
  const points = [...roundSeries.flatMap((series) => series.points), ...meanSeries];
  if (points.length === 0) return '';
  // Starting from 1 keeps the division by xMax sound when every point lies at 0 m.
  const xMax = points.reduce((farthest, { distanceM }) => Math.max(farthest, distanceM), 1);
  const velocities = points.map(({ velocityFps }) => velocityFps);
  // Neither reduce has a starting value and would throw on an empty list, so the return above must
  // come first.
  const lowest = velocities.reduce((a, b) => Math.min(a, b));
  const highest = velocities.reduce((a, b) => Math.max(a, b));
  // Velocities from 2200 to 2700 get 8 % of 500, so 40 on either side: 2160 to 2740. Where all are
  // equal the least of 10 still leaves a range of 20 to divide by.
  const headroom = Math.max(10, 0.08 * (highest - lowest));
  const yMin = lowest - headroom;
  const yMax = highest + headroom;
  const path = (series: readonly { distanceM: number; velocityFps: number }[], look: object): string => {
    const places = series.map(({ distanceM, velocityFps }) => {
      const x = PLOT.left + (distanceM / xMax) * PLOT.width;
      // SVG counts y downwards, hence the subtraction from BOTTOM. In a range of 2160 to 2740,
      // 2450 lies halfway: 300 - 0.5 * 250 = 175.
      const y = BOTTOM - ((velocityFps - yMin) / (yMax - yMin)) * PLOT.height;
      return `${x.toFixed(1)},${y.toFixed(1)}`;
    });
    return element('path', { d: `M${places.join(' L')}`, fill: 'none', ...look });
  };
  return graph(
    'Velocity versus distance',
    { xMax, y: { from: yMin, to: yMax } },
    `Distance (m), 0-${formatReportNumber(xMax, 0)}`,
    `Velocity (fps), ${formatReportNumber(yMin, 0)}-${formatReportNumber(yMax, 0)}`,
    line(PLOT.left, BOTTOM, PLOT.left + PLOT.width, BOTTOM),
    line(PLOT.left, PLOT.top, PLOT.left, BOTTOM),
    ...roundSeries
      .filter((series) => series.points.length > 0)
      .map((series) => path(series.points, { stroke: '#5f7e96', 'stroke-width': 1, opacity: 0.35 })),
    meanSeries.length > 0 ? path(meanSeries, { stroke: teal, 'stroke-width': 4 }) : '',
    label(60, 42, 12, '#5f7e96', 'Thin lines: individual physical rounds'),
    label(320, 42, 12, '#008c84', 'Bold line: per-distance mean'),
  );
}

/**
 * Residuals go both ways, so zero lies halfway up the plot, 125 pixels from either edge.
 */
const ZERO_Y = PLOT.top + PLOT.height / 2;
/** How far from the zero line the largest residual stands. */
const REACH = 120;

/** Empty without a residual. */
export function createLabradarResidualSvg({ fitEvidence }: LabradarReportModel): string {
  const residuals = fitEvidence?.result.residuals ?? [];
  if (residuals.length === 0) return '';
  const xMax = residuals.reduce((farthest, { distanceM }) => Math.max(farthest, distanceM), 1);
  // At least 1 fps, so that residuals of zero don't divide by zero and tiny ones aren't stretched
  // over the whole height.
  const largest = residuals.reduce((most, { residualFps }) => Math.max(most, Math.abs(residualFps)), 1);
  // The value at the edge of the plot, a little beyond the largest residual: with 24 fps at 120
  // pixels, the edge at 125 pixels stands for 25 fps.
  const end = (largest * PLOT.height) / 2 / REACH;
  // A round's weight in the fit sets the size of its circle: 5 at full weight, and never below
  // 2.5, so that one the fit all but ignores can still be seen.
  const circles = residuals.map(({ shotId, distanceM, residualFps, robustWeight }) =>
    element(
      'circle',
      {
        cx: (PLOT.left + (distanceM / xMax) * PLOT.width).toFixed(1),
        cy: (ZERO_Y - (residualFps / largest) * REACH).toFixed(1),
        r: Math.max(2.5, 5 * robustWeight).toFixed(1),
        fill: residualFps >= 0 ? teal : ORANGE,
        opacity: 0.7,
      },
      element('title', {}, escapeHtml(`${shotId}: ${formatReportNumber(residualFps, 2)} fps`)),
    ),
  );
  return graph(
    'Fit residual versus distance',
    { xMax, y: { from: -end, to: end } },
    `Distance (m), 0-${formatReportNumber(xMax, 0)}`,
    `Measured - predicted (fps), +/-${formatReportNumber(largest, 1)}`,
    line(PLOT.left, ZERO_Y, PLOT.left + PLOT.width, ZERO_Y, '5 4'),
    ...circles,
  );
}

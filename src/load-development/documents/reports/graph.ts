import { element, escapeHtml } from '../../../paper/markup';
import { PLOT_INK, plotted } from '../../../paper/plot';
import { REPORT_COLORS } from '../../../paper/report-pages';
import { type AllUnits, type ChosenUnit, chosenUnit, unitOnTarget } from '../../../shared/units';
import type { ToldPoint } from '../../model/analysis/told-velocities';
import type { ChargeWarnings } from '../../model/plans/round-charge';
import { developmentQuantityNumber } from '../../model/values/quantity';
import { twoDecimalText } from './report-texts';

interface Overview {
  axis: string;
  storedIn: string;
  /** None where the stored one was chosen. */
  chosenUnit(units: AllUnits): ChosenUnit | undefined;
  raw: 'rawVelocity' | 'rawGroupSizeMm';
  curated: 'curatedVelocity' | 'curatedGroupSizeMm';
}

const OVERVIEWS = {
  velocity: {
    axis: 'Mean velocity',
    storedIn: 'fps',
    chosenUnit: (units) => chosenUnit('fps', units),
    raw: 'rawVelocity',
    curated: 'curatedVelocity',
  },
  group: {
    axis: 'Mean group size',
    storedIn: 'mm',
    chosenUnit: (units) => unitOnTarget('mm', units),
    raw: 'rawGroupSizeMm',
    curated: 'curatedGroupSizeMm',
  },
} as const satisfies Record<string, Overview>;

const PLOT = { left: 55, top: 60, width: 660, height: 215 };
const RIGHT = PLOT.left + PLOT.width;
const BOTTOM = PLOT.top + PLOT.height;
const RAW = '#687c8b';
/** More numbers than that don't fit beneath the plot. */
const MOST_SETTINGS = 12;

interface GraphPoint {
  label: string;
  setting: number;
  raw: number | null;
  curated: number | null;
  isWarned: boolean;
}

/** All positions are exact: rounded ones would move a point off its line. */
const exact = (position: number): string => String(position);

/**
 * The means over the test setting, with and without what the owner left out; empty when there is nothing to join. What is warned of
 * stands out.
 */
export function graph(
  analyses: readonly ToldPoint[],
  metric: keyof typeof OVERVIEWS,
  units: AllUnits,
  warnings: ChargeWarnings = {},
): string {
  const overview = OVERVIEWS[metric];
  const { name: unitName, show } = overview.chosenUnit(units) ?? {
    name: overview.storedIn,
    show: (stored: number) => stored,
  };
  const shown = (mean: number | null) => (mean === null ? null : show(mean));
  const measured = analyses.flatMap((point): GraphPoint[] => {
    const setting =
      developmentQuantityNumber(point.quantity) ?? (typeof point.value === 'number' ? point.value : null);
    const raw = shown(point[overview.raw].mean);
    const curated = shown(point[overview.curated].mean);
    return setting === null || (raw === null && curated === null)
      ? []
      : [{ label: point.label, setting, raw, curated, isWarned: point.testPointId in warnings }];
  });
  // The line follows the ladder, in whichever order its points were planned.
  const points = measured.sort((a, b) => a.setting - b.setting);
  if (points.length < 2) {
    return '';
  }
  const unit = analyses.find(({ quantity }) => quantity)?.quantity?.unit ?? '';
  const settings = points.map(({ setting }) => setting);
  const [first, last] = [Math.min(...settings), Math.max(...settings)];
  const means = points.flatMap(({ raw, curated }) => [raw, curated]).filter((mean) => mean !== null);
  const [lowest, highest] = [Math.min(...means), Math.max(...means)];
  const everyNth = Math.ceil(settings.length / MOST_SETTINGS);
  const margin = Math.max(show(0.5), 0.15 * (highest - lowest));
  const x = (setting: number) => PLOT.left + ((setting - first) / Math.max(1e-9, last - first)) * PLOT.width;
  const y = (mean: number) =>
    BOTTOM - ((mean - lowest + margin) / Math.max(1e-9, highest - lowest + 2 * margin)) * PLOT.height;

  const series = (name: 'raw' | 'curated', look: Record<string, string | number>): string => {
    const places = points.flatMap((point) => {
      const mean = point[name];
      return mean === null ? [] : `${x(point.setting).toFixed(1)},${exact(y(mean))}`;
    });
    return places.length > 0
      ? element('path', { d: `M${places.join(' L')}`, fill: 'none', 'stroke-width': 4, ...look })
      : '';
  };
  const dot = (
    { label, setting, ...means }: GraphPoint,
    name: 'raw' | 'curated',
    r: number,
    fill: string,
  ) => {
    const mean = means[name];
    if (mean === null) return '';
    const tip = element('title', {}, escapeHtml(`${label} ${name}: ${twoDecimalText(mean)}`));
    return element('circle', { cx: exact(x(setting)), cy: exact(y(mean)), r, fill }, tip);
  };
  const axis = (x2: number, y1: number) =>
    element('line', { x1: PLOT.left, y1, x2, y2: BOTTOM, stroke: PLOT_INK });
  const text = (content: string, attributes: Record<string, string | number>) =>
    element('text', { 'font-size': 12, fill: PLOT_INK, ...attributes }, escapeHtml(content));
  return plotted(
    `raw and curated ${metric} versus test setting`,
    {
      size: [760, 310],
      plot: PLOT,
      x: { from: first, to: last, at: settings.filter((_, i) => i % everyNth === 0) },
      y: { from: lowest - margin, to: highest + margin },
    },
    axis(RIGHT, BOTTOM),
    axis(PLOT.left, PLOT.top),
    series('raw', { stroke: RAW, 'stroke-dasharray': '8 5' }),
    series('curated', { stroke: '#087df0' }),
    ...points.flatMap((point) => [
      dot(point, 'raw', 4, RAW),
      dot(point, 'curated', 5, REPORT_COLORS[point.isWarned ? 'amber' : 'teal']),
    ]),
    text('RAW (dashed) · CURATED (solid)', { x: 60, y: 48 }),
    text(`Test setting ${twoDecimalText(first)} to ${twoDecimalText(last)} ${unit}`.trim(), {
      x: 385,
      y: 304,
      'text-anchor': 'middle',
    }),
    text(`${overview.axis} (${unitName})`, {
      x: 18,
      y: 170,
      'text-anchor': 'middle',
      transform: 'rotate(-90 18 170)',
    }),
  );
}

import type { ApparentG7Residual } from '../../../ballistics/solver/apparent-g7-types';
import type { DocumentSettings } from '../../../document/local-data';
import { distanceText, velocityText } from '../../../shared/units';
import type { LabradarReportModel } from '../../report/report-model';
import { decimals } from './panel-texts';

export interface GraphBar {
  key: string;
  /** Above the bar. */
  value: string;
  height: number;
  /** Hangs from the middle line instead of standing on it. */
  isBelow?: boolean;
  /** What is measured there, beneath the bar. */
  labels: string[];
}

const HIGHEST_BAR = 140;

interface VelocityPoint {
  distanceM: number;
  velocityFps: number;
  count: number;
}

/** The mean of all rounds; an older import has only single rounds, of which the first is shown. */
function plottedPoints({ completeImport, importData }: LabradarReportModel): VelocityPoint[] {
  const { meanSeries = [], roundSeries = [] } = completeImport?.velocityGraph ?? {};
  if (meanSeries.length > 0) return [...meanSeries];
  const [first] = completeImport
    ? roundSeries.map(({ points }) => points)
    : importData.shots.map(({ trace }) => trace);
  return (first ?? []).flatMap(({ distanceM, velocityFps }) =>
    distanceM === null ? [] : { distanceM, velocityFps, count: 1 },
  );
}

/** Bars begin at zero: a loss of 6 % looks like 6 %. */
export function velocityBars(model: LabradarReportModel, settings: DocumentSettings): GraphBar[] {
  const points = plottedPoints(model);
  const { distanceUnit, velocityUnit } = settings;
  const highest = Math.max(1, ...points.map(({ velocityFps }) => velocityFps));
  return points.map(({ distanceM, velocityFps, count }) => ({
    key: String(distanceM),
    value:
      velocityUnit === 'fps'
        ? decimals(velocityFps, 0)
        : `${velocityText(velocityFps, settings)}\n${decimals(velocityFps, 0)} fps`,
    height: (HIGHEST_BAR * velocityFps) / highest,
    labels: [
      ...(distanceUnit === 'm' ? [] : [distanceText(distanceM, settings)]),
      `${decimals(distanceM, 0)}m`,
      `n=${count}`,
    ],
  }));
}

/** From the middle line to the end of the longest bar. */
export const RESIDUAL_REACH = 68;
const SHORTEST_BAR = 3;

export function residualBars(residuals: readonly ApparentG7Residual[]): GraphBar[] {
  const scale = Math.max(1, ...residuals.map(({ residualFps }) => Math.abs(residualFps)));
  return residuals.map(({ shotId, distanceM, residualFps }) => ({
    key: `${shotId} ${distanceM}`,
    value: decimals(residualFps, 1),
    height: Math.max(SHORTEST_BAR, (RESIDUAL_REACH * Math.abs(residualFps)) / scale),
    isBelow: residualFps < 0,
    labels: [`${decimals(distanceM, 0)}m`, shotId],
  }));
}

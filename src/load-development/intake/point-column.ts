import type { DevelopmentRun } from '../model/records/run-types';
import { normalizedPointKey, pointMatchers } from './point-matching';
import { normalizedHeader } from './velocity-column';

/** These name a test point or its value. */
const POINT_HEADERS = [
  'test point id',
  'test point',
  'point id',
  'load',
  'load id',
  'charge',
  'charge weight',
];
/** These only tell one string of shots from the next. */
const SERIES_HEADERS = ['series', 'series id', 'string', 'string id', 'group', 'group id'];

export function pointColumnOf(header: readonly string[]): { at: number; isSeries: boolean } {
  const names = header.map(normalizedHeader);
  const at = names.findIndex((name) => POINT_HEADERS.includes(name) || SERIES_HEADERS.includes(name));
  return { at, isSeries: SERIES_HEADERS.includes(names[at] ?? '') };
}

/** The test point that a row is proposed for, and how sure that is. */
export interface PointMapping {
  testPointId: string;
  confidence: number;
  warning?: string;
}

const BY_ORDER = 'Series/string was mapped to test points by order; verify before approval.';
const ONLY_POINT = 'Only one frozen test point exists; verify this automatic mapping.';
const NOT_ALL = 'Other rows name points that this run does not have; verify this mapping.';

/** "41,5" and "41.5" are one cell written twice. */
const keyOf = (cell: string): string => normalizedPointKey(cell.replace(',', '.'));

/**
 * One rule for the whole column, so that no two series end at one point: its cells name test points, or they count
 * them. Gives the point of a cell; null when it has none for certain.
 */
export function mapPointColumn(
  { results }: Pick<DevelopmentRun, 'results'>,
  cells: readonly string[],
  isSeries: boolean,
): (cell: string) => PointMapping | null {
  const { matchRunPoint, matchSeriesName } = pointMatchers({ results });
  const byKey = new Map<string, string | null>();
  for (const cell of cells) {
    const key = keyOf(cell);
    if (key && !byKey.has(key)) byKey.set(key, isSeries ? matchSeriesName(cell) : matchRunPoint(cell));
  }
  const keys = [...byKey.keys()];
  const matched = keys.filter((key) => byKey.get(key) !== null).length;
  const isWhole = matched === keys.length;
  const isCount = keys.every((key, i) => Number(key) === i + 1);
  const isInOrder = !isWhole && keys.length === results.length && (matched === 0 || isCount);
  const onlyPoint = results.length === 1 && (isWhole || matched === 0) ? results[0] : undefined;

  return (cell) => {
    const key = keyOf(cell);
    const named = isInOrder ? null : byKey.get(key);
    if (named) {
      return isWhole
        ? { testPointId: named, confidence: 0.98 }
        : { testPointId: named, confidence: 0.6, warning: NOT_ALL };
    }
    const inOrder = isInOrder && key ? results[keys.indexOf(key)] : undefined;
    if (inOrder) return { testPointId: inOrder.testPointId, confidence: 0.55, warning: BY_ORDER };
    return onlyPoint ? { testPointId: onlyPoint.testPointId, confidence: 0.8, warning: ONLY_POINT } : null;
  };
}

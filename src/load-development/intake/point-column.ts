import { cellWithUnit, isChargeHead } from '../../records/charges/numbers/charge-names';
import type { FiringOrder } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import { firedPlaces, plannedOrder } from '../run-editor/firing-order';
import { normalizedPointKey, pointMatchers } from './point-matching';
import { normalizedHeader } from './velocity-column';

/** These name a test point. */
const POINT = /^(?:test point(?: id)?|point id|load(?: id)?)$/;
/** These count the points as the printed form does. */
const PLACE = /^(?:(?:test|toets)?pun[kc]?t|point|punto|ponto)(?: (?:no|nr|number))?$/;
/** These only tell one string of shots from the next. */
const SERIES = /^(?:series?|string|group|gruppe|groep|reeks)(?: id)?$/;

/** What the cells of the column say. */
export type PointNaming = 'point' | 'place' | 'series';

export interface PointColumn {
  /** Below 0 where the file has none. */
  at: number;
  naming: PointNaming;
  head: string;
}

/** "Load (gr)" */
const withoutUnit = (header: string): string =>
  normalizedHeader(header).replace(/ (?:grains?|grams?|grs?|g)$/, '');

type Points = Pick<DevelopmentRun, 'results'>;

/** Rounds of a ladder are known by their charge. Where something else is compared, all may have the same one. */
const mayBeCharges = ({ results }: Points): boolean =>
  results.some(({ testPointQuantity: of }) => !of || ['powder_charge', 'custom'].includes(of.semantic));

/** Of several columns, the first of these says it. */
export function pointColumnOf(header: readonly string[], run: Points): PointColumn {
  const named = (names: RegExp) => (head: string) => names.test(withoutUnit(head));
  const ways: readonly [PointNaming, isIt: (head: string) => boolean][] = [
    ['point', named(POINT)],
    ['place', named(PLACE)],
    ['point', (head) => isChargeHead(head) && mayBeCharges(run)],
    ['series', named(SERIES)],
  ];
  for (const [naming, isIt] of ways) {
    const at = header.findIndex(isIt);
    if (at >= 0) return { at, naming, head: header[at]! };
  }
  return { at: -1, naming: 'point', head: '' };
}

const UNMAPPED = 'Chronograph row cannot be mapped uniquely to a frozen test point.';

/** Why a row finds no test point, and what its owner can change in the file. No number stands in it: charges are looked for in all that is kept. */
export function unmappedText({ results }: Points, { at, head }: PointColumn, cell: string): string {
  if (at < 0) {
    const isCharge = results.every(
      ({ testPointQuantity }) => testPointQuantity?.semantic === 'powder_charge',
    );
    return `${UNMAPPED} No column of the file says which: add one called “Point”, with the number of the test point in each row${isCharge ? ', or “Charge (gr)”' : ''}.`;
  }
  return `${UNMAPPED} ${cell ? `What stands under “${head}” is none of this run’s` : `Nothing stands under “${head}” in this row`}.`;
}

/** The test point that a row is proposed for, and how sure that is. */
export interface PointMapping {
  testPointId: string;
  confidence: number;
  warning?: string;
}

const BY_ORDER = 'Series/string was mapped to test points by order; verify before approval.';
const ONLY_POINT = 'Only one frozen test point exists; verify this automatic mapping.';
const NOT_ALL = 'Other rows name points that this run doesn’t have: is this the right one?';

/** "41,5" and "41.5" are one cell written twice. */
const keyOf = (cell: string): string => normalizedPointKey(cell.replace(',', '.'));

/**
 * One rule for the whole column, so that no two series end at one point: its cells name test points, or they count
 * them. Gives the point of a cell; null when it has none for certain.
 */
export function mapPointColumn(
  run: Pick<DevelopmentRun, 'results' | 'repeatNumber'>,
  cells: readonly string[],
  { naming, head }: PointColumn,
  firingOrder: FiringOrder = 'ascending',
): (cell: string) => PointMapping | null {
  const { results } = run;
  const { matchRunPoint, matchSeriesName } = pointMatchers(run);
  const matchPoint = (cell: string) => matchRunPoint(isChargeHead(head) ? cellWithUnit(head, cell) : cell);
  const byKey = new Map<string, string | null>();
  for (const cell of cells) {
    const key = keyOf(cell);
    if (key && !byKey.has(key)) byKey.set(key, naming === 'point' ? matchPoint(cell) : matchSeriesName(cell));
  }
  const keys = [...byKey.keys()];
  const matched = keys.filter((key) => byKey.get(key) !== null).length;
  const isWhole = matched === keys.length;
  // Some devices list the newest series first: their numbers tell which was the first one.
  const numberOf = (key: string) => Number(/\d+$/.exec(key)?.[0] ?? Number.NaN);
  const isNumbered = new Set(keys.map((key) => key.replace(/\d+$/, ''))).size === 1;
  if (isNumbered && !keys.some((key) => Number.isNaN(numberOf(key)))) {
    keys.sort((a, b) => numberOf(a) - numberOf(b));
  }
  const isCount = keys.every((key, i) => Number(key) === i + 1);
  // Whoever stopped early, or left a point out, has fewer of them. "Punkt 2" counts, too.
  const arePlaces =
    naming === 'place' && isNumbered && keys.every((key) => results[numberOf(key) - 1] !== undefined);
  // The plan's own numbers name its points; any others only say which series was fired first.
  const turns =
    isCount || arePlaces
      ? []
      : firedPlaces(
          run,
          plannedOrder(results, firingOrder),
          results.map(() => ({ loaded: 1, fired: 0 })),
        );
  const isInOrder = !isWhole && (arePlaces || (keys.length === results.length && (matched === 0 || isCount)));
  const onlyPoint = results.length === 1 && (isWhole || matched === 0) ? results[0] : undefined;

  return (cell) => {
    const key = keyOf(cell);
    const named = isInOrder ? null : byKey.get(key);
    if (named) {
      return isWhole
        ? { testPointId: named, confidence: 0.98 }
        : { testPointId: named, confidence: 0.6, warning: NOT_ALL };
    }
    const place = arePlaces ? numberOf(key) - 1 : keys.indexOf(key);
    const inOrder = isInOrder && key ? results[turns[place] ?? place] : undefined;
    if (inOrder) return { testPointId: inOrder.testPointId, confidence: 0.55, warning: BY_ORDER };
    return onlyPoint ? { testPointId: onlyPoint.testPointId, confidence: 0.8, warning: ONLY_POINT } : null;
  };
}

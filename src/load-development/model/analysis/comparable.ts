import type { DevelopmentNumericSummary, DevelopmentPointAnalysis } from '../records/outcome-types';
import type { DevelopmentAnalysisRule } from '../records/plan-types';
import type { DevelopmentRun } from '../records/run-types';
import { shotsOfGroup, usualShots } from './group-shots';
import { developmentNumericSummary, meanOf } from './numeric-summary';
import { type EvidenceMetric, hasMetricEvidence } from './run-evidence';
import { notShotAlike, PASSED_OVER, tooFewRunsAt } from './texts';

// Settings can only be told apart by what was shot alike: a group of two shots is smaller than one of five by that alone.

/** One round that was lost or called doesn't matter: a group of four shots is nearly as large as one of five. */
const ALIKE = 0.75;

/** What the runs recorded at the test point, a run for each. */
const resultsAt = (runs: readonly DevelopmentRun[], testPointId: string, metric: EvidenceMetric) =>
  runs.flatMap(({ results }) =>
    results.filter((result) => result.testPointId === testPointId && hasMetricEvidence(result, metric)),
  );

/** In how many runs each of the points was shot, at least. */
export const runsBehind = (
  points: readonly DevelopmentPointAnalysis[],
  runs: readonly DevelopmentRun[],
  metric: EvidenceMetric,
): number => Math.min(...points.map(({ testPointId }) => resultsAt(runs, testPointId, metric).length));

/** Of each group, as far as anybody has counted them. */
const shotsOfGroups = (runs: readonly DevelopmentRun[], testPointId: string): number[] =>
  resultsAt(runs, testPointId, 'group').flatMap((result) => shotsOfGroup(result) ?? []);

/** On average. */
export function shotsPerGroup(runs: readonly DevelopmentRun[], testPointId: string): number | null {
  const counts = shotsOfGroups(runs, testPointId);
  return counts.length > 0 ? meanOf(counts) : null;
}

/** Whether groups of so many shots can be compared with others; nobody knows where they weren't counted. */
export const areShotAlike = (one: number | null, other: number | null): boolean =>
  one === null || other === null || Math.min(one, other) >= ALIKE * Math.max(one, other);

interface Comparison {
  compared: readonly DevelopmentPointAnalysis[];
  /** Why each of the others isn't, by its id. */
  leftOut: ReadonlyMap<string, string>;
  warnings: string[];
}

const NO_GROUP: DevelopmentNumericSummary = developmentNumericSummary([]);

const withoutGroups = (point: DevelopmentPointAnalysis): DevelopmentPointAnalysis => ({
  ...point,
  rawGroupSizeMm: NO_GROUP,
  curatedGroupSizeMm: NO_GROUP,
});

/**
 * The points for whoever compares their groups, `alike` being the same with groups of one count: a point that wasn't shot like the others has
 * none yet.
 */
export function comparablePoints(
  points: readonly DevelopmentPointAnalysis[],
  alike: readonly DevelopmentPointAnalysis[],
  runs: readonly DevelopmentRun[],
  { minimumCompatibleRuns }: DevelopmentAnalysisRule,
): Comparison {
  const measured = points.filter(({ rawGroupSizeMm }) => rawGroupSizeMm.n > 0);
  const shots = new Map(measured.map(({ testPointId: id }) => [id, shotsPerGroup(runs, id)]));
  const hasFewerShots = measured.filter(({ testPointId }) => {
    const own = shots.get(testPointId) ?? null;
    const others = [...shots].flatMap(([id, count]) => (id === testPointId ? [] : (count ?? [])));
    return own !== null && (own < 2 || (others.length > 0 && own < ALIKE * usualShots(others)));
  });
  const hasFewerRuns = measured.filter(
    (point) => !hasFewerShots.includes(point) && runsBehind([point], runs, 'group') < minimumCompatibleRuns,
  );
  const left = [...hasFewerShots, ...hasFewerRuns];
  return {
    leftOut: new Map([
      ...hasFewerShots.map(
        ({ testPointId: id }) => [id, PASSED_OVER.shots(shotsOfGroups(runs, id))] as const,
      ),
      ...hasFewerRuns.map(
        (point) => [point.testPointId, PASSED_OVER.runs(runsBehind([point], runs, 'group'))] as const,
      ),
    ]),
    compared:
      left.length === 0
        ? alike
        : alike.map((point, i) => (left.includes(points[i]!) ? withoutGroups(point) : point)),
    warnings: [
      ...(hasFewerShots.length > 0 ? [notShotAlike(hasFewerShots)] : []),
      ...(hasFewerRuns.length > 0 ? [tooFewRunsAt(hasFewerRuns, minimumCompatibleRuns)] : []),
    ],
  };
}

import type { DevelopmentPointAnalysis } from '../records/outcome-types';
import type { DevelopmentAnalysisRule } from '../records/plan-types';
import { smallerThan } from './criteria';
import type { Pattern } from './strategy';
import { PASSED_OVER } from './texts';

type Points = readonly DevelopmentPointAnalysis[];

interface Comparison {
  /** As they were recorded. */
  points: Points;
  /** As they were compared. */
  compared: Points;
  /** Why each of the others wasn't, by its id. */
  leftOut: ReadonlyMap<string, string>;
  rule: DevelopmentAnalysisRule;
  rejected: ReadonlySet<string>;
  shotsAt: (testPointId: string) => number | null;
}

/** The settings with smaller groups than the one that is named, each with the reason: a headline must be true of all that was shot. */
export function passedOver(
  { centre }: Pattern,
  { points, compared, leftOut, rule, rejected, shotsAt }: Comparison,
): NonNullable<Pattern['passedOver']> {
  const named = points.find(({ testPointId }) => testPointId === centre?.testPointId);
  const stillSmaller = new Set(smallerThan(centre, compared).map(({ testPointId }) => testPointId));
  const why = ({ testPointId, rawGroupSizeMm: { n } }: DevelopmentPointAnalysis): string => {
    if (rejected.has(testPointId)) return PASSED_OVER.rejected;
    const reason = leftOut.get(testPointId);
    if (reason) return reason;
    const shots = shotsAt(testPointId);
    // With as many shots as the others it isn't smaller.
    if (shots !== null && !stillSmaller.has(testPointId)) return PASSED_OVER.shots(shots);
    return n < rule.minimumGroupSamplesPerPoint ? PASSED_OVER.groups(n) : PASSED_OVER.exclusions;
  };
  return smallerThan(named, points).map((point) => ({ label: point.label, why: why(point) }));
}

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
  /** Of how many shots the groups are that were compared. */
  groupShots: number | undefined;
}

/**
 * What a headline must say of the settings with smaller groups than the one that it names, to be true of all that was shot: why each was left
 * out, or that with as many shots as the others it isn't smaller.
 */
export function besideSmallest(
  { centre }: Pattern,
  { points, compared, leftOut, rule, rejected, groupShots }: Comparison,
): Pick<Pattern, 'passedOver' | 'asGroupsOf'> {
  const named = points.find(({ testPointId }) => testPointId === centre?.testPointId);
  const stillSmaller = new Set(smallerThan(centre, compared).map(({ testPointId }) => testPointId));
  const why = ({ testPointId, rawGroupSizeMm: { n } }: DevelopmentPointAnalysis): string | undefined => {
    if (rejected.has(testPointId)) return PASSED_OVER.rejected;
    if (leftOut.has(testPointId)) return leftOut.get(testPointId);
    if (!stillSmaller.has(testPointId)) return undefined;
    return n < rule.minimumGroupSamplesPerPoint ? PASSED_OVER.groups(n) : PASSED_OVER.exclusions;
  };
  const smaller = smallerThan(named, points).map((point) => ({ label: point.label, why: why(point) }));
  const passedOver = smaller.flatMap(({ label, why }) => (why ? { label, why } : []));
  return { passedOver, ...(passedOver.length < smaller.length && { asGroupsOf: groupShots }) };
}

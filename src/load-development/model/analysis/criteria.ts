import type {
  DevelopmentNumericSummary,
  DevelopmentPointAnalysis,
  EvidenceLevel,
} from '../records/outcome-types';
import type { DevelopmentAnalysisRule } from '../records/plan-types';
import {
  type AnalysedStep,
  confirmedLevel,
  isAtMost,
  type Pattern,
  repeatedLevel,
  type Strategy,
  withoutTraces,
} from './strategy';

// Test points that meet the owner's limits each by itself, whatever their neighbours do.

type Criterion = (groups: DevelopmentNumericSummary, rule: DevelopmentAnalysisRule) => boolean;

const isPrecise: Criterion = ({ n, mean }, rule) =>
  n >= rule.minimumGroupSamplesPerPoint && isAtMost(mean, rule.maximumAverageGroupSizeMm);

/** Precise, and from run to run much the same. */
const isRepeatable: Criterion = (groups, rule) =>
  isPrecise(groups, rule) && isAtMost(groups.extremeSpread, rule.maximumGroupMeanSpreadMm);

const pointsThatMeet = (criterion: Criterion, { points, rule, rejected }: AnalysedStep) =>
  points.filter(
    (point) =>
      !rejected.has(point.testPointId) &&
      criterion(point.rawGroupSizeMm, rule) &&
      criterion(point.curatedGroupSizeMm, rule),
  );

const meanOfGroups = ({ mean }: DevelopmentNumericSummary): number => withoutTraces(mean ?? 0);
const groupMean = (point: DevelopmentPointAnalysis): number => meanOfGroups(point.curatedGroupSizeMm);

function groupPattern(
  points: readonly DevelopmentPointAnalysis[],
  evidenceLevel: EvidenceLevel,
): Pattern | null {
  if (points.length === 0) return null;
  return {
    points,
    centre: onlyOneOf(points),
    evidenceLevel,
    exclusionSensitive: points.some((point) => meanOfGroups(point.rawGroupSizeMm) !== groupMean(point)),
    score: Math.min(...points.map(groupMean)),
  };
}

const onlyOneOf = <Item>([first, ...others]: readonly Item[]): Item | null =>
  first && others.length === 0 ? first : null;

/** The one setting with the smallest groups; of equal ones, the first in the step. */
export const smallestGroup: Strategy = (step) => {
  const bySize = pointsThatMeet(isPrecise, step).sort((a, b) => groupMean(a) - groupMean(b));
  return groupPattern(bySize.slice(0, 1), repeatedLevel(step.runCount));
};

/** The settings whose groups were smaller still, whatever the rule says of them. */
export const smallerThan = (
  found: DevelopmentPointAnalysis | null | undefined,
  points: readonly DevelopmentPointAnalysis[],
): DevelopmentPointAnalysis[] =>
  points.filter((point) => found && point.curatedGroupSizeMm.n > 0 && groupMean(point) < groupMean(found));

/** Every setting with small enough groups, and if it is asked for, much the same from run to run. */
export const groupCriterionCandidate =
  ({ requireRepeatability = false } = {}): Strategy =>
  (step) => {
    const criterion = requireRepeatability ? isRepeatable : isPrecise;
    return groupPattern(pointsThatMeet(criterion, step), confirmedLevel(step.runCount));
  };

export const reliableFunction: Strategy = ({ points, rule, runCount, rejected }) => {
  const { minimumFunctionPassRate, minimumFunctionAttemptsPerPoint } = rule;
  if (minimumFunctionPassRate === null) return null;
  const reliable = points.filter(
    ({ testPointId, functionAttemptCount, functionPassRate }) =>
      !rejected.has(testPointId) &&
      functionAttemptCount >= minimumFunctionAttemptsPerPoint &&
      functionPassRate !== null &&
      functionPassRate >= minimumFunctionPassRate,
  );
  if (reliable.length === 0) return null;
  return {
    points: reliable,
    centre: onlyOneOf(reliable),
    evidenceLevel: repeatedLevel(runCount),
    exclusionSensitive: false,
    score: 1 - Math.min(...reliable.map(({ functionPassRate }) => functionPassRate ?? 0)),
  };
};

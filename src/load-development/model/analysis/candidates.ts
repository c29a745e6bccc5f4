import type { DevelopmentCandidate, DevelopmentPointAnalysis } from '../records/outcome-types';
import type { DevelopmentStep } from '../records/plan-types';
import type { DevelopmentRun } from '../records/run-types';
import { createDevelopmentId, type RandomSource } from '../values/ids';
import { comparablePoints, runsBehind, shotsPerGroup } from './comparable';
import { smallerThan } from './criteria';
import { bestOfOneRun } from './disagreeing-runs';
import { type CandidateModule, moduleOf } from './modules';
import { roundDevelopmentMetric } from './numeric-summary';
import { missingFor } from './rule-needs';
import { evidenceMetricOf, runsWithEvidence } from './run-evidence';
import { confirmedLevel, weakerLevel } from './strategy';
import { CANDIDATE_TEXTS, comparedAsAlike, disagreeing, noModuleFor, PASSED_OVER, WARNINGS } from './texts';

/** What is named because its groups were the smallest. */
const OF_SMALLEST: readonly CandidateModule['kind'][] = ['group_precision', 'seating_window'];

/** The test points of a step for whoever looks for candidates. */
export interface CountedPoints {
  points: readonly DevelopmentPointAnalysis[];
  /** The same with each group as if of so many shots, where not all were. */
  alike?: { points: readonly DevelopmentPointAnalysis[]; shots: number };
  /** What is compared, by runs. */
  runs: readonly DevelopmentRun[];
}

/** What the step's own rule finds, at most one candidate, and why there is none. */
export function findCandidates(
  step: DevelopmentStep,
  { points, alike, runs: comparedRuns }: CountedPoints,
  runs: readonly DevelopmentRun[],
  rejected: ReadonlySet<string>,
  randomSource?: RandomSource,
): { candidates: DevelopmentCandidate[]; warnings: string[] } {
  const { kind, analysisRule: rule } = step;
  const none = (...warnings: string[]) => ({ candidates: [], warnings });
  if (rule.strategy === 'manual_only') return none(WARNINGS.manualStep);
  const module = moduleOf(step);
  if (!module) return none(noModuleFor(kind));

  const metric = evidenceMetricOf(kind);
  const contributing = runsWithEvidence(runs, metric);
  const isRepeated = contributing.some(({ executionKind }) => executionKind === 'exact_repeat');
  if (contributing.length < rule.minimumCompatibleRuns || (rule.requireExactRepeat && !isRepeated)) {
    return none(...missingFor(step, points, runs));
  }

  const texts = CANDIDATE_TEXTS[module.kind];
  const { compared, leftOut, warnings } =
    metric === 'group'
      ? comparablePoints(points, alike?.points ?? points, contributing, rule)
      : { compared: points, leftOut: new Map<string, string>(), warnings: [] };
  const furtherWarnings = [
    ...warnings,
    ...(alike ? [comparedAsAlike(compared, alike.shots)] : []),
    ...(kind === 'matrix' ? [WARNINGS.matrix] : []),
  ];
  const found = module.find({ points: compared, rule, runCount: contributing.length, rejected });
  if (!found) {
    const untold = points.filter(({ testPointId }) => !leftOut.has(testPointId));
    return none(texts.none, ...missingFor(step, untold, runs), ...furtherWarnings);
  }
  const asRecorded = (point: DevelopmentPointAnalysis | null) =>
    points.find(({ testPointId }) => testPointId === point?.testPointId);
  const stillSmaller = smallerThan(found.centre ?? undefined, compared).map(asRecorded);
  const whyNot = (point: DevelopmentPointAnalysis): string => {
    const { testPointId, rawGroupSizeMm } = point;
    if (rejected.has(testPointId)) return PASSED_OVER.rejected;
    const reason = leftOut.get(testPointId);
    if (reason) return reason;
    if (alike && !stillSmaller.includes(point)) {
      return PASSED_OVER.shots(shotsPerGroup(contributing, testPointId) ?? alike.shots);
    }
    return rawGroupSizeMm.n < rule.minimumGroupSamplesPerPoint
      ? PASSED_OVER.groups(rawGroupSizeMm.n)
      : PASSED_OVER.exclusions;
  };
  // Runs that were shot elsewhere repeat nothing here, nor do those that contradict each other.
  const ownLevel = confirmedLevel(runsBehind(found.points, contributing, metric));
  const other =
    OF_SMALLEST.includes(module.kind) && ownLevel !== 'exploratory'
      ? bestOfOneRun(module, found, { points: compared, rule, rejected }, comparedRuns)
      : undefined;
  const pattern = {
    ...found,
    evidenceLevel: weakerLevel(found.evidenceLevel, other ? 'exploratory' : ownLevel),
    passedOver:
      module.kind === 'group_precision'
        ? smallerThan(asRecorded(found.centre), points).map((point) => ({
            label: point.label,
            why: whyNot(point),
          }))
        : [],
  };
  const candidate: DevelopmentCandidate = {
    id: createDevelopmentId('candidate', randomSource),
    kind: module.kind,
    testPointIds: pattern.points.map(({ testPointId }) => testPointId),
    centreTestPointId: pattern.centre?.testPointId ?? null,
    title: texts.title(pattern, kind),
    finding: texts.finding(pattern),
    evidenceLevel: pattern.evidenceLevel,
    exclusionSensitive: pattern.exclusionSensitive,
    score: roundDevelopmentMetric(pattern.score, module.decimals),
    requiresConfirmation: true,
  };
  const contradiction = other && found.centre ? [disagreeing(found.centre, other)] : [];
  return { candidates: [candidate], warnings: [...contradiction, ...furtherWarnings] };
}

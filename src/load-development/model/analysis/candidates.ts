import type { DevelopmentCandidate, DevelopmentPointAnalysis } from '../records/outcome-types';
import type { DevelopmentStep } from '../records/plan-types';
import type { DevelopmentRun } from '../records/run-types';
import { createDevelopmentId, type RandomSource } from '../values/ids';
import { comparablePoints, runsBehind } from './comparable';
import { smallerThan } from './criteria';
import { bestOfOneRun } from './disagreeing-runs';
import { type CandidateModule, moduleOf } from './modules';
import { roundDevelopmentMetric } from './numeric-summary';
import { missingFor } from './rule-needs';
import { evidenceMetricOf, runsWithEvidence } from './run-evidence';
import { confirmedLevel, weakerLevel } from './strategy';
import { CANDIDATE_TEXTS, disagreeing, noModuleFor, PASSED_OVER, WARNINGS } from './texts';

/** What is named because its groups were the smallest. */
const OF_SMALLEST: readonly CandidateModule['kind'][] = ['group_precision', 'seating_window'];

/** What the step's own rule finds, at most one candidate, and why there is none. */
export function findCandidates(
  step: DevelopmentStep,
  points: readonly DevelopmentPointAnalysis[],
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
      ? comparablePoints(points, contributing, rule)
      : { compared: points, leftOut: new Map<string, string>(), warnings: [] };
  const furtherWarnings = [...warnings, ...(kind === 'matrix' ? [WARNINGS.matrix] : [])];
  const found = module.find({ points: compared, rule, runCount: contributing.length, rejected });
  if (!found) {
    const untold = points.filter(({ testPointId }) => !leftOut.has(testPointId));
    return none(texts.none, ...missingFor(step, untold, runs), ...furtherWarnings);
  }
  const passedOver = ({ label, testPointId, rawGroupSizeMm: { n } }: DevelopmentPointAnalysis) => ({
    label,
    why: rejected.has(testPointId)
      ? PASSED_OVER.rejected
      : (leftOut.get(testPointId) ??
        (n < rule.minimumGroupSamplesPerPoint ? PASSED_OVER.groups(n) : PASSED_OVER.exclusions)),
  });
  // Runs that were shot elsewhere repeat nothing here, nor do those that contradict each other.
  const ownLevel = confirmedLevel(runsBehind(found.points, contributing, metric));
  const other =
    OF_SMALLEST.includes(module.kind) && ownLevel !== 'exploratory'
      ? bestOfOneRun(module, found, { points: compared, rule, rejected }, contributing)
      : undefined;
  const pattern = {
    ...found,
    evidenceLevel: weakerLevel(found.evidenceLevel, other ? 'exploratory' : ownLevel),
    passedOver: module.kind === 'group_precision' ? smallerThan(found, points).map(passedOver) : [],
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

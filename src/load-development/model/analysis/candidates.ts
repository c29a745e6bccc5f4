import type { DevelopmentCandidate, DevelopmentPointAnalysis } from '../records/outcome-types';
import type { DevelopmentStep } from '../records/plan-types';
import type { DevelopmentRun } from '../records/run-types';
import { createDevelopmentId, type RandomSource } from '../values/ids';
import { comparablePoints, runsBehind } from './comparable';
import { doubtsOf } from './doubts';
import { moduleOf } from './modules';
import { roundDevelopmentMetric } from './numeric-summary';
import { besideSmallest } from './passed-over';
import { missingFor } from './rule-needs';
import { evidenceMetricOf, runsWithEvidence } from './run-evidence';
import { settingsCompared } from './settings-compared';
import { confirmedLevel, weakerLevel } from './strategy';
import { CANDIDATE_TEXTS, comparedAsAlike, noModuleFor, WARNINGS } from './texts';

/** The test points of a step for whoever looks for candidates. */
export interface CountedPoints {
  points: readonly DevelopmentPointAnalysis[];
  /** Of how many shots the groups are that are compared. */
  groupShots?: number;
  /** The points with each group as if it were of so many, where not all were. */
  alike?: readonly DevelopmentPointAnalysis[];
  /** What each of the runs says alone, as it is compared. */
  byRun: readonly (readonly DevelopmentPointAnalysis[])[];
}

/** What the step's own rule finds, at most one candidate, and why there is none. */
export function findCandidates(
  step: DevelopmentStep,
  { points, alike, groupShots, byRun }: CountedPoints,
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
      ? comparablePoints(points, alike ?? points, contributing, rule)
      : { compared: points, leftOut: new Map<string, string>(), warnings: [] };
  const furtherWarnings = [
    ...warnings,
    ...(alike ? [comparedAsAlike(compared, groupShots!)] : []),
    ...(kind === 'matrix' ? [WARNINGS.matrix] : []),
  ];
  const all = { points: compared, rule, rejected, metric, byRun, groupShots };
  const beside = module.isComparison ? settingsCompared(all) : [];
  const found = module.find({ points: compared, rule, runCount: contributing.length, rejected });
  if (!found) {
    const untold = points.filter(({ testPointId }) => !leftOut.has(testPointId));
    return none(texts.none, ...beside, ...missingFor(step, untold, runs), ...furtherWarnings);
  }
  // Runs that were shot elsewhere repeat nothing here, nor do those that contradict each other, nor what chance does alone.
  const ownLevel = confirmedLevel(runsBehind(found.points, contributing, metric));
  const doubts = doubtsOf(module, found, all);
  const pattern = {
    ...found,
    evidenceLevel: weakerLevel(found.evidenceLevel, doubts.isSingle ? 'exploratory' : ownLevel),
    ...(module.kind === 'group_precision' &&
      besideSmallest(found, { points, compared, leftOut, rule, rejected, groupShots })),
  };
  const candidate: DevelopmentCandidate = {
    id: createDevelopmentId('candidate', randomSource),
    kind: module.kind,
    testPointIds: pattern.points.map(({ testPointId }) => testPointId),
    centreTestPointId: pattern.centre?.testPointId ?? null,
    title: texts.title(pattern, kind),
    // Whoever reads of a candidate, wherever that is, reads what there is to doubt in it.
    finding: [texts.finding(pattern), ...beside, ...doubts.texts].join(' '),
    evidenceLevel: pattern.evidenceLevel,
    exclusionSensitive: pattern.exclusionSensitive,
    score: roundDevelopmentMetric(pattern.score, module.decimals),
    requiresConfirmation: true,
  };
  return { candidates: [candidate], warnings: furtherWarnings };
}

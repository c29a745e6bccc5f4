import type { DevelopmentCandidate, DevelopmentPointAnalysis } from '../records/outcome-types';
import {
  CONFIRMING_KINDS,
  type DevelopmentStep,
  type DevelopmentStepKind,
  type DevelopmentStrategy,
} from '../records/plan-types';
import type { DevelopmentRun } from '../records/run-types';
import { createDevelopmentId, type RandomSource } from '../values/ids';
import { comparablePoints, runsBehind } from './comparable';
import {
  betterThanWorst,
  groupCriterionCandidate,
  reliableFunction,
  smallerThan,
  smallestGroup,
} from './criteria';
import { roundDevelopmentMetric } from './numeric-summary';
import { evidenceMetricOf, runsWithEvidence } from './run-evidence';
import { confirmedLevel, type Strategy, weakerLevel } from './strategy';
import {
  CANDIDATE_TEXTS,
  disagreeing,
  missingVelocities,
  noModuleFor,
  PASSED_OVER,
  tooFewRuns,
  WARNINGS,
} from './texts';
import { velocitySlope } from './velocity-slope';
import { centroidWindow, seatingWindow, velocityWindow, verticalWindow } from './windows';

interface CandidateModule {
  find: Strategy;
  kind: keyof typeof CANDIDATE_TEXTS;
  /** The steps that it understands. */
  steps: readonly DevelopmentStepKind[];
  /** Of the score; 4 unless it is a share or a slope. */
  decimals?: number;
}

const MODULES: Record<Exclude<DevelopmentStrategy, 'manual_only'>, CandidateModule> = {
  velocity_adjacent_window: { find: velocityWindow, kind: 'velocity_window', steps: ['velocity_ladder'] },
  seating_adjacent_window: { find: seatingWindow, kind: 'seating_window', steps: ['seating_depth'] },
  group_precision_threshold: { find: smallestGroup, kind: 'group_precision', steps: ['charge_groups'] },
  ocw_centroid_window: { find: centroidWindow, kind: 'ocw_window', steps: ['ocw'] },
  audette_vertical_window: { find: verticalWindow, kind: 'audette_window', steps: ['audette_ladder'] },
  function_pass_threshold: {
    find: reliableFunction,
    kind: 'function_pass',
    steps: ['magazine_function'],
    decimals: 6,
  },
  categorical_comparison: {
    find: groupCriterionCandidate(),
    kind: 'categorical_comparison',
    steps: ['component_comparison'],
  },
  temperature_trend: { find: velocitySlope, kind: 'temperature_trend', steps: ['temperature'], decimals: 6 },
  confirmation_repeatability: {
    find: groupCriterionCandidate({ requireRepeatability: true }),
    kind: 'confirmation_result',
    steps: CONFIRMING_KINDS,
  },
  matrix_cell_threshold: { find: groupCriterionCandidate(), kind: 'matrix_cell', steps: ['matrix'] },
};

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
  // Another release may know others.
  const module = Object.hasOwn(MODULES, rule.strategy) ? MODULES[rule.strategy] : null;
  if (!module?.steps.includes(kind)) return none(noModuleFor(kind));

  const metric = evidenceMetricOf(kind);
  const contributing = runsWithEvidence(runs, metric);
  const isRepeated = contributing.some(({ executionKind }) => executionKind === 'exact_repeat');
  if (contributing.length < rule.minimumCompatibleRuns || (rule.requireExactRepeat && !isRepeated)) {
    return none(tooFewRuns(rule.minimumCompatibleRuns, metric, rule.requireExactRepeat));
  }

  const texts = CANDIDATE_TEXTS[module.kind];
  const { compared, leftOut, warnings } =
    metric === 'group'
      ? comparablePoints(points, contributing, rule)
      : { compared: points, leftOut: new Map<string, string>(), warnings: [] };
  const furtherWarnings = [...warnings, ...(kind === 'matrix' ? [WARNINGS.matrix] : [])];
  const found = module.find({ points: compared, rule, runCount: contributing.length, rejected });
  if (!found) {
    const missing = metric === 'velocity' ? missingVelocities(points, rule) : [];
    return none(texts.none, ...missing, ...furtherWarnings);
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
  const better =
    OF_SMALLEST.includes(module.kind) && ownLevel !== 'exploratory'
      ? betterThanWorst(found, compared)
      : undefined;
  const pattern = {
    ...found,
    evidenceLevel: weakerLevel(found.evidenceLevel, better ? 'exploratory' : ownLevel),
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
  const contradiction = better && found.centre ? [disagreeing(found.centre, better)] : [];
  return { candidates: [candidate], warnings: [...contradiction, ...furtherWarnings] };
}

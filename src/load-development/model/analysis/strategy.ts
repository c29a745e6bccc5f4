import type { DevelopmentPointAnalysis, EvidenceLevel } from '../records/outcome-types';
import type { DevelopmentAnalysisRule } from '../records/plan-types';

/** Raw with everything, curated without what the owner excluded. */
export type EvidenceView = 'raw' | 'curated';

export interface AnalysedStep {
  points: readonly DevelopmentPointAnalysis[];
  rule: DevelopmentAnalysisRule;
  /** How many runs hold what the step measures. */
  runCount: number;
  /** Test points that the owner has refused: they still count, but no candidate names them. */
  rejected: ReadonlySet<string>;
}

/** Looks for what meets the owner's own limits in both views: an exclusion can never make a candidate. */
export type Strategy = (step: AnalysedStep) => Pattern | null;

/** A candidate before it is put into words. */
export interface Pattern {
  points: readonly DevelopmentPointAnalysis[];
  /** The single point that it names, if it names one. */
  centre: DevelopmentPointAnalysis | null;
  evidenceLevel: EvidenceLevel;
  exclusionSensitive: boolean;
  /** Lower is better. */
  score: number;
  slopeFpsPerC?: number;
  /** Settings with lower values that the rule passes over, and why. */
  passedOver?: readonly { label: string; why: string }[];
  /** Where it only is the best with all groups counted as of so many shots. */
  asGroupsOf?: number;
}

export function repeatedLevel(runCount: number): EvidenceLevel {
  return runCount >= 2 ? 'repeated_pattern' : 'exploratory';
}

export function confirmedLevel(runCount: number): EvidenceLevel {
  return runCount >= 3 ? 'confirmed_selected_runs' : repeatedLevel(runCount);
}

const LEVELS: readonly EvidenceLevel[] = [
  'inconclusive',
  'exploratory',
  'repeated_pattern',
  'confirmed_selected_runs',
];

export const weakerLevel = (one: EvidenceLevel, other: EvidenceLevel): EvidenceLevel =>
  LEVELS[Math.min(LEVELS.indexOf(one), LEVELS.indexOf(other))]!;

/** What was found beside others is held to them: whether it meets the owner's limits is another question. */
export function withoutLimits(rule: DevelopmentAnalysisRule): DevelopmentAnalysisRule {
  const isSet = (limit: number | null) => (limit === null ? null : Number.POSITIVE_INFINITY);
  return {
    ...rule,
    maximumVelocitySpreadFps: isSet(rule.maximumVelocitySpreadFps),
    maximumWithinPointSdFps: isSet(rule.maximumWithinPointSdFps),
    maximumAverageGroupSizeMm: isSet(rule.maximumAverageGroupSizeMm),
    maximumGroupMeanSpreadMm: isSet(rule.maximumGroupMeanSpreadMm),
    maximumCentroidSpreadMm: isSet(rule.maximumCentroidSpreadMm),
    maximumVerticalSpreadMm: isSet(rule.maximumVerticalSpreadMm),
    minimumVelocitySamplesPerPoint: 1,
    minimumGroupSamplesPerPoint: 1,
    minimumImpactSamplesPerPoint: 1,
  };
}

/** What a person would get: binary fractions leave traces, so that 10.3 - 10 comes to 0.3000000000000007. */
export function withoutTraces(value: number): number {
  return Number(value.toFixed(11));
}

/** Neither a missing value nor one without a limit is. */
export function isAtMost(value: number | null, limit: number | null): value is number {
  return value !== null && limit !== null && withoutTraces(value) <= limit;
}

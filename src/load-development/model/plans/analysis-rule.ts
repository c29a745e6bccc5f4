/*
 * Supplies the default analysis rule and turns a partly filled one into a complete, checked rule.
 * Each numeric member is taken from the given rule, or from the manual one where that is null or
 * absent, and goes through its own check, which returns the value or throws with the member's
 * label. Strategy and the demand for an exact repeat have no check there and are settled at the
 * end.
 */
import type { DevelopmentAnalysisRule } from '../records/plan-types';
import { typedCount } from '../values/field-rules';
import { immutableDevelopmentSnapshot } from '../values/fingerprint';

/** The rule of a step whose results the owner judges alone. */
export const MANUAL_DEVELOPMENT_ANALYSIS_RULE: Readonly<DevelopmentAnalysisRule> =
  immutableDevelopmentSnapshot({
    strategy: 'manual_only',
    adjacentPointCount: 3,
    maximumVelocitySpreadFps: null,
    maximumWithinPointSdFps: null,
    maximumAverageGroupSizeMm: null,
    maximumGroupMeanSpreadMm: null,
    maximumCentroidSpreadMm: null,
    maximumVerticalSpreadMm: null,
    maximumAbsoluteVelocitySlopeFpsPerC: null,
    minimumFunctionPassRate: null,
    minimumFunctionAttemptsPerPoint: 5,
    minimumImpactSamplesPerPoint: 1,
    minimumVelocitySamplesPerPoint: 3,
    minimumGroupSamplesPerPoint: 2,
    minimumCompatibleRuns: 2,
    requireExactRepeat: true,
  });

/** A check of one member: returns what the rule holds, or fails with the member's label. */
type Check = (value: unknown, label: string) => number | null;

const countUpTo =
  (maximum: number): Check =>
  (value, label) =>
    typedCount(value, label, maximum);

/**
 * Null means that no limit is set, and passes. Zero, negative numbers, NaN, infinity and numbers
 * written as text are refused.
 */
const positiveLimit: Check = (value, label) => {
  if (value === null) return null;
  if (typeof value === 'number' && Number.isFinite(value) && value > 0) return value;
  throw new Error(`${label} must be a positive number.`);
};

const share: Check = (value, label) => {
  if (value === null) return null;
  // Both ends are allowed, so 0 and 1 pass. NaN fails both comparisons and is refused without a
  // test of its own.
  if (typeof value === 'number' && value >= 0 && value <= 1) return value;
  throw new Error(`${label} must be from 0 to 1.`);
};

/**
 * Every member but these two must have an entry in the table below: a new one in the rule's type
 * doesn't compile until it has a check and a label.
 */
type CheckedMember = Exclude<keyof DevelopmentAnalysisRule, 'strategy' | 'requireExactRepeat'>;

/** In this order: the first wrong member is the one the owner reads about. */
const CHECKS: Record<CheckedMember, [check: Check, label: string]> = {
  adjacentPointCount: [countUpTo(12), 'Adjacent analysis point count'],
  maximumVelocitySpreadFps: [positiveLimit, 'Maximum velocity spread'],
  maximumWithinPointSdFps: [positiveLimit, 'Maximum within-point velocity SD'],
  maximumAverageGroupSizeMm: [positiveLimit, 'Maximum average group size'],
  maximumGroupMeanSpreadMm: [positiveLimit, 'Maximum group-mean spread'],
  maximumCentroidSpreadMm: [positiveLimit, 'Maximum centroid spread'],
  maximumVerticalSpreadMm: [positiveLimit, 'Maximum vertical spread'],
  maximumAbsoluteVelocitySlopeFpsPerC: [positiveLimit, 'Maximum absolute velocity slope'],
  minimumFunctionPassRate: [share, 'Minimum function pass rate'],
  minimumFunctionAttemptsPerPoint: [countUpTo(1000), 'Minimum function attempts per point'],
  minimumImpactSamplesPerPoint: [countUpTo(1000), 'Minimum impact samples per point'],
  minimumVelocitySamplesPerPoint: [countUpTo(200), 'Minimum velocity samples per point'],
  minimumGroupSamplesPerPoint: [countUpTo(200), 'Minimum group samples per point'],
  minimumCompatibleRuns: [countUpTo(50), 'Minimum compatible runs'],
};

/** The given rule with the manual one's values where it says nothing. */
export function normalizedAnalysisRule(
  given: Partial<DevelopmentAnalysisRule> | null | undefined,
): DevelopmentAnalysisRule {
  const checked: Partial<Record<CheckedMember, number | null>> = {};
  for (const member of Object.keys(CHECKS) as CheckedMember[]) {
    const [check, label] = CHECKS[member];
    // Defaults are filled in before the check. A count given as null therefore becomes the manual
    // one's, such as 5 function attempts, and never reaches its check as null.
    checked[member] = check(given?.[member] ?? MANUAL_DEVELOPMENT_ANALYSIS_RULE[member], label);
  }
  // The order matters: the checked values come after the given ones, so that a null or undefined
  // in the given rule can't wipe out a default. An exact repeat is waived only by an explicit
  // false; null or nothing leaves it required.
  return {
    ...MANUAL_DEVELOPMENT_ANALYSIS_RULE,
    ...given,
    ...checked,
    strategy: given?.strategy ?? MANUAL_DEVELOPMENT_ANALYSIS_RULE.strategy,
    requireExactRepeat: given?.requireExactRepeat !== false,
  } as DevelopmentAnalysisRule;
}

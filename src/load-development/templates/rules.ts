import { MANUAL_DEVELOPMENT_ANALYSIS_RULE } from '../model/plans/analysis-rule';
import type { DevelopmentAnalysisRule, DevelopmentStrategy } from '../model/records/plan-types';

const rule = (
  strategy: DevelopmentStrategy,
  limits: Partial<DevelopmentAnalysisRule> = {},
): DevelopmentAnalysisRule => ({ ...MANUAL_DEVELOPMENT_ANALYSIS_RULE, strategy, ...limits });

const GROUPS = {
  maximumAverageGroupSizeMm: 30,
  minimumGroupSamplesPerPoint: 2,
  minimumCompatibleRuns: 2,
  requireExactRepeat: true,
};

/** Alike from run to run, too. */
const REPEATABLE_GROUPS = { ...GROUPS, maximumGroupMeanSpreadMm: 10 };

/** How the built-in steps judge their results, until the owner says otherwise. */
export const TEMPLATE_RULES = {
  manual: rule('manual_only'),
  groups: rule('group_precision_threshold', GROUPS),
  seating: rule('seating_adjacent_window', REPEATABLE_GROUPS),
  ocw: rule('ocw_centroid_window', {
    ...GROUPS,
    adjacentPointCount: 3,
    maximumCentroidSpreadMm: 20,
    maximumAverageGroupSizeMm: 40,
  }),
  audette: rule('audette_vertical_window', {
    adjacentPointCount: 3,
    maximumVerticalSpreadMm: 20,
    minimumImpactSamplesPerPoint: 1,
    minimumCompatibleRuns: 1,
    requireExactRepeat: false,
  }),
  velocity: rule('velocity_adjacent_window', {
    maximumVelocitySpreadFps: 20,
    maximumWithinPointSdFps: 15,
    minimumVelocitySamplesPerPoint: 3,
    minimumCompatibleRuns: 2,
    requireExactRepeat: true,
  }),
  components: rule('categorical_comparison', GROUPS),
  temperature: rule('temperature_trend', {
    maximumAbsoluteVelocitySlopeFpsPerC: 2,
    minimumVelocitySamplesPerPoint: 3,
    minimumCompatibleRuns: 2,
    requireExactRepeat: true,
  }),
  function: rule('function_pass_threshold', {
    minimumFunctionPassRate: 1,
    minimumFunctionAttemptsPerPoint: 5,
    minimumCompatibleRuns: 1,
    requireExactRepeat: false,
  }),
  repeatability: rule('confirmation_repeatability', REPEATABLE_GROUPS),
  matrix: rule('matrix_cell_threshold', GROUPS),
} as const;

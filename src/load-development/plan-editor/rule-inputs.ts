import { textOf } from '../../shared/stored-values';
import type {
  DevelopmentAnalysisRule,
  DevelopmentStep,
  DevelopmentStrategy,
} from '../model/records/plan-types';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { type Edit, typed } from './inputs';
import { changeStep } from './steps';

type RuleNumber = {
  [Name in keyof DevelopmentAnalysisRule]: DevelopmentAnalysisRule[Name] extends number | null ? Name : never;
}[keyof DevelopmentAnalysisRule];

/** A number of a step's rule: a count within its bounds, or a threshold that may be left out. */
export interface RuleInput {
  field: RuleNumber;
  label: string;
  bounds?: readonly [least: number, most: number];
  /** The threshold is a part of a whole. */
  isShare?: boolean;
}

const RUNS: RuleInput = {
  field: 'minimumCompatibleRuns',
  label: 'Minimum compatible runs',
  bounds: [1, 50],
};
const ADJACENT: RuleInput = { field: 'adjacentPointCount', label: 'Adjacent points', bounds: [3, 12] };

const samples = (field: RuleNumber, label: string, most = 200): RuleInput => ({
  field,
  label,
  bounds: [1, most],
});
const threshold = (field: RuleNumber, label: string): RuleInput => ({ field, label });

const GROUPS = samples('minimumGroupSamplesPerPoint', 'Minimum groups / point');
const VELOCITIES = samples('minimumVelocitySamplesPerPoint', 'Minimum velocities / point');
const GROUP_MEAN = threshold('maximumAverageGroupSizeMm', 'Maximum group mean (mm)');

/** What each way of finding a candidate asks for, in the order in which it is asked. */
const INPUTS: Readonly<Record<DevelopmentStrategy, readonly RuleInput[]>> = {
  manual_only: [],
  velocity_adjacent_window: [
    ADJACENT,
    RUNS,
    threshold('maximumVelocitySpreadFps', 'Maximum window spread (fps)'),
    threshold('maximumWithinPointSdFps', 'Maximum point SD (fps)'),
    VELOCITIES,
  ],
  seating_adjacent_window: [
    ADJACENT,
    RUNS,
    threshold('maximumAverageGroupSizeMm', 'Maximum average group (mm)'),
    threshold('maximumGroupMeanSpreadMm', 'Maximum group-mean spread (mm)'),
    GROUPS,
  ],
  group_precision_threshold: [RUNS, GROUP_MEAN, samples('minimumGroupSamplesPerPoint', 'Minimum groups')],
  ocw_centroid_window: [
    ADJACENT,
    RUNS,
    threshold('maximumCentroidSpreadMm', 'Maximum centroid separation (mm)'),
    threshold('maximumAverageGroupSizeMm', 'Optional maximum group mean (mm)'),
    GROUPS,
  ],
  audette_vertical_window: [
    ADJACENT,
    RUNS,
    threshold('maximumVerticalSpreadMm', 'Maximum vertical spread (mm)'),
    samples('minimumImpactSamplesPerPoint', 'Minimum impacts / point'),
  ],
  function_pass_threshold: [
    RUNS,
    { ...threshold('minimumFunctionPassRate', 'Minimum pass rate (0–1)'), isShare: true },
    samples('minimumFunctionAttemptsPerPoint', 'Minimum cycles / point', 1000),
  ],
  temperature_trend: [
    RUNS,
    threshold('maximumAbsoluteVelocitySlopeFpsPerC', 'Maximum absolute slope (fps/°C)'),
    VELOCITIES,
  ],
  categorical_comparison: [RUNS, GROUP_MEAN, GROUPS],
  confirmation_repeatability: [
    RUNS,
    GROUP_MEAN,
    threshold('maximumGroupMeanSpreadMm', 'Maximum run-to-run spread (mm)'),
    GROUPS,
  ],
  matrix_cell_threshold: [RUNS, GROUP_MEAN, GROUPS],
};

export const ruleInputsOf = (strategy: DevelopmentStrategy): readonly RuleInput[] =>
  Object.hasOwn(INPUTS, strategy) ? INPUTS[strategy] : [RUNS];

export const developmentAnalysisFieldsForStrategy = (strategy: DevelopmentStrategy): ReadonlySet<string> =>
  new Set(ruleInputsOf(strategy).map(({ field }) => field));

const ruleKeyPrefix = (stepId: string) => `step.${stepId}.analysis.`;

/** The texts of a step's rule that another way of finding candidates has no use for. */
export function obsoleteDevelopmentAnalysisRawKeys(
  stepId: string,
  strategy: DevelopmentStrategy,
  keys: readonly string[],
): string[] {
  const prefix = ruleKeyPrefix(stepId);
  const fields = developmentAnalysisFieldsForStrategy(strategy);
  return keys.filter((key) => key.startsWith(prefix) && !fields.has(key.slice(prefix.length)));
}

export const ruleKey = (stepId: string, { field }: RuleInput): string => ruleKeyPrefix(stepId) + field;

/** What an input shows: its text as it was typed, else what the rule says. */
export const ruleText = (
  { rawInputByKey }: PlanEditorState,
  { id, analysisRule }: DevelopmentStep,
  input: RuleInput,
): string => rawInputByKey[ruleKey(id, input)] ?? textOf(analysisRule[input.field]);

/** The whole number in a text; null for anything else, "7.0" included. */
export function completeInteger(text: string): number | null {
  const digits = text.trim();
  return /^[+-]?\d+$/.test(digits) ? Number(digits) : null;
}

const DECIMAL = /^[+-]?(?:\d+(?:[.,]\d+)?|[.,]\d+)$/;

/**
 * The rule's value for a text; undefined while the text gives none. What no revision takes is refused here: under another
 * strategy the field is gone, and nobody could correct it.
 */
function readRuleValue({ bounds, isShare }: RuleInput, text: string): number | null | undefined {
  if (bounds) {
    const count = completeInteger(text);
    return count !== null && count >= bounds[0] && count <= bounds[1] ? count : undefined;
  }
  const plain = text.trim();
  if (plain === '') return null;
  const value = DECIMAL.test(plain) ? Number(plain.replace(',', '.')) : Number.NaN;
  return (isShare ? value >= 0 && value <= 1 : value > 0) ? value : undefined;
}

export const enterRuleNumber =
  (stepId: string, input: RuleInput, text: string): Edit =>
  (state) => {
    const value = readRuleValue(input, text);
    const kept = typed(state, ruleKey(stepId, input), text, value !== undefined);
    if (value === undefined) return kept;
    return changeStep(stepId, ({ analysisRule }) => ({
      analysisRule: { ...analysisRule, [input.field]: value },
    }))(kept);
  };

/** What was typed for the old strategy alone must not hold up a commit. */
export const chooseStrategy =
  (stepId: string, strategy: DevelopmentStrategy): Edit =>
  (state) => {
    const obsolete = new Set(
      obsoleteDevelopmentAnalysisRawKeys(stepId, strategy, Object.keys(state.rawInputByKey)),
    );
    const rawInputByKey = Object.fromEntries(
      Object.entries(state.rawInputByKey).filter(([key]) => !obsolete.has(key)),
    );
    const unappliedInputKeys = state.unappliedInputKeys.filter((key) => !obsolete.has(key));
    return changeStep(stepId, ({ analysisRule }) => ({ analysisRule: { ...analysisRule, strategy } }))({
      ...state,
      rawInputByKey,
      unappliedInputKeys,
    });
  };

import { useMemo } from 'react';
import { Text } from 'react-native';
import { LdChip } from '../../../ui/strong/LdChip';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { DevelopmentStep, DevelopmentStrategy } from '../../model/records/plan-types';
import { spaced } from '../../model/values/words';
import { ruleField } from '../../plan-editor/fields';
import { chooseStrategy, ruleInputsOf } from '../../plan-editor/rule-inputs';
import { changeStep } from '../../plan-editor/steps';
import { Fold } from '../Fold';
import { Choices } from './Choices';
import { PlanFields } from './PlanFields';
import { usePlanEditor } from './plan-context';

const STRATEGIES: readonly DevelopmentStrategy[] = [
  'manual_only',
  'velocity_adjacent_window',
  'seating_adjacent_window',
  'group_precision_threshold',
  'ocw_centroid_window',
  'audette_vertical_window',
  'function_pass_threshold',
  'categorical_comparison',
  'temperature_trend',
  'confirmation_repeatability',
  'matrix_cell_threshold',
];

const MANUAL = 'No automatic candidate will be proposed for this step.';

/** When the app may call a result a candidate: the owner's own limits. */
export function RulePanel({ step: { id, analysisRule }, isOff }: { step: DevelopmentStep; isOff: boolean }) {
  const { edit } = usePlanEditor();
  const { strategy, requireExactRepeat } = analysisRule;
  const fields = useMemo(() => ruleInputsOf(strategy).map((input) => ruleField(id, input)), [id, strategy]);
  return (
    <Fold summary={spaced(strategy)} title="DETERMINISTIC CANDIDATE RULE">
      <Text style={common.muted}>
        A candidate is emitted only when this persisted, user-reviewed threshold is met. Unsupported methods
        stay descriptive and inconclusive.
      </Text>
      <Choices
        caption="STRATEGY"
        disabled={isOff}
        onChoose={(chosen) => edit(chooseStrategy(id, chosen))}
        options={STRATEGIES}
        value={strategy}
      />
      {strategy === 'manual_only' ? (
        <LdNotice>{MANUAL}</LdNotice>
      ) : (
        <>
          <PlanFields fields={fields} />
          <LdChip
            disabled={isOff}
            label="REQUIRE EXACT REPEAT"
            onPress={() =>
              edit(
                changeStep(id, (before) => ({
                  analysisRule: { ...before.analysisRule, requireExactRepeat: !requireExactRepeat },
                })),
              )
            }
            selected={requireExactRepeat}
          />
        </>
      )}
    </Fold>
  );
}

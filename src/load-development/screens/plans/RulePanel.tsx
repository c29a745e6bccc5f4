/*
 * Edits the rule by which a step's results may become a candidate. The chosen strategy decides
 * which inputs exist: their fields are derived from it, and the fold uses the same list to know
 * which form keys are its own. Each change is an edit to the step with this id; the manual
 * strategy replaces the inputs with a notice.
 */
import { useMemo } from 'react';
import { spaced } from '../../../shared/words';
import { QuietLine } from '../../../ui/QuietLine';
import { LdChip } from '../../../ui/strong/LdChip';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { LdNotice } from '../../../ui/strong/panels';
import { DEVELOPMENT_STRATEGIES, type DevelopmentStep } from '../../model/records/plan-types';
import { chooseStrategy, ruleInputsOf } from '../../plan-editor/rule-inputs';
import { ruleField } from '../../plan-editor/step-fields';
import { changeStep } from '../../plan-editor/steps';
import { FieldPairs } from '../FieldPairs';
import { FormFold } from '../FormFold';
import { usePlanEditor } from './plan-context';

const THRESHOLD =
  'A candidate is emitted only when this persisted, user-reviewed threshold is met. Unsupported methods stay descriptive and inconclusive.';
const MANUAL = 'No automatic candidate will be proposed for this step.';

/** When the app may call a result a candidate: the owner's own limits. */
export function RulePanel({ step: { id, analysisRule }, isOff }: { step: DevelopmentStep; isOff: boolean }) {
  const { edit } = usePlanEditor();
  // The repeat chip flips the value read here, but spreads the rule as it is when the edit runs,
  // so the strategy and the other limits are kept.
  const { strategy, requireExactRepeat } = analysisRule;
  // Rebuilt only for another step or strategy. Keys that belong to a strategy no longer chosen
  // drop out of the list, and the fold stops answering for them.
  const fields = useMemo(() => ruleInputsOf(strategy).map((input) => ruleField(id, input)), [id, strategy]);
  return (
    <FormFold
      holds={(key) => fields.some((field) => field.key === key)}
      summary={spaced(strategy)}
      title="DETERMINISTIC CANDIDATE RULE"
    >
      <QuietLine onStrong texts={[THRESHOLD]} />
      <LdChoices
        caption="STRATEGY"
        disabled={isOff}
        onChoose={(chosen) => edit(chooseStrategy(id, chosen))}
        options={DEVELOPMENT_STRATEGIES}
        value={strategy}
      />
      {strategy === 'manual_only' ? (
        <LdNotice>{MANUAL}</LdNotice>
      ) : (
        <>
          <FieldPairs fields={fields} />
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
    </FormFold>
  );
}

import { Text } from 'react-native';
import { FormInput } from '../../../ui/form/FormInput';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { contentOf } from '../../plan-editor/editing-state';
import { BRANCH, TEMPLATE } from '../../plan-editor/fields';
import { useIsLocked, useWorkbench } from '../bench-context';
import { usePlanContent, usePlanEditor } from './plan-context';

/** Another direction for the plan, or its structure for other plans. */
export function BranchSection() {
  const { do: bench } = useWorkbench();
  const { getState, isPending, isReadOnly } = usePlanEditor();
  const isOff = useIsLocked() || isReadOnly();
  const branchLabel = usePlanContent((content) => content.branchLabel);
  const templateName = usePlanContent((content) => content.templateName);

  function branch() {
    const { content } = getState();
    const reason = content.revisionReason.trim() || `Branch: ${branchLabel}`;
    void bench.branchPlan(branchLabel, reason, contentOf(content));
  }

  return (
    <LdSection eyebrow="CHANGE DIRECTION WITHOUT LOSING HISTORY" title="Branch or reuse this workflow">
      <FormInput field={BRANCH} />
      <LdButton
        disabled={isOff || isPending() || branchLabel.trim() === ''}
        label="BRANCH FROM THIS REVISION"
        onPress={branch}
      />
      <FormInput field={TEMPLATE} />
      <LdButton
        disabled={isOff || templateName.trim() === ''}
        label="SAVE TO MY TEMPLATES"
        onPress={() => void bench.saveAsTemplate(templateName, getState().content.steps)}
      />
      <Text style={common.muted}>
        Templates retain the workflow structure, point count, units and shot counts. Powder charges, seating
        values, component lots and recipe details are removed.
      </Text>
    </LdSection>
  );
}

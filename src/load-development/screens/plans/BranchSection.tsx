import { useState } from 'react';
import { Text } from 'react-native';
import { FormInput } from '../../../ui/form/FormInput';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { contentOf } from '../../plan-editor/editing-state';
import { BRANCH, TEMPLATE } from '../../plan-editor/fields';
import { useIsLocked, useWorkbench } from '../bench-context';
import { useIsPlanPending, usePlanContent, usePlanEditor } from './plan-context';

const branchNote = (name: string) => `The plan goes on in “${name.trim()}” now.`;
const templateNote = (name: string) => `“${name.trim()}” is in your template library.`;

/** Another direction for the plan, or its structure for other plans. */
export function BranchSection() {
  const { do: bench } = useWorkbench();
  const { getState, isReadOnly } = usePlanEditor();
  const isPending = useIsPlanPending();
  const isOff = useIsLocked() || isReadOnly();
  const branchLabel = usePlanContent((content) => content.branchLabel);
  const templateName = usePlanContent((content) => content.templateName);

  /** The branch and the template that were made here last: nothing else on the page tells of them. */
  const [made, setMade] = useState({ branch: '', template: '' });

  async function branch() {
    const { content } = getState();
    const reason = content.revisionReason.trim() || `Branch: ${branchLabel}`;
    const isMade = await bench.branchPlan(branchLabel, reason, contentOf(content));
    setMade({ branch: isMade ? branchLabel : '', template: '' });
  }

  async function saveTemplate() {
    const isMade = await bench.saveAsTemplate(templateName, getState().content.steps);
    setMade({ branch: '', template: isMade ? templateName : '' });
  }

  return (
    <LdSection eyebrow="CHANGE DIRECTION WITHOUT LOSING HISTORY" title="Branch or reuse this workflow">
      <FormInput field={BRANCH} />
      <LdButton
        disabled={isOff || isPending || branchLabel.trim() === ''}
        label="BRANCH FROM THIS REVISION"
        onPress={() => void branch()}
      />
      {made.branch && <LdNotice>{branchNote(made.branch)}</LdNotice>}
      <FormInput field={TEMPLATE} />
      <LdButton
        disabled={isOff || templateName.trim() === ''}
        label="SAVE TO MY TEMPLATES"
        onPress={() => void saveTemplate()}
      />
      {made.template && <LdNotice>{templateNote(made.template)}</LdNotice>}
      <Text style={common.muted}>
        Templates retain the workflow structure, point count, units and shot counts. Powder charges, seating
        values, component lots and recipe details are removed.
      </Text>
    </LdSection>
  );
}

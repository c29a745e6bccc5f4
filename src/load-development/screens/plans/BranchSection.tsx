/*
 * Takes the plan further in two ways: as a branch that goes on under another name, or as a
 * template made of its steps. The names are typed into the plan's own form, so they are read from
 * the plan editor's content, checked by the form on a press, and handed to the workbench's
 * actions. A branch is given no content and waits until nothing is pending, while a template is
 * given the steps as they stand in the editor. What was made last is held in local state and shown
 * as a notice.
 */
import { useState } from 'react';
import { useFormState } from '../../../ui/form/Form';
import { FormInput } from '../../../ui/form/FormInput';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice, LdSection } from '../../../ui/strong/panels';
import { BRANCH, REASON, TEMPLATE } from '../../plan-editor/fields';
import { useBench, useIsLocked } from '../bench-context';
import { useIsPlanPending, usePlanContent, usePlanEditor } from './plan-context';

const branchNote = (name: string) => `The plan goes on in “${name.trim()}” now.`;
const templateNote = (name: string) => `“${name.trim()}” is in your template library.`;
const DRAFT_NOTE =
  'A draft without your names, values and notes is in your template library. Submit it there to share it.';
const STRUCTURE_ONLY =
  'Templates retain the workflow structure, point count, units and shot counts. Powder charges, seating values, component lots and recipe details are removed.';

/** Another direction for the plan, or its structure for other plans. */
export function BranchSection() {
  const { workbench, planEditors } = useBench();
  const { do: bench } = workbench;
  const { getState, isReadOnly } = usePlanEditor();
  const { check } = useFormState();
  const isPending = useIsPlanPending();
  // The hook stands on the left because || can skip its right side: behind isReadOnly it wouldn't
  // be called in every render, which React forbids.
  const isOff = useIsLocked() || isReadOnly();
  const branchLabel = usePlanContent((content) => content.branchLabel);
  const templateName = usePlanContent((content) => content.templateName);
  const hasSteps = usePlanContent((content) => content.steps.length > 0);

  /** The branch or the template that was made here last: nothing else on the page tells of it. */
  const [made, setMade] = useState({ branch: '', template: '' });

  async function branch() {
    if (!check([BRANCH, REASON])) return;
    const { content } = getState();
    // A reason of blanks alone gives way to the label: with “Light” it becomes “Branch: Light”.
    const reason = content.revisionReason.trim() || `Branch: ${branchLabel}`;
    const isMade = await bench.branchPlan(branchLabel, reason);
    // Each attempt rewrites both entries, so one notice shows at a time, and a failed attempt
    // clears the notice before it.
    setMade({ branch: isMade ? branchLabel : '', template: '' });
  }

  async function saveTemplate(publish: boolean) {
    if (!check([TEMPLATE])) return;
    // The steps are read at the press and not at the last render, with changes that no revision
    // holds yet.
    const isMade = await bench.saveAsTemplate(templateName, publish, getState().content.steps);
    const note = publish ? DRAFT_NOTE : templateNote(templateName);
    setMade({ branch: '', template: isMade ? note : '' });
  }

  const openLibrary = () =>
    planEditors.leaveFor({
      view: 'templates',
      rifleProjectileProfileId: workbench.place().profile?.id,
    });

  return (
    <LdSection eyebrow="CHANGE DIRECTION WITHOUT LOSING HISTORY" title="Branch or reuse this workflow">
      <FormInput field={BRANCH} />
      <LdButton
        disabled={isOff || isPending || branchLabel.trim() === ''}
        label="BRANCH FROM THIS REVISION"
        onPress={() => void branch()}
      />
      {made.branch !== '' && <LdNotice>{branchNote(made.branch)}</LdNotice>}
      <FormInput field={TEMPLATE} />
      <LdButton
        disabled={isOff || templateName.trim() === ''}
        label="SAVE TO MY TEMPLATES"
        onPress={() => void saveTemplate(false)}
      />
      <LdButton
        disabled={isOff || templateName.trim() === '' || !hasSteps}
        label="PUBLISH TEMPLATE DRAFT"
        onPress={() => void saveTemplate(true)}
      />
      {made.template !== '' && (
        <>
          <LdNotice>{made.template}</LdNotice>
          <LdButton label="TEMPLATE LIBRARY" onPress={() => void openLibrary()} />
        </>
      )}
      <QuietLine onStrong texts={[STRUCTURE_ONLY]} />
    </LdSection>
  );
}

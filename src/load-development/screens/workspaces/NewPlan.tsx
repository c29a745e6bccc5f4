/*
 * Makes a plan for one profile out of a name and a template. Every change goes to the component's
 * state and to the unsaved forms together, and the first render reads it back from there, so a
 * half-filled form outlives the component. Once the workbench has made the plan, the kept copy is
 * dropped.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { useSubject } from '../../../core/core-context';
import { createUnsavedForms } from '../../../core/unsaved-forms';
import { membersOf, textOf } from '../../../shared/stored-values';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdOneOfMany } from '../../../ui/strong/LdChoices';
import { LdInput } from '../../../ui/strong/LdInput';
import { LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { WorkflowTemplate } from '../../model/records/plan-types';
import { BUILT_IN_DEVELOPMENT_TEMPLATES } from '../../templates/built-in';
import { useIsLocked, useWorkbench } from '../bench-context';

interface NewPlanProps {
  profileId: string;
  /** The workspace has none yet. */
  isFirst: boolean;
  /** The owner's own. */
  templates: readonly WorkflowTemplate[];
}

/** A name and a template make a plan. What was begun is still there when the phone has rung. */
export function NewPlan({ profileId, isFirst, templates }: NewPlanProps) {
  const { do: bench } = useWorkbench();
  const unsaved = useSubject(createUnsavedForms);
  const isLocked = useIsLocked();
  // The profile is part of the name, so a draft begun in one workspace doesn't turn up in another.
  // The draft is read once per mount and not again when the name changes.
  const formName = `development-plan ${profileId}`;
  const [form, setForm] = useState(() => {
    const { title, templateId } = membersOf(unsaved.read(formName));
    return { title: textOf(title), templateId: textOf(templateId) };
  });
  const offered = [...BUILT_IN_DEVELOPMENT_TEMPLATES, ...templates];
  // An id that fits no offered template, as when one of the owner's own has gone since, falls to
  // the first in the list, where the built-in ones lead. `form.templateId` isn't corrected, so the
  // earlier choice counts again if that template comes back. The `!` needs a list that isn't
  // empty.
  const chosen = offered.find(({ id }) => id === form.templateId) ?? offered[0]!;

  function enter(change: Partial<typeof form>) {
    // Built once and given to both places, because `form` still has the old values right after
    // `setForm`. Keeping `form` instead would leave the draft one change behind.
    const entered = { ...form, ...change };
    setForm(entered);
    unsaved.keep(formName, entered);
  }

  async function create() {
    // After a failure the draft is still kept, so the owner can try again. The name is passed as
    // it was typed: the button tests it without its blanks but doesn't trim it.
    if (await bench.createPlan(form.title, chosen)) unsaved.keep(formName, null);
  }

  return (
    <LdSection eyebrow="EDITABLE STARTING POINT" title={isFirst ? 'Create a plan' : 'Create another plan'}>
      <LdInput
        disabled={isLocked}
        label="Plan name"
        onChangeText={(title) => enter({ title })}
        placeholder="140 ELD-M development"
        value={form.title}
      />
      <LdOneOfMany
        caption="START FROM"
        disabled={isLocked}
        labelOf={(templateId) => offered.find(({ id }) => id === templateId)?.name.toUpperCase() ?? ''}
        onChoose={(templateId) => enter({ templateId })}
        options={offered.map(({ id }) => id)}
        value={chosen.id}
      />
      <Text style={common.text}>{chosen.description}</Text>
      <LdButton
        disabled={isLocked || form.title.trim() === ''}
        label="CREATE ADAPTABLE PLAN"
        onPress={create}
        primary
      />
    </LdSection>
  );
}

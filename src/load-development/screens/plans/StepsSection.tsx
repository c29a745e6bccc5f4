/*
 * Lists the steps of the draft as cards in plan order, with a button to add another and the reason
 * for the revision beneath. Edits go to the plan editor, and the changed steps come back through
 * its content. The section is switched off while the workbench is locked or the plan is read-only.
 */
import { useState } from 'react';
import { FormInput } from '../../../ui/form/FormInput';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdEmpty, LdSection } from '../../../ui/strong/panels';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { isPending } from '../../plan-editor/editing-state';
import { REASON } from '../../plan-editor/fields';
import { addStep } from '../../plan-editor/steps';
import { useIsLocked } from '../bench-context';
import { NotedElsewhere } from '../NotedElsewhere';
import type { PlaceProps } from '../place-props';
import { usePlanContent, usePlanEditor } from './plan-context';
import { StepCard } from './StepCard';

/**
 * A null value marks a point not filled in yet, and the first step with such a point is the one to
 * open.
 */
const hasGaps = ({ testPoints }: DevelopmentStep) => testPoints.some(({ value }) => value === null);

const NO_STEPS =
  'No steps yet. Add any test, run it partially or not at all, then change direction whenever needed.';

/**
 * What was there at the first render is remembered and not updated. With steps a and b known, a
 * later step c isn't among them and starts open. If an edit was still pending, no known step is
 * opened for its gaps, as the fold with the field that was left takes care of itself.
 */
export function StepsSection({ place }: PlaceProps<'plan'>) {
  const { edit, isReadOnly, getState } = usePlanEditor();
  const isOff = useIsLocked() || isReadOnly();
  const steps = usePlanContent((content) => content.steps);
  // One step is open at first, and every new one. The step with the field that was left opens by itself.
  const [atOpening] = useState(() => ({
    known: new Set(steps.map(({ id }) => id)),
    open: isPending(getState().content) ? undefined : steps.find(hasGaps)?.id,
  }));
  return (
    <LdSection eyebrow="ORDERED AND EDITABLE" title="Workflow steps">
      {steps.length === 0 && <LdEmpty>{NO_STEPS}</LdEmpty>}
      {steps.map((step, at) => (
        <StepCard
          isLast={at === steps.length - 1}
          isOff={isOff}
          key={step.id}
          place={at}
          startsOpen={step.id === atOpening.open || !atOpening.known.has(step.id)}
          step={step}
        />
      ))}
      {/* Above the steps it would push them away from the thumb. */}
      <NotedOfCharges place={place} />
      <LdButton disabled={isOff} label="ADD ANOTHER STEP" onPress={() => edit(addStep)} />
      <FormInput field={REASON} />
    </LdSection>
  );
}

/** It follows each key, and the steps needn't. */
function NotedOfCharges({ place }: PlaceProps<'plan'>) {
  // Selects the whole content, so it is drawn on each change. Kept apart, that doesn't draw the
  // list of steps again.
  const planned = usePlanContent((content) => content);
  return <NotedElsewhere place={place} planned={planned} steps={planned.steps} />;
}

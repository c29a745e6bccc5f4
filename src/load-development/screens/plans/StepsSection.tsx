import { FormInput } from '../../../ui/form/FormInput';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdEmpty, LdSection } from '../../../ui/strong/panels';
import { REASON } from '../../plan-editor/fields';
import { addStep } from '../../plan-editor/steps';
import { useIsLocked } from '../bench-context';
import { usePlanContent, usePlanEditor } from './plan-context';
import { StepCard } from './StepCard';

const NO_STEPS =
  'No steps yet. Add any test, run it partially or not at all, then change direction whenever needed.';

export function StepsSection() {
  const { edit, isReadOnly } = usePlanEditor();
  const isOff = useIsLocked() || isReadOnly();
  const steps = usePlanContent((content) => content.steps);
  const firstOpen = steps.find(({ testPoints }) => testPoints.some(({ value }) => value === null))?.id;
  return (
    <LdSection eyebrow="ORDERED AND EDITABLE" title="Workflow steps">
      {steps.length === 0 && <LdEmpty>{NO_STEPS}</LdEmpty>}
      {steps.map((step, place) => (
        <StepCard
          isLast={place === steps.length - 1}
          isOff={isOff}
          key={step.id}
          place={place}
          startsOpen={step.id === firstOpen}
          step={step}
        />
      ))}
      <LdButton disabled={isOff} label="ADD ANOTHER STEP" onPress={() => edit(addStep)} />
      <FormInput field={REASON} />
    </LdSection>
  );
}

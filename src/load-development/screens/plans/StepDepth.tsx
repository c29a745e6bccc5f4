/*
 * Shows how deep the bullets of a step sit, but only if the plan yields a depth measure for it.
 * The outer component finds the measure from all steps; the inner one offers the input and, if a
 * depth was chosen earlier, a button that takes it over.
 */
import { useMemo } from 'react';
import { FormInput } from '../../../ui/form/FormInput';
import { LdButton } from '../../../ui/strong/LdButton';
import { type DepthMeasure, depthMeasure } from '../../model/plans/round-lengths';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { developmentQuantityLabel } from '../../model/values/quantity';
import { depthOfStep } from '../../plan-editor/fields';
import { takeDepth } from '../../plan-editor/steps';
import { chosenDepth } from '../../workflow/chosen-rounds';
import { useWorkbenchState } from '../bench-context';
import { usePlanContent, usePlanEditor } from './plan-context';

interface StepDepthProps {
  step: DevelopmentStep;
  isOff: boolean;
}

/** How deep the bullets of a step sit, where an earlier one has varied that: what was chosen there is one press away. */
export function StepDepth({ step, isOff }: StepDepthProps) {
  // All steps are needed, not just this one, because the measure depends on what the others vary.
  const steps = usePlanContent((plan) => plan.steps);
  const measure = depthMeasure({ steps }, step);
  return measure ? <SaidDepth isOff={isOff} measure={measure} step={step} steps={steps} /> : null;
}

interface SaidDepthProps extends StepDepthProps {
  measure: DepthMeasure;
  steps: readonly DevelopmentStep[];
}

/**
 * A component of its own, so its hooks run only when there is a measure, and the outer one can
 * return nothing without breaking their order.
 */
function SaidDepth({ step, steps, measure, isOff }: SaidDepthProps) {
  const { edit, plan } = usePlanEditor();
  const snapshot = useWorkbenchState((state) => state.snapshot);
  const { id, seated } = step;
  const { name, unit, variable } = measure;
  // Depends on the three values and not on the measure object, so a new object with the same name,
  // unit and variable keeps the same field.
  const field = useMemo(() => depthOfStep(id, { name, unit, variable }), [id, name, unit, variable]);
  const chosen = chosenDepth(snapshot, { planId: plan.id, steps }, step);
  // The button stays only while the chosen depth reads differently from the one already entered.
  const label = developmentQuantityLabel(chosen);
  return (
    <>
      <FormInput field={field} />
      {chosen && label !== developmentQuantityLabel(seated) && (
        <LdButton
          disabled={isOff}
          label={`AS CHOSEN: ${chosen.semantic.toUpperCase()} ${label}`}
          onPress={() => edit(takeDepth(id, chosen))}
        />
      )}
    </>
  );
}

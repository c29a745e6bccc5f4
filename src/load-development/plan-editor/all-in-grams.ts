import { gramsInGrains } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import type { PowderPlan } from '../model/plans/plan-powders';
import { roundCharges } from '../model/plans/round-charge';
import type { DevelopmentStep } from '../model/records/plan-types';
import { grainsOf } from '../model/values/quantity';
import type { Edit } from './inputs';
import { enterPoint } from './points';
import { enterPointPowder } from './powder-places';
import { findStep } from './steps';

// Whoever has read one charge of a ladder off a scale in grams has read the others there, too: one answer is for all.

/** Entered at one point, the button's own words say of all charges there what they are: nobody types them over a number. */
export const IN_GRAMS = 'ALL IN GRAMS';

/** The charges that a step tests lie close together. */
const MOST_APART = 2;

/** What was weighed like the charge of this point. */
function weighedAlike(plan: PowderPlan, step: DevelopmentStep, pointId: string) {
  const tested = roundCharges(plan, step).flatMap(({ point, charge, by }) =>
    charge && by !== 'recipe' ? { id: point.id, by, grains: grainsOf(charge) } : [],
  );
  const own = tested.find(({ id }) => id === pointId)?.grains ?? 0;
  return tested.filter(({ grains }) => grains <= own * MOST_APART && grains >= own / MOST_APART);
}

export const enterAllInGrams =
  (stepId: string, pointId: string): Edit =>
  (state) => {
    const step = findStep(state, stepId);
    return (step ? weighedAlike(state, step, pointId) : []).reduce((next, { id, by, grains }) => {
      const text = String(gramsInGrains(grains));
      return by === 'value'
        ? enterPoint(stepId, id, 'value', text)(next)
        : enterPointPowder(stepId, id, 'charge', text)(next);
    }, state);
  };

/** The question whether a charge is in grams, with the answer for all that were weighed like it. */
export function askedOfAll(
  doubt: Doubt,
  plan: PowderPlan,
  step: DevelopmentStep,
  { pointId, grains }: { pointId: string; grains: number },
): Doubt {
  const isInGrams = [doubt.instead, doubt.answer?.enters].includes(String(gramsInGrains(grains)));
  return isInGrams && weighedAlike(plan, step, pointId).length > 1
    ? { ...doubt, instead: undefined, answer: { label: IN_GRAMS, enters: IN_GRAMS } }
    : doubt;
}

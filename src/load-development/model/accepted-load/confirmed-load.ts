/*
 * Matches the rounds of a confirmation or large-sample step with loads accepted in the same plan.
 * The loads are narrowed by plan and test point first, then compared with each round by charge,
 * powder and lengths.
 */
import { isNameOf, type PowderNames } from '../plans/powder';
import { roundCharges } from '../plans/round-charge';
import { roundLengths } from '../plans/round-lengths';
import type { AcceptedLoad } from '../records/outcome-types';
import type { DevelopmentRevision, DevelopmentStep } from '../records/plan-types';
import { newest } from '../values/newest';
import { type DevelopmentQuantity, grainsOf } from '../values/quantity';

/**
 * The unit is part of the text, so 2.8 in and 71.12 mm count as different lengths, while two
 * missing ones count as equal. Charges are compared in grains instead.
 */
const exact = (quantity: DevelopmentQuantity | null): string =>
  quantity ? `${quantity.canonicalDecimal} ${quantity.unit}` : '';

interface ConfirmedLoad {
  testPointId: string;
  load: AcceptedLoad;
}

/** The loads of the plan whose very rounds a step shoots once more, each with its test point there. */
export function confirmedLoads(
  revision: DevelopmentRevision,
  step: DevelopmentStep,
  { acceptedLoads, powders }: { acceptedLoads: readonly AcceptedLoad[]; powders?: PowderNames },
): ConfirmedLoad[] {
  if (step.kind !== 'confirmation' && step.kind !== 'large_sample') return [];
  // A load that came from a point of this very step is left out, else the step would confirm
  // itself.
  const chosenBefore = acceptedLoads.filter(
    ({ provenance: { planId, testPointId } }) =>
      planId === revision.planId && step.testPoints.every(({ id }) => id !== testPointId),
  );
  return roundCharges(revision, step).flatMap(({ point, charge, powder }) => {
    const { coal, cbto, jump } = roundLengths(revision, step, point);
    // A round without a charge matches nothing.
    const load = newest(
      chosenBefore.filter(
        ({ recipe }) =>
          charge !== null &&
          grainsOf(recipe.powderCharge) === grainsOf(charge) &&
          isNameOf(recipe.powder.label, powder, powders) &&
          exact(recipe.coal) === exact(coal) &&
          exact(recipe.cbto) === exact(cbto) &&
          exact(recipe.jump) === exact(jump),
      ),
    );
    return load ? [{ testPointId: point.id, load }] : [];
  });
}

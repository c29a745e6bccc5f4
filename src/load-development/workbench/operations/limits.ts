import { isWeighed, variesCharge } from '../../model/plans/executable';
import { assertStillPublished, revisionWithLimits } from '../../model/plans/published-limits';
import type { DevelopmentRevision } from '../../model/records/plan-types';
import type { DevelopmentQuantity } from '../../model/values/quantity';
import { isSound, type Places } from '../place';

/** The revision whose published limits hold by now for the powder of an older one. */
export const limitsFor = (
  { plan, snapshot }: Pick<Places['plan'], 'plan' | 'snapshot'>,
  { fixedRecipe }: DevelopmentRevision,
): DevelopmentRevision | undefined =>
  revisionWithLimits(plan, snapshot.revisions.filter(isSound), fixedRecipe);

/** Nobody loads by a maximum that was corrected since. */
export function assertChargeStillPublished(place: Places['plan'], ...charges: DevelopmentQuantity[]): void {
  const latest = limitsFor(place, place.revision);
  if (latest) assertStillPublished(charges, latest);
}

/** The same for all that a run loads. */
export function assertRunStillPublished(place: Places['run']): void {
  const points = place.step && variesCharge(place.step) ? place.step.testPoints.filter(isWeighed) : [];
  assertChargeStillPublished(place, ...points.flatMap(({ quantity }) => quantity ?? []));
}

import { inGrains } from '../../../shared/units';
import { isOtherMeasure, variesCharge } from '../../model/plans/executable';
import { assertStillPublished, isSamePowder, revisionWithLimits } from '../../model/plans/published-limits';
import type { DevelopmentRevision } from '../../model/records/plan-types';
import type { DevelopmentQuantity } from '../../model/values/quantity';
import { isSound, type Places } from '../place';

/**
 * The revision whose published limits hold by now for the powder of an older one. Where the newest names no powder, it may
 * be another: then the lower maximum holds.
 */
export function limitsFor(
  { plan, snapshot }: Pick<Places['plan'], 'plan' | 'snapshot'>,
  { fixedRecipe }: DevelopmentRevision,
): DevelopmentRevision | undefined {
  const revisions = snapshot.revisions.filter(isSound);
  const ofPowder = revisions.filter((revision) => isSamePowder(revision.fixedRecipe, fixedRecipe));
  return [revisions, ofPowder]
    .flatMap((known) => revisionWithLimits(plan, known, fixedRecipe) ?? [])
    .sort((a, b) => maximumOf(a) - maximumOf(b))[0];
}

function maximumOf({ safetyEnvelope: { publishedMaxCharge: maximum } }: DevelopmentRevision): number {
  return maximum ? inGrains(Number(maximum.canonicalDecimal), maximum.unit) : Number.POSITIVE_INFINITY;
}

/** Nobody loads by a maximum that was corrected since. */
export function assertChargeStillPublished(place: Places['plan'], ...charges: DevelopmentQuantity[]): void {
  const latest = limitsFor(place, place.revision);
  if (latest) assertStillPublished(charges, latest);
}

/** The same for all that a run loads. */
export function assertRunStillPublished(place: Places['run']): void {
  const points = place.step && variesCharge(place.step) ? place.step.testPoints : [];
  assertChargeStillPublished(
    place,
    ...points.flatMap((point) => (isOtherMeasure(point) ? [] : (point.quantity ?? []))),
  );
}

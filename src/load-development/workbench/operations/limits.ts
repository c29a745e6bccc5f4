import { errorText } from '../../../shared/error-text';
import { inGrains } from '../../../shared/units';
import { chargesIn } from '../../model/plans/charges';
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

/** The same for all that a plan's steps load. */
export function assertPlanStillPublished(place: Places['plan'], steps = place.revision.steps): void {
  const latest = limitsFor(place, place.revision);
  if (!latest) return;
  const charges = steps.flatMap((step) => chargesIn(step, latest.safetyEnvelope.publishedMaxCharge));
  assertStillPublished(
    charges.flatMap(({ charge }) => charge ?? []),
    latest,
  );
}

export const assertRunStillPublished = (place: Places['run']): void =>
  assertPlanStillPublished(place, place.step ? [place.step] : []);

/** What one of these checks has to say to whoever looks at rounds or a load from before; empty while all is well. */
export function limitsNotice(check: () => void): string {
  try {
    check();
    return '';
  } catch (error) {
    return errorText(error, 'The published limits of this plan could not be compared.');
  }
}

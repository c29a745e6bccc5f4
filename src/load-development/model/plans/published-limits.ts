import { roundTo } from '../../../shared/numbers';
import { inGrains } from '../../../shared/units';
import { bareName } from '../../../shared/words';
import type {
  DevelopmentPlan,
  DevelopmentRevision,
  FixedRecipe,
  SafetyEnvelope,
} from '../records/plan-types';
import { type DevelopmentQuantity, developmentQuantityLabel, isSameUnit } from '../values/quantity';
import { chargeProblem } from './executable';

type Powder = Pick<FixedRecipe, 'powderManufacturer' | 'powderName'>;

export const powderText = ({ powderManufacturer, powderName }: Powder): string =>
  `${powderManufacturer.trim()} ${powderName.trim()}`.trim();

/** Spaces and hyphens make no other powder, and neither does a maker that only one of the two names. */
export function isSamePowder(one: Powder, other: Powder): boolean {
  const isMakerOpen = [one, other].some(({ powderManufacturer }) => bareName(powderManufacturer) === '');
  return (
    bareName(powderText(one)) === bareName(powderText(other)) ||
    (isMakerOpen && bareName(one.powderName) === bareName(other.powderName))
  );
}

export const limitsText = ({ publishedStartCharge, publishedMaxCharge }: SafetyEnvelope): string =>
  [publishedStartCharge, publishedMaxCharge]
    .flatMap((limit) => (limit ? [developmentQuantityLabel(limit)] : []))
    .join(' to ');

/**
 * Where the plan has its last word on what is published for the powder of a recipe: in the current revision, or else in
 * the newest one with that powder. One that isn't named may be the same.
 */
export function revisionWithLimits(
  plan: DevelopmentPlan,
  revisions: readonly DevelopmentRevision[],
  recipe: FixedRecipe,
): DevelopmentRevision | undefined {
  const mayBeSame = (other: FixedRecipe) =>
    isSamePowder(other, recipe) || [other, recipe].some(({ powderName }) => bareName(powderName) === '');
  const rank = ({ id, revisionNumber }: DevelopmentRevision) =>
    id === plan.activeRevisionId ? Number.POSITIVE_INFINITY : revisionNumber;
  return revisions
    .filter(
      ({ planId, safetyEnvelope, fixedRecipe }) =>
        planId === plan.id && safetyEnvelope.publishedMaxCharge && mayBeSame(fixedRecipe),
    )
    .sort((a, b) => rank(b) - rank(a))[0];
}

/** To a tenth of a grain. */
const weighed = (charge: DevelopmentQuantity): DevelopmentQuantity => ({
  ...charge,
  canonicalDecimal: String(roundTo(inGrains(Number(charge.canonicalDecimal), charge.unit), 1)),
  unit: 'gr',
});

/** Limits that were corrected hold for what was planned before that, too. */
export function assertStillPublished(
  charges: readonly DevelopmentQuantity[],
  { revisionNumber, safetyEnvelope }: DevelopmentRevision,
): void {
  for (const charge of charges) {
    const { publishedStartCharge: start, publishedMaxCharge: maximum } = safetyEnvelope;
    const isOtherUnit = !isSameUnit(charge.unit, (start ?? maximum)?.unit ?? charge.unit);
    const problem = isOtherUnit
      ? chargeProblem(developmentQuantityLabel(charge), weighed(charge), {
          ...safetyEnvelope,
          publishedStartCharge: start && weighed(start),
          publishedMaxCharge: maximum && weighed(maximum),
        })
      : chargeProblem(developmentQuantityLabel(charge), charge, safetyEnvelope);
    if (!problem) continue;
    throw new Error(
      `${problem} By now this plan gives ${limitsText(safetyEnvelope)} (revision ${revisionNumber}). Open the current revision and plan a charge within its limits.`,
    );
  }
}

import { textOf } from '../../../shared/stored-values';
import type { DevelopmentStep, DevelopmentTestPoint } from '../records/plan-types';
import { canonicalDecimalCompare } from '../values/decimals';
import { createCanonicalDevelopmentQuantity, type DevelopmentQuantity, isSameUnit } from '../values/quantity';

export interface PointCharge {
  point: DevelopmentTestPoint;
  /** Null where the point should say an exact charge, and doesn't. */
  charge: DevelopmentQuantity | null;
}

/** The powder charges that a step loads. Every weight of a custom step is one, unless it says what else it varies. */
export function chargesIn(step: DevelopmentStep, maximum?: DevelopmentQuantity | null): PointCharge[] {
  const { variable, kind, testPoints } = step;
  if (variable === 'powder_charge_grains') {
    return testPoints.map((point) => ({
      point,
      charge: point.quantity?.semantic === 'powder_charge' ? point.quantity : null,
    }));
  }
  if (variable !== 'custom') return [];
  return testPoints.flatMap((point) => {
    const charge = weightOf(point) ?? (kind === 'confirmation' ? unclearAbove(point, maximum) : null);
    return charge && !isOtherMeasure(charge, step) ? { point, charge } : [];
  });
}

/**
 * "Configuration" stands there until the owner says what it is, and the step's name has to do. Nothing but powder, bullets and
 * cases is weighed in grains: there "Recipe" says nothing else.
 */
function isOtherMeasure({ unit }: DevelopmentQuantity, { name, customVariable }: DevelopmentStep): boolean {
  const named = textOf(customVariable).trim();
  const isNamed = !/^(configuration)?$/i.test(named);
  const said = isNamed ? named : name;
  const saysOther = /\b(bullet|projectile|case|brass)/i.test(said) || (isNamed && unit !== 'gr');
  return saysOther && !/charge|powder|\bload\b/i.test(said);
}

/** "41.5" in grains, "41.5 gr" and "41.5 gr N 150, 71 mm". */
const WEIGHT = /^([\d.,]+)\s*(?:(gr|gn|grains?)|g|grams?)(?![a-z])/i;

function weightOf({ quantity, value }: DevelopmentTestPoint): DevelopmentQuantity | null {
  const text = quantity ? `${quantity.enteredText} ${quantity.unit}` : textOf(value);
  const [, enteredText = '', grains] = WEIGHT.exec(text.trim()) ?? [];
  const unit = grains ? 'gr' : 'g';
  return createCanonicalDevelopmentQuantity({ enteredText, unit, variable: 'powder_charge_grains' });
}

/** A confirmation repeats a load: a number above the published maximum must say that it is a length or a count. */
function unclearAbove(
  { quantity }: DevelopmentTestPoint,
  maximum: DevelopmentQuantity | null | undefined,
): DevelopmentQuantity | null {
  const isUnclear = quantity && ['', 'count'].some((unit) => isSameUnit(unit, quantity.unit));
  if (!isUnclear || !maximum) return null;
  return canonicalDecimalCompare(quantity.canonicalDecimal, maximum.canonicalDecimal) > 0 ? quantity : null;
}

import { textOf } from '../../../shared/stored-values';
import type { DevelopmentStep, DevelopmentTestPoint, SafetyEnvelope } from '../records/plan-types';
import { canonicalDecimalCompare } from '../values/decimals';
import { createCanonicalDevelopmentQuantity, type DevelopmentQuantity, isSameUnit } from '../values/quantity';
import { progressionUnitOptions } from './units';

export interface PointCharge {
  point: DevelopmentTestPoint;
  /** Null where the point should say an exact charge, and doesn't. */
  charge: DevelopmentQuantity | null;
}

/**
 * The powder charges that a step loads. What a custom step gives in grains is one, too, unless it says what else weighs so
 * much. A number without a unit may be one: above the published maximum it must say what it is.
 */
export function chargesIn(
  step: DevelopmentStep,
  { publishedMaxCharge: maximum }: Partial<SafetyEnvelope> = {},
): PointCharge[] {
  const { variable, testPoints } = step;
  if (variable === 'powder_charge_grains') {
    return testPoints.map((point) => ({
      point,
      charge: point.quantity?.semantic === 'powder_charge' ? point.quantity : null,
    }));
  }
  if (variable !== 'custom' || weighsOther(step)) return [];
  const said = testPoints.flatMap((point) => saidCharges(point).map((charge) => ({ point, charge })));
  if (said.some(({ charge }) => isWeight(charge.unit))) return said;
  const isAbove = ({ canonicalDecimal, unit }: DevelopmentQuantity) =>
    isUnitOpen(unit) && !!maximum && canonicalDecimalCompare(canonicalDecimal, maximum.canonicalDecimal) > 0;
  return repeatsLoads(step) ? said.filter(({ charge }) => isAbove(charge)) : [];
}

const wordsOf = ({ name, customVariable }: DevelopmentStep): string => `${name} ${customVariable}`;
const saysCharge = (step: DevelopmentStep): boolean => /charge|powder/i.test(wordsOf(step));

const weighsOther = (step: DevelopmentStep): boolean =>
  !saysCharge(step) &&
  (/\b(bullet|projectile|case|brass|round|cartridge) weight/i.test(wordsOf(step)) ||
    /^\W*(bullet|projectile|case|brass)\b/i.test(textOf(step.customVariable)));

/** The configuration of a confirmation is the load that did best; elsewhere it may be a magazine or a tuner's setting. */
const repeatsLoads = (step: DevelopmentStep): boolean =>
  saysCharge(step) || !['custom', 'magazine_function'].includes(step.kind);

const isWeight = (unit: string): boolean => /^(gr|grains?|g|grams?|mg)$/i.test(unit.trim());

/** "count" stands there until somebody chooses a unit. */
const isUnitOpen = (unit: string): boolean => unit.trim() === '' || isSameUnit(unit, 'count');

/** A length, a temperature or a count. What has no unit, or one that the app doesn't know, may be a charge. */
const isOtherMeasure = ({ unit, canonicalDecimal }: DevelopmentQuantity): boolean =>
  !isWeight(unit) &&
  progressionUnitOptions('custom').some((known) => isSameUnit(known, unit)) &&
  !(isUnitOpen(unit) && canonicalDecimal.includes('.'));

/** "41.5 gr" and "41.5 grains / 71 mm"; in "140 gr match" it is the bullet that weighs so much. */
const WRITTEN = /(\d+(?:[.,]\d+)?)\s*(?:(gr|grains?)|g|grams?)\s*(?![\s\w])/gi;

/** Those that a point of a custom step says, as a number with its unit or in a text. */
function saidCharges({ quantity, value }: DevelopmentTestPoint): DevelopmentQuantity[] {
  const said = quantity
    ? [quantity].filter((each) => !isOtherMeasure(each))
    : [...textOf(value).matchAll(WRITTEN)].map(([, enteredText = '', grains]) => ({
        enteredText,
        unit: grains ? 'gr' : 'g',
      }));
  return said.flatMap(
    ({ enteredText, unit }) =>
      createCanonicalDevelopmentQuantity({ enteredText, unit, variable: 'powder_charge_grains' }) ?? [],
  );
}

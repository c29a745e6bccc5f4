import { roundTo } from '../../../shared/numbers';
import { numberOrNull, textOf } from '../../../shared/stored-values';
import { inGrains } from '../../../shared/units';
import { readDecimal, writeDecimal } from './decimals';

/** What a step changes from point to point. */
export const DEVELOPMENT_VARIABLES = [
  'powder_charge_grains',
  'coal_mm',
  'cbto_mm',
  'jump_thousandths_in',
  'primer',
  'powder',
  'brass',
  'temperature_c',
  'custom',
] as const;
export type DevelopmentVariable = (typeof DEVELOPMENT_VARIABLES)[number];

export type QuantitySemantic = 'powder_charge' | 'coal' | 'cbto' | 'jump' | 'temperature' | 'custom';

/** A value exactly as the owner entered it. Units are compared and shown, never converted. */
export interface DevelopmentQuantity {
  canonicalDecimal: string;
  /** As typed: a decimal comma stays a comma. */
  enteredText: string;
  /** May be empty. */
  unit: string;
  semantic: QuantitySemantic;
}

/** What a step's variable measures; any other one is "custom". */
const SEMANTICS: ReadonlyMap<string, QuantitySemantic> = new Map([
  ['powder_charge_grains', 'powder_charge'],
  ['coal_mm', 'coal'],
  ['cbto_mm', 'cbto'],
  ['jump_thousandths_in', 'jump'],
  ['temperature_c', 'temperature'],
]);

export function semanticOf(variable: DevelopmentVariable): QuantitySemantic {
  return SEMANTICS.get(variable) ?? 'custom';
}

/** Null when the text isn't a plain decimal number. */
export function createCanonicalDevelopmentQuantity(entry: {
  enteredText: string;
  unit: string;
  variable: DevelopmentVariable;
}): DevelopmentQuantity | null {
  const decimal = readDecimal(entry.enteredText);
  if (!decimal) return null;
  return {
    canonicalDecimal: writeDecimal(decimal),
    enteredText: entry.enteredText.trim(),
    unit: entry.unit.trim(),
    semantic: semanticOf(entry.variable),
  };
}

/** Of a charge that is known in grains. Rounded down, 53.09 gr would no more be known for 3.44 g. */
export function chargeOfGrains(grains: number): DevelopmentQuantity {
  const text = String(roundTo(grains, 2));
  return { canonicalDecimal: text, enteredText: text, unit: 'gr', semantic: 'powder_charge' };
}

/** What a charge weighs, to be compared with others. */
export const grainsOf = ({ canonicalDecimal, unit }: DevelopmentQuantity): number =>
  inGrains(Number(canonicalDecimal), unit);

/** For charts and statistics only: the nearest number that a phone can calculate with. */
export function developmentQuantityNumber(quantity: DevelopmentQuantity | null | undefined): number | null {
  return numberOrNull(quantity?.canonicalDecimal);
}

export function developmentQuantityLabel(
  quantity: DevelopmentQuantity | null | undefined,
  fallback?: unknown,
): string {
  if (!quantity) return textOf(fallback);
  return quantity.unit ? `${quantity.enteredText} ${quantity.unit}` : quantity.enteredText;
}

/** The same as everybody reads it, in one way of writing: "68,9 mm" beside "74.5 gr" would look like two. */
export const quantityText = (quantity: DevelopmentQuantity | null | undefined): string =>
  developmentQuantityLabel(quantity).replace(',', '.');

export const chargeText = quantityText;

/** Whether two units are the same word; "gr" and "GR " are. */
export function isSameUnit(a: string, b: string): boolean {
  return a.trim().toLowerCase() === b.trim().toLowerCase();
}

import { textOf } from '../../shared/stored-values';
import type { DevelopmentTestPoint } from '../model/records/plan-types';
import { UNIT_LENGTH } from '../model/values/field-rules';
import {
  createCanonicalDevelopmentQuantity,
  type DevelopmentQuantity,
  type DevelopmentVariable,
  type QuantitySemantic,
} from '../model/values/quantity';
import { optionalText, record, text } from './field-checks';

/** How a bullet's seating is measured. */
export type SeatingBasis = 'coal' | 'cbto' | 'jump';

/** A measure as the server keeps it. */
export interface CanonicalQuantity {
  canonicalValue: string;
  canonicalUnit: string;
  enteredValue: string;
  enteredUnit: string;
  displayPrecision: number;
  basis: SeatingBasis | null;
}

export const PLAIN_DECIMAL = /^-?(?:0|[1-9]\d*)(?:\.\d+)?$/;

/** Fails for a number with an exponent or another ornament: the server takes plain digits only. */
export function canonicalQuantity(
  decimal: string,
  unit: string,
  basis: SeatingBasis | null = null,
): CanonicalQuantity {
  if (!PLAIN_DECIMAL.test(decimal)) throw new Error(`Canonical evidence quantity ${decimal} is invalid.`);
  return {
    canonicalValue: decimal,
    canonicalUnit: unit,
    enteredValue: decimal,
    enteredUnit: unit,
    displayPrecision: decimal.split('.')[1]?.length ?? 0,
    basis,
  };
}

/** What a test point changes, as the server keeps it. */
export type FactorValue = { kind: 'text'; value: string } | { kind: 'quantity'; quantity: CanonicalQuantity };

/** The units that the server calculates in, by the phone's own. Whatever has another one is sent as text. */
const SERVER_UNITS: ReadonlyMap<string, string> = new Map([
  ['gr', 'gr'],
  ['mm', 'mm'],
  ['thou', 'thou'],
  ['c', 'c'],
  ['°c', 'c'],
]);

const BASES: Partial<Record<QuantitySemantic, SeatingBasis>> = { coal: 'coal', cbto: 'cbto', jump: 'jump' };

const LONGEST_FACTOR_TEXT = 2000;

export function factorValue({ quantity, value, label }: DevelopmentTestPoint): FactorValue {
  if (!quantity) return { kind: 'text', value: textOf(value ?? label).slice(0, LONGEST_FACTOR_TEXT) };
  const unit = SERVER_UNITS.get(quantity.unit.toLowerCase());
  if (!unit) return { kind: 'text', value: quantity.enteredText };
  const basis = BASES[quantity.semantic] ?? null;
  return { kind: 'quantity', quantity: canonicalQuantity(quantity.canonicalDecimal, unit, basis) };
}

/** The server's quantity, or the phone's own, which comes back as it was sent inside a recipe. Nothing is converted. */
export function localQuantity(
  value: unknown,
  variable: DevelopmentVariable,
  label: string,
): DevelopmentQuantity {
  const given = record(value, label);
  const sent = given.kind === 'quantity' ? record(given.quantity, `${label}.quantity`) : given;
  const isOwn = typeof sent.canonicalDecimal === 'string';
  const enteredText = text(
    isOwn ? sent.enteredText : (sent.enteredValue ?? sent.canonicalValue),
    `${label} entered value`,
  );
  const unit = isOwn
    ? optionalText(sent.unit, `${label} unit`, UNIT_LENGTH)
    : text(sent.enteredUnit ?? sent.canonicalUnit, `${label} unit`, UNIT_LENGTH);
  const quantity = createCanonicalDevelopmentQuantity({
    enteredText,
    unit: unit === 'c' ? '°C' : unit,
    variable,
  });
  if (quantity) return quantity;
  throw new Error(`${label} is not an exact decimal quantity.`);
}

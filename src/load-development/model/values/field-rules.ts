import { numberValue } from '../../../shared/numbers';
import { textOf } from '../../../shared/stored-values';

// The rules for whatever the owner types into a record.

export const ID_LENGTH = 160;

export function requiredText(value: unknown, label: string, maximumLength = 240): string {
  const text = textOf(value).trim();
  if (!text) throw new Error(`${label} is required.`);
  return bounded(text, label, maximumLength);
}

/** May be empty. */
export function optionalText(value: unknown, maximumLength = 4000): string {
  return bounded(textOf(value).trim(), 'Text', maximumLength);
}

function bounded(text: string, label: string, maximumLength: number): string {
  if (text.length > maximumLength) {
    throw new Error(`${label} must be ${maximumLength} characters or fewer.`);
  }
  if (text.includes('\0')) throw new Error(`${label} cannot contain null characters.`);
  return text;
}

/** Null when nothing was given; what was given must say something. */
export function givenText(value: unknown, label: string, maximumLength = 240): string | null {
  return value ? requiredText(value, label, maximumLength) : null;
}

/** A whole number from 1, also when it was typed as text. */
export function positiveInteger(value: unknown, label: string, maximum = 10_000): number {
  const number = numberValue(value, Number.NaN);
  if (Number.isInteger(number) && number >= 1 && number <= maximum) return number;
  throw new Error(`${label} must be a whole number from 1 to ${maximum}.`);
}

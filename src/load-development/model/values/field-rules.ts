import { numberValue } from '../../../shared/numbers';
import { textOf } from '../../../shared/stored-values';

// The rules for whatever the owner types into a record.

// How long a text may be. Reading the server's history asks for no less: what could be entered must come back.
export const ID_LENGTH = 160;
/** Of names, titles and labels. */
export const NAME_LENGTH = 240;
export const TEXT_LENGTH = 4000;
/** Of instructions, and of notes on what is planned. */
export const NOTES_LENGTH = 10_000;
export const REASON_LENGTH = 1000;
export const UNIT_LENGTH = 40;
export const PROJECTILE_KEY_LENGTH = 200;
/** Of an accepted load: its name, what it says of a component, and the lot of that. */
export const LOAD_NAME_LENGTH = 200;
export const COMPONENT_LENGTH = 500;
export const LOT_LENGTH = 200;

export function requiredText(value: unknown, label: string, maximumLength = NAME_LENGTH): string {
  const text = textOf(value).trim();
  if (!text) throw new Error(`${label} is required.`);
  return bounded(text, label, maximumLength);
}

/** May be empty. */
export function optionalText(value: unknown, maximumLength = TEXT_LENGTH): string {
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
export function givenText(value: unknown, label: string, maximumLength = NAME_LENGTH): string | null {
  return value ? requiredText(value, label, maximumLength) : null;
}

/** A whole number from 1, also when it was typed as text. */
export function typedCount(value: unknown, label: string, maximum = 10_000): number {
  const number = numberValue(value, Number.NaN);
  if (Number.isInteger(number) && number >= 1 && number <= maximum) return number;
  throw new Error(`${label} must be a whole number from 1 to ${maximum}.`);
}

import { numberOrNull, textOf } from '../shared/stored-values';

// How the reloading records read what is stored, typed or sent by the server: anything gives a value, and what says
// nothing gives none.

export const readText = (value: unknown): string => textOf(value).trim();

export const readTextOrNull = (value: unknown): string | null => readText(value) || null;

/** A finite number, also as text with a decimal comma; null for anything else. */
export function readNumberOrNull(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  return numberOrNull(textOf(value).replace(',', '.'));
}

const share = (number: number | null): number | null =>
  number === null ? null : Math.min(1, Math.max(0, number));

/** A share from 0 to 1. */
export const readConfidence = (value: unknown): number | null => share(readNumberOrNull(value));

/** The same in a reply of the server, whose numbers have no comma. */
export const readReplyConfidence = (value: unknown): number | null => share(numberOrNull(value));

/** The texts of a list that say something. */
export function readTexts(value: unknown): string[] {
  return Array.isArray(value) ? value.map(readText).filter(Boolean) : [];
}

import { textOf } from './stored-values';

/** The first value that says anything, as text; 0, false and the empty text say nothing. */
export function firstText(...values: unknown[]): string {
  for (const value of values) {
    const text = value ? textOf(value) : '';
    if (text) return text;
  }
  return '';
}

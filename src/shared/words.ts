/** A stored code as words: "exact_repeat" is "exact repeat". */
export function spaced(code: string): string {
  return code.replaceAll('_', ' ');
}

/** A stored code as labels show it: "calibration_fit" reads CALIBRATION FIT, "zero-group" ZERO GROUP. */
export const inWords = (code: string): string => spaced(code).replaceAll('-', ' ').toUpperCase();

/** Equal for all spellings of one name, such as "N 150", "N-150" and "n150". */
export const bareName = (name: string): string => name.replace(/[\s.-]+/g, '').toLowerCase();

/** "1 run", "2 runs". */
export const counted = (count: number, thing: string): string => `${count} ${thing}${count === 1 ? '' : 's'}`;

/** 300 m, 400 m and 500 m. */
export function listed(items: readonly string[]): string {
  const last = items.at(-1) ?? '';
  return items.length > 1 ? `${items.slice(0, -1).join(', ')} and ${last}` : last;
}

/** A letter of any language, for patterns that are put together. Builds for older engines write it out: they know no `\p` in a text. */
export const LETTER = /\p{L}/u.source;

/** The pattern of any of these words, wherever it stands by itself. */
export const word = (...words: string[]) => `(?<!${LETTER})(?:${words.join('|')})(?!${LETTER})`;

/** As a sentence begins. */
export const capitalized = (words: string): string => words.charAt(0).toUpperCase() + words.slice(1);

/**
 * A long pattern that few texts have anything of. The browser translates it when it is first searched for, which takes a cheap phone
 * up to a tenth of a second: `sign` is short, and whatever the pattern finds has to hold it.
 */
export const rarePattern = (sign: RegExp, pattern: RegExp) => ({
  allIn: (text: string): RegExpExecArray[] => (sign.test(text) ? [...text.matchAll(pattern)] : []),
  replacedIn: (text: string, by: (...found: string[]) => string): string =>
    sign.test(text) ? text.replace(pattern, by) : text,
});

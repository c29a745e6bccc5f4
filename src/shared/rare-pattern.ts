/**
 * One that is put together only when a text is searched for it: the phone's engine takes long for each, and the first screen would wait for
 * all.
 */
export function latePattern(source: string, flags: string): () => RegExp {
  let pattern: RegExp | undefined;
  return () => {
    pattern ??= new RegExp(source, flags);
    return pattern;
  };
}

/** A long pattern that few texts have anything of: `sign` is short, and whatever the pattern finds has to hold it. */
export function rarePattern(sign: RegExp, source: string) {
  const pattern = latePattern(source, 'giu');
  return {
    allIn: (text: string): RegExpExecArray[] => (sign.test(text) ? [...text.matchAll(pattern())] : []),
    replacedIn: (text: string, by: (...found: string[]) => string): string =>
      sign.test(text) ? text.replace(pattern(), by) : text,
  };
}

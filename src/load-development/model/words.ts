/** A stored code as words: "exact_repeat" is "exact repeat". */
export function wordsOf(code: string): string {
  return code.replaceAll('_', ' ');
}

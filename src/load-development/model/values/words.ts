/** A stored code as words: "exact_repeat" is "exact repeat". */
export function spaced(code: string): string {
  return code.replaceAll('_', ' ');
}

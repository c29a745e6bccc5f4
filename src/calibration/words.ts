/** A stored code as it is shown: "calibration_fit" reads CALIBRATION FIT. */
export function inWords(code: string): string {
  return code.replaceAll('_', ' ').toUpperCase();
}

/** 300 m, 400 m and 500 m. */
export function listed(items: readonly string[]): string {
  const last = items.at(-1) ?? '';
  return items.length > 1 ? `${items.slice(0, -1).join(', ')} and ${last}` : last;
}

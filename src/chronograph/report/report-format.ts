/** Without trailing zeros; "-" for what was not measured. */
export function formatReportNumber(value: number | null | undefined, decimals: number): string {
  if (!Number.isFinite(value)) return '-';
  const text = value!.toFixed(decimals);
  return text.includes('.') ? text.replace(/\.?0+$/, '') : text;
}

/** Without trailing zeros; "-" for what was not measured. */
export function formatReportNumber(value: number | null | undefined, decimals: number): string {
  if (!Number.isFinite(value)) return '-';
  const text = value!.toFixed(decimals);
  return text.includes('.') ? text.replace(/\.?0+$/, '') : text;
}

/** The date and minute as they were recorded, in whatever zone that was. */
export function formatReportTime(text: string | null | undefined): string {
  const [, date, time] = /^(\d{4}-\d\d-\d\d)(?:[T\s](\d\d:\d\d))?/.exec(text ?? '') ?? [];
  if (!date) return text || '-';
  return time ? `${date} ${time}` : date;
}

/** Spreadsheets count days from the end of 1899. */
const DAYS_BEFORE_1970 = 25_569;
const DAY_MS = 86_400_000;
const MINUTE_MS = 60_000;

const DATE_AND_TIME = /^\d{4}-\d\d-\d\d([T ]\d\d:\d\d.*)?$/;

/** A stored time as spreadsheets calculate with it, where the phone is; null for what is no time. */
export function dayNumber(time: string): { days: number; isWhole: boolean } | null {
  const [text, hour] = DATE_AND_TIME.exec(time.trim()) ?? [];
  const date = new Date(text?.replace(' ', 'T') ?? '');
  if (!text || Number.isNaN(date.getTime())) return null;
  const localMs = date.getTime() - (hour ? date.getTimezoneOffset() * MINUTE_MS : 0);
  return { days: localMs / DAY_MS + DAYS_BEFORE_1970, isWhole: !hour };
}

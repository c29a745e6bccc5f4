/** Now, in the one form every stored time has, so that text order is time order. */
export function nowIso(): string {
  return new Date().toISOString();
}

/** Now, or just after a time that another phone's clock has put ahead: the later version of a record has the later time. */
export function nowAfter(earlier: string): string {
  const now = nowIso();
  return now > earlier ? now : new Date(Date.parse(earlier) + 1).toISOString();
}

export const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** The calendar date where the phone is: "YYYY-MM-DD". */
export function localDateOnly(date: Date = new Date()): string {
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

/** A stored time as its owner reads it. What is no time stands as it is. */
export function localTimeText(time: string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? time : date.toLocaleString();
}

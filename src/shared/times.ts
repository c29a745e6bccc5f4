import { rightTime } from './right-time';

/** Milliseconds since 1970, whatever the phone's clock says. */
export const nowMs = (): number => rightTime.now();

/** Now, in the one form every stored time has, so that text order is time order. */
export function nowIso(): string {
  return new Date(nowMs()).toISOString();
}

/** Now, or just after a time that another phone's clock has put ahead: the later version of a record has the later time. */
export function nowAfter(earlier: string, now = nowIso()): string {
  return now > earlier ? now : new Date(Date.parse(earlier) + 1).toISOString();
}

export const justBefore = (time: string): string => new Date(Date.parse(time) - 1).toISOString();

export const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** The calendar date where the phone is: "YYYY-MM-DD". */
export function localDateOnly(date = new Date(nowMs())): string {
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

/** Whether somebody has said the day, and no hour. */
export const isDay = (time: string): boolean => time.length === 'YYYY-MM-DD'.length;

/** A stored time as its owner reads it. What is no time stands as it is. */
export function localTimeText(time: string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? time : date.toLocaleString();
}

const DATE_AND_TIME = /^(\d{4}-\d\d-\d\d)(?:[T\s](\d\d:\d\d)(.*))?$/;

/** A stored time as paper tells it, where the phone is: "2026-12-25 22:30". What names no hour stays a date. */
export function paperTime(time: string | null | undefined): string {
  const text = time?.trim() ?? '';
  const [, day, minute, rest = ''] = DATE_AND_TIME.exec(text) ?? [];
  if (!day) return text || '-';
  const date = new Date(text);
  // Without a zone it is the hour that somebody read there.
  const isLocal = !/(Z|[+-]\d\d:?\d\d)$/.test(rest);
  if (!minute || isLocal || Number.isNaN(date.getTime())) return [day, minute].filter(Boolean).join(' ');
  return `${localDateOnly(date)} ${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

/** "25 December", with its year where that is another one, or where the text is kept. */
export function dayText(time: string, isKept = false): string {
  const date = new Date(time);
  const isThisYear = date.getFullYear() === new Date(nowMs()).getFullYear();
  const year = isThisYear && !isKept ? undefined : 'numeric';
  return date.toLocaleDateString('en-GB', { day: 'numeric', month: 'long', year });
}

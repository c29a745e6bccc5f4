import { isDay, localDateOnly, twoDigits } from '../../shared/times';
import { readTypedDate } from '../../ui/form/typed-date';
import type { DevelopmentRun } from '../model/records/run-types';
import { dayOrMoment } from '../model/runs/stored-time';

const READ = /^(\d{4})-(\d\d)-(\d\d)(?:[\sT,]+(\d{1,2}):(\d\d)(?::(\d\d)(?:\.\d+)?)?)?$/;
const MIDNIGHT = 'T00:00:00.000Z';

/** Tells a time from the day that begins with it: one evening in America is the next day's midnight in UTC. */
const NOT_A_DAY_MS = 1;

/**
 * The moment that somebody typed, as it is stored; null when the text is none. A day alone is that day in UTC, and so
 * the same day wherever it is read. A time is one of the phone's own zone.
 */
export function readRunTime(typed: string): string | null {
  const [, year, month, day, hour, minute, second = '0'] = READ.exec(readTypedDate(typed) ?? '') ?? [];
  if (!year) return null;
  const date = [Number(year), Number(month) - 1, Number(day)] as const;
  if (hour === undefined) return new Date(Date.UTC(...date)).toISOString();
  const time = new Date(...date, Number(hour), Number(minute), Number(second));
  const isMidnight = time.toISOString().endsWith(MIDNIGHT);
  return new Date(time.getTime() + (isMidnight ? NOT_A_DAY_MS : 0)).toISOString();
}

/** A stored moment as it is typed. What an older release let somebody store in its place stays to be read. */
export function shownRunTime(stored: string | null): string {
  const at = dayOrMoment(stored);
  if (!at || isDay(at)) return at || (stored ?? '');
  const time = new Date(at);
  return `${localDateOnly(time)} ${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`;
}

/** When a run was shot, as its owner has entered it; otherwise the days that a chronograph has noted. Empty where nobody knows. */
export function shownShotTime({ shotAt, results }: Pick<DevelopmentRun, 'shotAt' | 'results'>): string {
  const days = results
    .flatMap(({ shots }) => shots.flatMap(({ firedAt }) => firedAt ?? []))
    .map((time) => shownRunTime(time).slice(0, 10))
    .sort();
  return shownRunTime(shotAt) || [...new Set([...days.slice(0, 1), ...days.slice(-1)])].join(' to ');
}

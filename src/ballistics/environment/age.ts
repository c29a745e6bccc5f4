import { dayText, nowMs } from '../../shared/times';

const HOUR_MS = 60 * 60_000;
export const DEFAULT_LOCATION_STALE_AFTER_MS = 5 * 60_000;
export const DEFAULT_OBSERVATION_STALE_AFTER_MS = 2 * HOUR_MS;
/** What was entered this long ago was for another line of fire, and perhaps at another range. */
export const ANOTHER_DAY_MS = 12 * HOUR_MS;

export interface FreshnessLabel {
  /** Null when the time can't be read. */
  ageMs: number | null;
  isStale: boolean;
  label: string;
}

/** Two devices' clocks may differ by this much before a time counts as one of the future. */
const CLOCK_DIFFERENCE_MS = 5 * 60_000;

/** How old something is, in words, and whether that is too old. */
export function freshnessStatus(time: number | string, staleAfterMs: number, at = nowMs()): FreshnessLabel {
  const ageMs = at - (typeof time === 'number' ? time : Date.parse(time));
  if (!Number.isFinite(ageMs)) return { ageMs: null, isStale: true, label: 'time unavailable' };
  if (ageMs < -CLOCK_DIFFERENCE_MS) return { ageMs, isStale: true, label: 'timestamp is in the future' };
  const isStale = ageMs > staleAfterMs;
  return { ageMs: Math.max(0, ageMs), isStale, label: `${isStale ? 'stale' : 'fresh'} · ${ageText(ageMs)}` };
}

export function ageText(ageMs: number): string {
  if (ageMs < -CLOCK_DIFFERENCE_MS) return 'before the clock was set back';
  const seconds = Math.floor(ageMs / 1000);
  if (seconds < 5) return 'just now';
  if (seconds < 60) return `${seconds} s ago`;
  const minutes = Math.floor(seconds / 60);
  return minutes < 60 ? `${minutes} min ago` : `${Math.floor(minutes / 60)} h ago`;
}

/** Whole hours; null for what is of another day, or of a clock that was ahead. */
export function hoursSince(time: string, at = nowMs()): number | null {
  const ageMs = at - Date.parse(time);
  return ageMs >= 0 && ageMs <= ANOTHER_DAY_MS ? Math.floor(ageMs / HOUR_MS) : null;
}

/** For "the weather of …": "9 h ago", and the day of what is older. `isUndated`: a clock that was ahead has dated it. */
export function whenText(time: string, isUndated = false): string {
  const ageMs = nowMs() - Date.parse(time);
  if (isUndated || ageMs < -CLOCK_DIFFERENCE_MS) return 'a time when the clock was ahead';
  return ageMs > ANOTHER_DAY_MS ? dayText(time) : ageText(ageMs);
}

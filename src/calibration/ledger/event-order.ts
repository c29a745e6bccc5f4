import { compareText } from '../../shared/text-order';

interface TimedEvent {
  id: string;
  at: string;
}

/** The order of the history: by the text of the time, then by id, so that two phones agree on it. */
export function compareEvents(a: TimedEvent, b: TimedEvent): number {
  if (a.at !== b.at) return a.at < b.at ? -1 : 1;
  return compareText(a.id, b.id);
}

export function instantOf(time: unknown): number {
  return typeof time === 'string' ? Date.parse(time) : Number.NaN;
}

/** Stored events by the instants they name, ties by id. */
export function inTimeOrder<Event extends { id: string; at?: unknown }>(events: readonly Event[]): Event[] {
  return [...events].sort((a, b) => instantOf(a.at) - instantOf(b.at) || compareText(a.id, b.id));
}

import type { ChronographSession } from '../records/chronograph-session';
import { isRecord, listOf, textOf } from '../shared/stored-values';

/**
 * The sessions with those that couldn't stay among them: the calibration ledger keeps a copy of every session it
 * was ever shown.
 */
export function withSessionsDropped(sessions: ChronographSession[], stored: unknown): readonly unknown[] {
  const storedSessions = listOf(stored);
  if (storedSessions.length === sessions.length) return sessions;
  const dropped = storedSessions.filter(
    (entry) => isRecord(entry) && !(textOf(entry.id) && textOf(entry.loadId)),
  );
  return [...sessions, ...dropped];
}

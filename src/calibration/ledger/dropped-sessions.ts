import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { isRecord, listOf, textOf } from '../../shared/stored-values';

const NONE: readonly unknown[] = [];

/** The stored sessions that couldn't stay among the sound ones. */
export function droppedSessions(sound: ChronographSession[], stored: unknown): readonly unknown[] {
  const storedSessions = listOf(stored);
  if (storedSessions.length === sound.length) return NONE;
  return storedSessions.filter((entry) => isRecord(entry) && !(textOf(entry.id) && textOf(entry.loadId)));
}

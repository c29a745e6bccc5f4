import { personalListNormalizer } from '../document/repair/item-list';
import { recordTimes } from '../document/repair/values';
import { firstText } from '../shared/first-text';
import { isRecord, listOf, textOf } from '../shared/stored-values';
import { parseChronographEvidenceScope } from './evidence-scope';
import type { ChronographSession } from '../records/chronograph-session';

export const normalizeChronographSessions = personalListNormalizer((stored): ChronographSession | null => {
  const id = textOf(stored.id);
  const loadId = textOf(stored.loadId);
  if (!id || !loadId) return null;
  const { scope, integrityError } = parseChronographEvidenceScope(stored.evidenceScope, loadId);
  return {
    ...stored,
    id,
    loadId,
    evidenceScope: scope,
    // A broken scope is gone after the first reading, and the reason must outlast it.
    evidenceScopeIntegrityError:
      integrityError ?? (scope ? null : firstText(stored.evidenceScopeIntegrityError) || null),
    calibrationEvents: listOf(stored.calibrationEvents),
    evidenceLinkEvents: listOf(stored.evidenceLinkEvents),
    updatedAt: recordTimes(stored).updatedAt,
  };
});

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

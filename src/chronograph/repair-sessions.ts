/*
 * Rebuilds each stored session into one the app can rely on: it needs its own id and that of a
 * load, its evidence scope is read against that load, and its event lists become lists.
 */
import { personalListNormalizer } from '../document/repair/item-list';
import { recordTimes } from '../document/repair/values';
import { readLoadSaid } from '../records/repair/load';
import type { ChronographSession } from '../records/velocity/chronograph-session';
import { firstText } from '../shared/first-text';
import { listOf, textOf } from '../shared/stored-values';
import { parseChronographEvidenceScope } from './session/evidence-scope';

export const normalizeChronographSessions = personalListNormalizer((stored): ChronographSession | null => {
  const id = textOf(stored.id);
  const loadId = textOf(stored.loadId);
  if (!id || !loadId) return null;
  const { scope, integrityError } = parseChronographEvidenceScope(stored.evidenceScope, loadId);
  // The stored fields come first so that the repaired ones replace them and all others pass
  // through. A session that never had loadSaid doesn't gain one.
  return {
    ...stored,
    id,
    loadId,
    evidenceScope: scope,
    // A broken scope is gone after the first reading, and the reason must outlast it.
    evidenceScopeIntegrityError:
      integrityError ?? (scope ? null : firstText(stored.evidenceScopeIntegrityError) || null),
    ...('loadSaid' in stored && { loadSaid: readLoadSaid(stored.loadSaid) }),
    calibrationEvents: listOf(stored.calibrationEvents),
    evidenceLinkEvents: listOf(stored.evidenceLinkEvents),
    updatedAt: recordTimes(stored).updatedAt,
  };
});

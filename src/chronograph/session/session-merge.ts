/*
 * Two copies of one chronograph session become one, and its log of links to shots is checked. The
 * newer copy gives the plain fields, while the event logs of both are joined so that neither loses
 * an entry. The joined session then goes through the link check and the derivation of its
 * calibration state. Contradictions throw instead of being settled by a guess, so a caller must
 * expect a merge to stop.
 */
import { deriveChronographCalibrationState, mergeChronographCalibrationEvents } from './calibration-events';
import { inSequence, latestTime, mergeImmutableChronographEvents } from './event-log';
import { assertLinkEvent, LINK_EVENT } from './evidence-link-rules';
import { activeChronographEvidenceLinks } from './evidence-links';
import { parseChronographEvidenceScope, requireChronographEvidenceScope } from './evidence-scope';
import type { EvidenceSession } from './evidence-session';

/** The session with its links in order; refuses a log that contradicts itself or the session. */
export function deriveChronographEvidenceLinkState(session: EvidenceSession): EvidenceSession {
  // Without links the same object comes back and its scope isn't looked at, so a stored scope
  // error stays.
  if (!session.evidenceLinkEvents?.length) return session;
  const evidenceScope = requireChronographEvidenceScope(session.evidenceScope, session.loadId);
  // Joined with an empty list, so that a single log goes through the same rules as two.
  const events = mergeImmutableChronographEvents(session.evidenceLinkEvents, [], LINK_EVENT);
  for (const event of events) assertLinkEvent(event, session.id, evidenceScope);
  events.sort(inSequence);
  for (const { id, type, revertsEventId, linkId, shotEventId } of events) {
    // An unlink has to agree with its link in event ID, link ID and shot; a match in one or two of
    // them is refused.
    const isExact = events.some(
      (link) =>
        link.type === 'linked' &&
        link.id === revertsEventId &&
        link.linkId === linkId &&
        link.shotEventId === shotEventId,
    );
    if (type === 'unlinked' && !isExact) {
      throw new Error(`Evidence unlink ${id} does not exactly reference its linked event.`);
    }
  }
  const active = activeChronographEvidenceLinks({ evidenceLinkEvents: events });
  // Each link in force is compared with those before it. If two phones linked one shot under
  // different link IDs and neither was undone, the second is found here and the merge stops.
  const twice = active.find(({ shotEventId, linkId }, i) =>
    active.slice(0, i).some((link) => link.shotEventId === shotEventId || link.linkId === linkId),
  );
  if (twice) {
    throw new Error(
      `Historical shot ${twice.shotEventId} has ambiguous concurrent chronograph evidence links. Merge stopped.`,
    );
  }
  return {
    ...session,
    evidenceScope,
    evidenceScopeIntegrityError: null,
    evidenceLinkEvents: events,
    updatedAt: latestTime(session.updatedAt || session.createdAt || '', events),
  };
}

/**
 * Empty text sorts before any time, so a copy without times counts as the older.
 */
const timeOf = ({ updatedAt, createdAt }: EvidenceSession): string => updatedAt || createdAt || '';

/** One session of two phones' copies: the newer one, with everything that either has logged. */
export function mergeChronographSessionEvents(
  first: EvidenceSession,
  second: EvidenceSession,
): EvidenceSession {
  if (first.id !== second.id) throw new Error('Only the same chronograph session ID can be merged.');
  if (first.loadId !== second.loadId) {
    throw new Error('The same chronograph session ID has conflicting load IDs. Merge stopped.');
  }
  // At equal times the second copy wins.
  const newer = timeOf(second) >= timeOf(first) ? second : first;
  const [firstScope, secondScope] = [first, second].map(({ evidenceScope, loadId }) => {
    const { scope, integrityError } = parseChronographEvidenceScope(evidenceScope, loadId);
    if (integrityError) throw new Error(integrityError);
    return scope;
  });
  // Compared where both copies have a scope; if one has none, the other's is kept.
  if (firstScope && secondScope && firstScope.recordFingerprint !== secondScope.recordFingerprint) {
    throw new Error('The same chronograph session has conflicting immutable evidence scopes. Merge stopped.');
  }
  const evidenceScope = firstScope ?? secondScope ?? null;
  const calibrationEvents = mergeChronographCalibrationEvents(first, second);
  const evidenceLinkEvents = mergeImmutableChronographEvents(
    first.evidenceLinkEvents ?? [],
    second.evidenceLinkEvents ?? [],
    LINK_EVENT,
  );
  // The newer copy is spread first, so the joined fields below replace its own. Its missing G7 fit
  // is filled from the other copy.
  const merged: EvidenceSession = {
    ...newer,
    apparentG7FitEvidence:
      newer.apparentG7FitEvidence ?? first.apparentG7FitEvidence ?? second.apparentG7FitEvidence ?? null,
    evidenceScope,
    // The reason outlasts the broken scope, which is gone after its first reading.
    evidenceScopeIntegrityError: evidenceScope
      ? null
      : first.evidenceScopeIntegrityError || second.evidenceScopeIntegrityError || null,
    calibrationEvents,
    evidenceLinkEvents,
    updatedAt: latestTime(timeOf(newer), [...calibrationEvents, ...evidenceLinkEvents]),
  };
  // The links are checked first, and the calibration state is derived from that result.
  return deriveChronographCalibrationState(deriveChronographEvidenceLinkState(merged));
}

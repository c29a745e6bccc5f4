/*
 * Judges a single evidence-link event as it was stored: the first broken rule throws, and a sound
 * event passes in silence. The event is compared with the session ID and the evidence scope that
 * the caller hands in, so that scope has to be established beforehand. The text and time checks
 * also serve the building of new events, which keeps written and stored events under the same
 * demands. As one event is seen alone, neither gaps in the sequence nor a missing linked event can
 * be noticed here.
 */
import type { ChronographEvidenceScope } from '../../records/velocity/chronograph-session';
import { textOf } from '../../shared/stored-values';
import type { ChronographEvidenceLinkEvent } from './evidence-session';

export const LINK_EVENT = 'Chronograph evidence-link event';

export function requireLinkText(value: unknown, name: string): string {
  // Blanks alone count as missing. The trimmed text is returned, but the event that
  // assertLinkEvent checks keeps its texts as stored.
  const text = textOf(value).trim();
  if (!text) throw new Error(`${name} is required.`);
  return text;
}

export function requireLinkTime(value: unknown): string {
  const time = requireLinkText(value, 'Evidence link time');
  // A text such as "noon" parses to NaN and is refused. The time is returned as written, not
  // reformatted.
  if (Number.isNaN(Date.parse(time))) throw new Error('Evidence link time must be an ISO date/time.');
  return time;
}

const REQUIRED_TEXTS: readonly [member: keyof ChronographEvidenceLinkEvent, name: string][] = [
  ['linkId', 'Evidence link ID'],
  ['shotEventId', 'Historical shot event ID'],
  ['shotSnapshotFingerprint', 'Historical shot snapshot fingerprint'],
  ['rangeSessionId', 'Range session ID'],
  ['rangeDayId', 'Range Day ID'],
  ['rangeDayRowId', 'Range Day row ID'],
  ['targetId', 'Target ID'],
];

/** Refuses a stored event that can't be part of the session's log. */
export function assertLinkEvent(
  event: ChronographEvidenceLinkEvent,
  sessionId: string,
  scope: ChronographEvidenceScope,
): void {
  const { sequence, type, distanceM, revertsEventId } = event;
  const id = requireLinkText(event.id, 'Evidence-link event ID');
  // Throws at once, so a later check may rely on the earlier ones.
  const require = (holds: boolean, refusal: string) => {
    if (!holds) throw new Error(refusal);
  };
  require(Number.isInteger(sequence) && sequence >= 1, `Evidence-link event ${id} has an invalid sequence.`);
  require(type === 'linked' || type === 'unlinked', `Evidence-link event ${id} has an invalid type.`);
  // A missing profile fingerprint is let through on the strength of the four IDs; one that is
  // there must equal the scope's.
  require(event.sessionId === sessionId &&
    event.loadId === scope.loadId &&
    event.rifleId === scope.rifleId &&
    event.profileVersionId === scope.profileVersionId &&
    (!event.profileFingerprint ||
      event.profileFingerprint ===
        scope.profileFingerprint), `Evidence-link event ${id} scope does not match its saved session scope.`);
  for (const [member, name] of REQUIRED_TEXTS) requireLinkText(event[member], name);
  // Number.isFinite also refuses NaN and numbers stored as text.
  require(Number.isFinite(distanceM) && distanceM > 0, `Evidence-link event ${id} has an invalid distance.`);
  requireLinkTime(event.at);
  requireLinkText(event.actorId, 'Evidence-link actor ID');
  requireLinkText(event.reason, 'Evidence-link reason');
  require(Array.isArray(
    event.targetPhotoRecordIds,
  ), `Evidence-link event ${id} has invalid target-photo IDs.`);
  // A linked event needs null itself here: undefined or an empty text is refused. For an unlinked
  // event any ID will do, as the log isn't at hand to look it up.
  if (type === 'linked') require(revertsEventId === null, `Linked event ${id} cannot revert another event.`);
  else require(!!revertsEventId, `Unlinked event ${id} has no linked-event reference.`);
}

/*
 * Ties historical Range Day shots to a saved chronograph session and keeps each tie as an event in
 * the session's log. Listing and linking judge a shot by the same table of scope rules, but
 * listing leaves out a shot that fails, while linking throws the reason. Linking and unlinking
 * check the acknowledgement first and the state of the log next, and then leave it to one function
 * to number and fingerprint the event. They change nothing in place: the caller gets a new session
 * and has to store it. Which links are active is worked out from the log at each question.
 */
import { findShot, observationsOf } from '../../calibration/ledger/ledger-lookup';
import type {
  CalibrationLedger,
  EvidenceRole,
  UsedSolutionShotEvent,
} from '../../calibration/ledger/ledger-types';
import { uncorrected } from '../../calibration/ledger/shot-results';
import { loggedAt } from '../../document/items/lifecycle';
import type { ChronographEvidenceScope } from '../../records/velocity/chronograph-session';
import { immutableSnapshot } from '../../shared/record-integrity';
import { type Rules, requireRules } from '../../shared/rules';
import { isRecord, listOf, textOf } from '../../shared/stored-values';
import { compareText } from '../../shared/text-order';
import { normalizeFingerprintedChronographEvent } from './event-log';
import { LINK_EVENT, requireLinkText, requireLinkTime } from './evidence-link-rules';
import { parseChronographEvidenceScope, requireChronographEvidenceScope } from './evidence-scope';
import type { ChronographEvidenceLinkEvent, EvidenceSession } from './evidence-session';

/** A shot of a Range Day that was fired with the very rifle, load and profile version of a session. */
export interface ChronographEvidenceLinkCandidate {
  shotEventId: string;
  profileVersionId: string;
  profileFingerprint: string;
  rifleId: string;
  loadId: string;
  rangeSessionId: string;
  rangeDayId: string;
  rangeDayRowId: string;
  targetId: string;
  distanceM: number;
  usedAt: string;
  evidenceRole: EvidenceRole;
  /**
   * Null when the shot has no observation at all. A shot whose observations leave no single
   * current one isn't listed.
   */
  dopeObservationId: string | null;
  /**
   * Sorted by ID; linking takes the first as the event's single targetPhotoRecordId.
   */
  targetPhotoRecordIds: string[];
}

/** The nearest first; nothing is ever paired without the user. `workspace` holds the photos of shot targets. */
export function listChronographEvidenceLinkCandidates(
  session: EvidenceSession,
  ledger: CalibrationLedger,
  workspace: unknown,
): ChronographEvidenceLinkCandidate[] {
  // A damaged scope and a missing one both end in an empty list, and the integrity error is
  // dropped here. Linking tells it, through requireChronographEvidenceScope.
  const { scope } = parseChronographEvidenceScope(session.evidenceScope, session.loadId);
  if (!scope) return [];
  // Among the shots of years, failures are slow to make.
  return ledger.shotEvents
    .filter(({ rangeDayRowId, snapshot }) => {
      const checked = { scope, snapshot };
      // The rules serve as bare tests here and their messages go unused. The table is declared
      // further down, which works because it is read only when this function is called, after the
      // module has loaded.
      return rangeDayRowId && SCOPE_RULES.every(([, holds]) => holds(checked));
    })
    .flatMap((shot) => {
      try {
        // What can still throw here is a row that belongs to no Range Day or to several, or an
        // unclear chain of observations.
        return candidateOf(scope, ledger, workspace, shot);
      } catch {
        return []; // the reason is told when somebody asks for this very shot
      }
    })
    .sort((a, b) => a.distanceM - b.distanceM || compareText(a.usedAt, b.usedAt));
}

function candidateOf(
  scope: ChronographEvidenceScope,
  ledger: CalibrationLedger,
  workspace: unknown,
  shot: UsedSolutionShotEvent,
): ChronographEvidenceLinkCandidate {
  // These IDs are taken from the scope, not from the shot. That holds only because the caller's
  // filter has already found them equal, so this must not be called for an unfiltered shot.
  const { rifleId, loadId, profileVersionId, profileFingerprint } = scope;
  return {
    shotEventId: shot.id,
    profileVersionId,
    profileFingerprint,
    rifleId,
    loadId,
    rangeSessionId: shot.rangeSessionId,
    rangeDayId: rangeDayIdForShot(ledger, shot),
    rangeDayRowId: shot.rangeDayRowId!,
    targetId: shot.targetId,
    distanceM: shot.target.distanceM,
    usedAt: shot.usedAt,
    evidenceRole: shot.evidenceRole,
    dopeObservationId: currentObservation(ledger, shot.id)?.id ?? null,
    targetPhotoRecordIds: photoIds(workspace, shot.id),
  };
}

/** What a shot must share with what the session was saved against. */
const SCOPE_RULES: Rules<{ scope: ChronographEvidenceScope; snapshot: UsedSolutionShotEvent['snapshot'] }> = [
  [
    'Historical shot rifle/load does not match the saved chronograph evidence scope.',
    ({ scope, snapshot: { rifle, load } }) => rifle.id === scope.rifleId && load.id === scope.loadId,
  ],
  [
    'Historical shot load/rifle relationship is invalid.',
    ({ scope, snapshot: { load } }) => load.rifleId === scope.rifleId,
  ],
  [
    'Historical shot profile version does not match the saved chronograph evidence scope.',
    ({ scope, snapshot }) => snapshot.ballisticProfileVersionId === scope.profileVersionId,
  ],
  [
    'Historical shot profile fingerprint does not match the saved chronograph evidence scope.',
    ({ scope, snapshot }) => snapshot.ballisticProfileVersion.fingerprint === scope.profileFingerprint,
  ],
];

/**
 * Gives the day that holds the shot's row. Shots without a row are refused first; this is what
 * makes the later use of rangeDayRowId as a present value sound.
 */
function rangeDayIdForShot(ledger: CalibrationLedger, { rangeDayRowId }: UsedSolutionShotEvent): string {
  if (!rangeDayRowId) {
    throw new Error('Only an explicit Range Day shot can be linked to a chronograph session.');
  }
  // Days are counted here, not rows. If two days hold the same row ID, the shot could belong to
  // either, and taking the first would write a guess into the log, so that throws just as no day
  // does.
  const [day, ...others] = ledger.rangeDays.filter(({ rows }) => rows.some(({ id }) => id === rangeDayRowId));
  if (!day || others.length > 0) throw new Error(`Range Day row ${rangeDayRowId} must resolve exactly once.`);
  return day.id;
}

/**
 * No observations is an ordinary case and gives null. Where there are some, exactly one must be
 * left by uncorrected: with two entries and one left, that one is current, while two left or none
 * left throws.
 */
function currentObservation(ledger: CalibrationLedger, shotId: string) {
  const observations = observationsOf(ledger, shotId);
  if (observations.length === 0) return null;
  const [current, ...others] = uncorrected(observations);
  if (current && others.length === 0) return current;
  throw new Error(`Shot ${shotId} has an ambiguous DOPE observation chain.`);
}

function photoIds(workspace: unknown, shotId: string): string[] {
  // The workspace comes in unchecked. Anything that isn't a record counts as having no photos, and
  // entries that aren't records are passed over.
  const records = isRecord(workspace) ? listOf(workspace.evidenceRecords).filter(isRecord) : [];
  // Sorting makes the first ID, which a link stores on its own, independent of the order in which
  // the workspace holds its records.
  return records
    .filter(({ shotEventIds }) => listOf(shotEventIds).includes(shotId))
    .map(({ id }) => textOf(id))
    .sort();
}

interface LinkStep {
  session: EvidenceSession;
  /**
   * The ID of the event to be written, which must be new to the session's log for an unlink, too.
   */
  eventId: string;
  /**
   * For a link this is a fresh ID, for an unlink the ID of the link to end. An ended ID must not
   * be used for a new link: activeChronographEvidenceLinks would take that link as ended from the
   * start.
   */
  linkId: string;
  at: string;
  actorId: string;
  reason: string;
  /** The exact words that stand for the user's consent. */
  acknowledgement: string;
}

export interface Linked {
  event: ChronographEvidenceLinkEvent;
  session: EvidenceSession;
}

/** Says that one historical shot belongs to the session, with what is known of the shot today. */
export function linkChronographEvidence({
  ledger,
  workspace,
  shotEventId,
  ...step
}: LinkStep & { ledger: CalibrationLedger; workspace: unknown; shotEventId: string }): Linked {
  // The ledger, the workspace and the shot ID were split off in the parameter, so what remains is
  // a plain LinkStep that the shared helpers accept.
  const { session } = step;
  requireAcknowledgement(step, 'LINK SELECTED RANGE DAY SHOT');
  const shot = findShot(ledger, shotEventId);
  if (!shot) throw new Error(`Historical shot ${shotEventId} was not found.`);
  const scope = requireChronographEvidenceScope(session.evidenceScope, session.loadId);
  // Throws with the message of a broken rule. The shot may have been chosen some time ago or never
  // have been listed, so it is judged again.
  requireRules(SCOPE_RULES, { scope, snapshot: shot.snapshot });
  const { rifleId, loadId, profileVersionId, profileFingerprint } = scope;
  const rangeDayId = rangeDayIdForShot(ledger, shot);
  requireNewEvent(step);
  // Only active links count, so a shot whose link has ended may be linked again.
  if (activeChronographEvidenceLinks(session).some((link) => link.shotEventId === shotEventId)) {
    throw new Error('This selected Range Day shot is already linked to the chronograph session.');
  }
  const dopeObservationId = currentObservation(ledger, shot.id)?.id ?? null;
  const targetPhotoRecordIds = photoIds(workspace, shot.id);
  // Everything about the shot is copied into the event. An observation corrected later or a photo
  // added later leaves the event as it was.
  return withLinkEvent(step, 'Evidence-link reason', {
    type: 'linked',
    linkId: requireLinkText(step.linkId, 'Evidence link ID'),
    sessionId: session.id,
    loadId,
    rifleId,
    profileVersionId,
    profileFingerprint,
    shotEventId: shot.id,
    shotSnapshotFingerprint: shot.snapshotFingerprint,
    rangeSessionId: shot.rangeSessionId,
    rangeDayId,
    rangeDayRowId: shot.rangeDayRowId!,
    targetId: shot.targetId,
    distanceM: shot.target.distanceM,
    dopeObservationId,
    targetPhotoRecordIds,
    targetPhotoRecordId: targetPhotoRecordIds[0] ?? null,
    revertsEventId: null,
  });
}

/** Ends a link for good; it stays in the log. */
export function unlinkChronographEvidence(step: LinkStep): Linked {
  requireAcknowledgement(step, 'UNLINK RANGE DAY EVIDENCE');
  // Searched among the active links only, so the same link can't be ended twice.
  const linked = activeChronographEvidenceLinks(step.session).find(({ linkId }) => linkId === step.linkId);
  if (!linked) throw new Error(`Active evidence link ${step.linkId} was not found.`);
  requireNewEvent(step);
  // The spread carries over the linked event's own id, sequence, time, actor, reason and
  // fingerprint as well. They do no harm because withLinkEvent spreads this content first and
  // writes its own values over them; the other order would repeat the old event's identity.
  return withLinkEvent(step, 'Evidence unlink reason', {
    ...linked,
    type: 'unlinked',
    revertsEventId: linked.id,
  });
}

function requireAcknowledgement({ acknowledgement }: LinkStep, expected: string): void {
  if (acknowledgement !== expected) throw new Error(`Explicit ${expected} acknowledgement is required.`);
}

/**
 * Compares the ID as given, before withLinkEvent trims it. A session without a log has no ID that
 * could clash.
 */
function requireNewEvent({ session, eventId }: LinkStep): void {
  if (session.evidenceLinkEvents?.some(({ id }) => id === eventId)) {
    throw new Error(`Evidence-link event ${eventId} already exists.`);
  }
}

/**
 * What linking and unlinking must supply themselves. The members left out here are filled in by
 * withLinkEvent, whatever the content holds for them.
 */
type LinkContent = Omit<
  ChronographEvidenceLinkEvent,
  'schemaVersion' | 'id' | 'sequence' | 'at' | 'actorId' | 'reason' | 'recordFingerprint'
>;

function withLinkEvent(
  { session, eventId, at, actorId, reason }: LinkStep,
  reasonLabel: string,
  content: LinkContent,
): Linked {
  const events = session.evidenceLinkEvents ?? [];
  // The sequence follows from the length of the log, so a log of two events gets number 3 next;
  // removing events would make numbers repeat. The fingerprint is cleared first, as one brought
  // along by an unlink belongs to the linked event.
  const event = normalizeFingerprintedChronographEvent<ChronographEvidenceLinkEvent>(
    {
      ...content,
      schemaVersion: 1,
      id: requireLinkText(eventId, 'Evidence-link event ID'),
      sequence: events.length + 1,
      at: requireLinkTime(at),
      actorId: requireLinkText(actorId, 'Evidence-link actor ID'),
      reason: requireLinkText(reason, reasonLabel),
      recordFingerprint: undefined,
    },
    LINK_EVENT,
  );
  // The log is copied into a new array, and the session that was passed in keeps its old one.
  return {
    event: immutableSnapshot(event, LINK_EVENT),
    session: { ...session, evidenceLinkEvents: [...events, event], ...loggedAt(session, event.at) },
  };
}

/** The links that no later event has ended. */
export function activeChronographEvidenceLinks({
  evidenceLinkEvents = [],
}: {
  evidenceLinkEvents?: readonly ChronographEvidenceLinkEvent[];
}): ChronographEvidenceLinkEvent[] {
  // The ended IDs are gathered from the whole log before any link is judged, so the order of the
  // events doesn't matter. From linked a, unlinked a, linked b, only b remains.
  const ended = new Set(
    evidenceLinkEvents.filter(({ type }) => type === 'unlinked').map(({ linkId }) => linkId),
  );
  return evidenceLinkEvents.filter(({ type, linkId }) => type === 'linked' && !ended.has(linkId));
}

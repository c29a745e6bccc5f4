/*
 * Decides which Range Day shots a chronograph session may be linked to, and builds the actions
 * that link and unlink them. The scope of the session is the gate: without a valid one, or without
 * its load and rifle in use, there are no candidates and linking throws. An action is a question
 * to confirm plus an attempt that runs later, so the attempt looks everything up again in the
 * document it is given.
 */
import { baselineCalibrationProfileVersion } from '../../calibration/profiles/baseline-profile';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { firedAtText } from '../../records/shot-time';
import { makeId } from '../../shared/ids';
import { counted } from '../../shared/words';
import {
  type ChronographEvidenceLinkCandidate,
  linkChronographEvidence,
  listChronographEvidenceLinkCandidates,
  unlinkChronographEvidence,
} from './evidence-links';
import type { ChronographEvidenceLinkEvent, EvidenceSession } from './evidence-session';
import { setupOf } from './session-setup';
import { attempted, requireSession, type SessionAction } from './session-step';

export interface LinkContext {
  load: LoadProfile;
  rifle: RifleProfile;
}

/** The load and rifle that a session is bound to, while both are in use; null for one that can't be trusted. */
export function chronographLinkContext(
  session: EvidenceSession,
  document: Pick<LocalData, 'loads' | 'rifles'>,
): LinkContext | null {
  // A recorded integrity error rules the session out even where its load and rifle can still be
  // found.
  if (!session.evidenceScope || session.evidenceScopeIntegrityError) return null;
  const { load, rifle } = setupOf(session, document);
  return load && rifle && isPersonalItemVisible(load) && isPersonalItemVisible(rifle)
    ? { load, rifle }
    : null;
}

/** The shots that may be linked to a session now. */
export function linkCandidatesOf(
  session: EvidenceSession,
  document: LocalData,
): ChronographEvidenceLinkCandidate[] {
  if (!chronographLinkContext(session, document)) return [];
  return listChronographEvidenceLinkCandidates(session, document.calibration, document.targetPhotoWorkspace);
}

/** Applying a session's value makes a new profile version, and the next Range Day is shot with that one. */
export function laterShotsNote(session: EvidenceSession, document: LocalData): string | null {
  const context = chronographLinkContext(session, document);
  if (!context) return null;
  const { calibration } = document;
  // The version that the load and rifle have now, which may differ from the one that the session
  // was bound to.
  const inForce = baselineCalibrationProfileVersion(calibration, context.rifle, context.load).id;
  // Still the same version, so later shots can be linked without a new session.
  if (session.evidenceScope?.profileVersionId === inForce) return null;
  // Only shots from a Range Day row that were fired with the version in force count. With a
  // session bound to version A, version B in force and three such shots under B, the note speaks
  // of 3; shots under A add nothing.
  const count = calibration.shotEvents.filter(
    ({ rangeDayRowId, snapshot }) => rangeDayRowId && snapshot.ballisticProfileVersionId === inForce,
  ).length;
  if (count === 0) return null;
  const again = session.source === 'manual' ? 'enter the same velocities' : 'import the same file';
  return `The load has changed since this session. To link ${counted(count, 'Range Day shot')}, ${again} again.`;
}

/**
 * The candidate supplies the wording of the question and the shot's id. Nothing else of it reaches
 * the attempt, which works from the current session, ledger and photo workspace.
 */
export function linkAction(
  sessionId: string,
  { shotEventId, distanceM, usedAt }: ChronographEvidenceLinkCandidate,
): SessionAction {
  return {
    question: {
      title: 'Link selected Range Day shot?',
      message: `Link this chronograph session to the specifically selected ${distanceM} m historical shot ${shotEventId}? Its exact used solution, current DOPE observation and all linked target-photo evidence IDs will be snapshotted. No rows are paired automatically.\n\nThe shot was fired on ${firedAtText({ id: shotEventId, usedAt })}.`,
      confirm: 'LINK SELECTED SHOT',
    },
    attempt: attempted(
      'Evidence not linked',
      'The selected evidence could not be linked.',
      (document, { at, actorId }) => {
        // The session is read anew, because the document may have changed while the question was
        // open.
        const session = requireSession(document, sessionId);
        if (!chronographLinkContext(session, document)) {
          // The session's own integrity error is the more precise message; the general text stands
          // in where there is none, such as for a session without a scope or one whose load was
          // put away.
          throw new Error(
            session.evidenceScopeIntegrityError ||
              'This legacy session has no valid immutable rifle/load/profile evidence scope. Re-import the original source before linking.',
          );
        }
        // The candidates are listed again from the current document, so a shot that has dropped
        // out since it was offered is refused rather than linked.
        if (!linkCandidatesOf(session, document).some((shot) => shot.shotEventId === shotEventId)) {
          throw new Error('The selected shot no longer matches this exact rifle, load and profile version.');
        }
        // The event and the link get separate ids: the link's id is what a later unlink names,
        // while that unlink is an event with an id of its own.
        const linked = linkChronographEvidence({
          session,
          ledger: document.calibration,
          workspace: document.targetPhotoWorkspace,
          shotEventId,
          eventId: makeId('chrono-evidence-link-event'),
          linkId: makeId('chrono-evidence-link'),
          at,
          actorId,
          reason: 'User explicitly selected this compatible historical Range Day shot.',
          acknowledgement: 'LINK SELECTED RANGE DAY SHOT',
        });
        // The number of photo records comes from the event just made, so the notice tells what was
        // really linked and not what the candidate promised.
        return {
          session: linked.session,
          notice: {
            title: 'Evidence linked',
            message: `Shot ${shotEventId}, its DOPE observation and ${linked.event.targetPhotoRecordIds.length} target-photo record(s) are now listed in this immutable report.`,
          },
        };
      },
    ),
  };
}

/**
 * Names the link by its linkId; the shot's id serves only the question. Unlike linking, this
 * doesn't ask for a link context, so a load or rifle that was put away since doesn't stop it here.
 */
export function unlinkAction(
  sessionId: string,
  { linkId, shotEventId }: ChronographEvidenceLinkEvent,
): SessionAction {
  return {
    question: {
      title: 'Unlink Range Day evidence?',
      message: `Append an unlink event for historical shot ${shotEventId}? The original link remains in the audit history.`,
      confirm: 'UNLINK',
      isDestructive: true,
    },
    attempt: attempted(
      'Evidence not unlinked',
      'The evidence link could not be changed.',
      (document, { at, actorId }) =>
        unlinkChronographEvidence({
          session: requireSession(document, sessionId),
          linkId,
          eventId: makeId('chrono-evidence-unlink-event'),
          at,
          actorId,
          reason: 'User explicitly removed this Range Day evidence association.',
          acknowledgement: 'UNLINK RANGE DAY EVIDENCE',
        }),
    ),
  };
}

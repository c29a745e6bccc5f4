import { appendCalibrationProfileVersion } from '../../calibration/ledger/ledger';
import type { CalibrationProfileVersion } from '../../calibration/ledger/ledger-types';
import type { Actor } from '../../calibration/ledger/step';
import type { Notice, Question } from '../../core/asking';
import type { Attempt } from '../../core/steps';
import type { LocalData } from '../../document/local-data';
import type { FormRequest } from '../../records/form-requests';
import type { LoadProfile } from '../../records/record-types';
import { takenVelocityOf } from '../../records/velocity/retold-velocities';
import { errorText } from '../../shared/error-text';
import type { EvidenceSession } from './evidence-session';

/** What an action leaves to store, and what is said once it is stored. */
export interface SessionStep {
  session: EvidenceSession;
  /** The one whose place it takes, as that goes to Trash. */
  former?: EvidenceSession;
  /** Only when one of its values has changed. */
  load?: LoadProfile;
  /** What the session's scope names, so that it can be looked up later. */
  profileVersion?: CalibrationProfileVersion;
  notice?: Notice;
  /** The way to the form where its owner does what the notice speaks of. */
  next?: { label: string; request: FormRequest };
}

export type SessionAttempt = Attempt<SessionStep>;

/** A velocity stays tied to the rounds that gave it to a load, also when these get another record. */
const following =
  ({ session, former }: SessionStep) =>
  (load: LoadProfile): LoadProfile => {
    const taken = takenVelocityOf(load);
    return former && taken?.sessionId === former.id
      ? { ...load, velocityOfShots: { ...taken, sessionId: session.id }, updatedAt: session.updatedAt }
      : load;
  };

/** A new session stands first; a known one keeps its place. */
export function withSessionStep(document: LocalData, step: SessionStep): LocalData {
  const { session, former, load, profileVersion } = step;
  const { chronographSessions: sessions, loads, calibration } = document;
  const isKnown = sessions.some(({ id }) => id === session.id);
  const changed = former ? [session, former] : [session];
  const saved = sessions.map((other) => changed.find(({ id }) => id === other.id) ?? other);
  return {
    ...document,
    chronographSessions: isKnown ? saved : [session, ...saved],
    loads:
      load || former
        ? loads.map((other) => (other.id === load?.id ? load : other)).map(following(step))
        : loads,
    calibration: profileVersion ? appendCalibrationProfileVersion(calibration, profileVersion) : calibration,
  };
}

/** Something done to a saved session once the user has agreed: then the newest document counts, not the drawn one. */
export interface SessionAction {
  question: Question;
  attempt(document: LocalData, actor: Actor): SessionAttempt;
}

export const attempted =
  (title: string, fallback: string, take: (document: LocalData, actor: Actor) => SessionStep) =>
  (document: LocalData, actor: Actor): SessionAttempt => {
    try {
      return take(document, actor);
    } catch (error) {
      return { refusal: { title, message: errorText(error, fallback) } };
    }
  };

export const findSession = ({ chronographSessions }: LocalData, sessionId: string) =>
  chronographSessions.find(({ id }) => id === sessionId) as EvidenceSession | undefined;

export function requireSession(document: LocalData, sessionId: string): EvidenceSession {
  const session = findSession(document, sessionId);
  if (!session) throw new Error('The chronograph session is no longer available.');
  return session;
}

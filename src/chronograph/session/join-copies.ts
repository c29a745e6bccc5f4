/*
 * Joins two copies of one chronograph session into a single record. What was said of the rounds is
 * joined field by field, and the velocity figures are then worked out from the joined list. The
 * logs take another path: the remote copy's logs are the base, and local events it doesn't know by
 * id are added to them. Events that contradict that base are set apart on the record, so they are
 * kept but don't count.
 */
import { loggedAt } from '../../document/items/lifecycle';
import { addAgreeing } from '../../document/join/add-agreeing';
import { joinFields } from '../../document/join/join-fields';
import type { JoinCopies } from '../../document/join/join-lists';
import { joinRecordCopies } from '../../document/join/record-copies';
import type { ChangedBy } from '../../document/join/sides';
import { RECORD_FIELDS } from '../../records/join/record-fields';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { figuresOf } from '../left-out';
import type { ChronographEvent } from './event-log';
import type { EvidenceSession } from './evidence-session';
import { mergeChronographSessionEvents } from './session-merge';

interface JoinedSession extends EvidenceSession {
  /** Logged on one phone against what another had logged: kept for the record, and without effect. */
  contradictedEvents?: readonly ChronographEvent[];
}

const LOGS = ['calibrationEvents', 'evidenceLinkEvents'] as const;
type Entry = readonly [log: (typeof LOGS)[number], event: ChronographEvent];

/**
 * Each event carries the name of its log, so that one flat list can be split up again in
 * withEntries.
 */
const entriesOf = (session: JoinedSession): Entry[] =>
  LOGS.flatMap((log) => session[log].map((event): Entry => [log, event]));

/**
 * Takes the flat list apart by log, keeping the order within each, and merges the result into the
 * session as if it were another copy of it.
 */
function withEntries(session: JoinedSession, entries: readonly Entry[]): JoinedSession {
  const logs = LOGS.map((log) => [log, entries.filter(([own]) => own === log).map(([, event]) => event)]);
  return mergeChronographSessionEvents(session, { ...session, ...Object.fromEntries(logs) });
}

/**
 * True only where the same figure stands in both lists; a list that is absent makes it false.
 */
const countsAndNot = ({ acceptedVelocitiesFps, rejectedVelocitiesFps }: ChronographSession, fps: number) =>
  [acceptedVelocitiesFps, rejectedVelocitiesFps].every((list) => list?.includes(fps));

/** What both phones say of the rounds, with the figures that follow. */
function joinSaid<Session extends ChronographSession>(
  local: Session,
  remote: Session,
  changedBy: ChangedBy,
): Session {
  const joined = joinFields(RECORD_FIELDS.chronographSession, local, remote, changedBy);
  // Compared by identity: where one copy came back untouched, its own figures stay as they are.
  if (joined === local || joined === remote) return joined;
  // Older releases don't tell what they took out of a list.
  const acceptedVelocitiesFps = joined.acceptedVelocitiesFps?.filter(
    (fps) => !countsAndNot(joined, fps) || [local, remote].some((session) => countsAndNot(session, fps)),
  );
  // The figures follow the filtered list. If 2650 stands in both joined lists but in neither copy
  // did, it drops out of the accepted ones here; had one copy held it in both, as two equal shots
  // can, it stays.
  return { ...joined, acceptedVelocitiesFps, ...figuresOf(acceptedVelocitiesFps ?? []) };
}

/** The logs of both copies are united; everything else goes by who has changed the session. */
export const joinSessionCopies: JoinCopies<ChronographSession> = (local, remote, changedBy) => {
  const [own, others] = [local as JoinedSession, remote as JoinedSession];
  const { calibrationEvents, evidenceLinkEvents, contradictedEvents = [] } = others;
  const said = joinRecordCopies(own, others, changedBy, joinSaid);
  const known = new Set(entriesOf(others).map(([, { id }]) => id));
  const { history, contradicting } = addAgreeing(
    { ...said, calibrationEvents, evidenceLinkEvents },
    entriesOf(own).filter(([, { id }]) => !known.has(id)),
    withEntries,
  );
  const apart = [...(own.contradictedEvents ?? []), ...contradicting.map(([, event]) => event)];
  // Events that the remote copy already holds apart aren't added a second time.
  const newlyApart = apart.filter(({ id }) => !contradictedEvents.some((event) => event.id === id));
  const session =
    history.updatedAt === said.updatedAt ? history : { ...history, ...loggedAt(said, history.updatedAt) };
  if (newlyApart.length === 0) return session;
  return { ...session, contradictedEvents: [...contradictedEvents, ...newlyApart] };
};

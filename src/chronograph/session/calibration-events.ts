/*
 * Records in a session's log when a measured value goes into its load or comes out again, and
 * changes the load to match. Apply and revert first check the consent and then the log and the
 * load, and both end in withEvent, which appends one fingerprinted event and writes that event's
 * to value into the load. Nothing is changed in place: the caller gets a new session and a new
 * load and has to store both. Which applies are in force is worked out from the log each time, so
 * an apply ends by a further event that names its ID, not by being removed.
 */
import { loggedAt } from '../../document/items/lifecycle';
import type { DocumentSettings } from '../../document/local-data';
import { toldFps, toldG7 } from '../../records/names/load-words';
import type { LoadProfile } from '../../records/record-types';
import { toldSource } from '../../records/velocity/chronograph-session';
import { meanForLoad } from '../../records/velocity/session-figures';
import { velocitySince } from '../../records/velocity/velocity-time';
import { requireIso, requireText } from '../../shared/record-integrity';
import { type Eligibility, labradarCalibrationEligibility } from '../labradar/eligibility';
import { isQualifiedApparentG7Fit } from '../labradar/g7-evidence';
import { GARMIN_G7_AVAILABILITY } from '../shotview/parse-shotview';
import {
  inSequence,
  latestTime,
  mergeImmutableChronographEvents,
  normalizeFingerprintedChronographEvent,
} from './event-log';
import type {
  CalibrationMetric,
  ChronographCalibrationEvent,
  ChronographCalibrationSide,
  EvidenceSession,
} from './evidence-session';

/**
 * Holds what differs between the kinds of value, so that apply, revert and the check of merged
 * logs need no code of their own for each.
 */
interface Metric {
  name: string;
  /** A value of it in a sentence. */
  told(value: number, units: DocumentSettings): string;
  acknowledgement: string;
  unit: string;
  /** The only value of the load that it changes. */
  loadMember: 'muzzleVelocityFps' | 'bcG7';
  /**
   * Null or undefined means that the session has nothing to apply.
   */
  measured(session: EvidenceSession): number | null | undefined;
}

/**
 * The Record type demands an entry for each CalibrationMetric, so a new metric doesn't compile
 * until it is described here.
 */
export const METRICS: Readonly<Record<CalibrationMetric, Metric>> = {
  mean_v0: {
    name: 'mean V0',
    told: toldFps,
    acknowledgement: 'APPLY MEAN V0',
    unit: 'fps',
    loadMember: 'muzzleVelocityFps',
    measured: meanForLoad,
  },
  apparent_g7: {
    name: 'apparent G7',
    told: toldG7,
    acknowledgement: 'APPLY APPARENT G7',
    unit: 'G7',
    loadMember: 'bcG7',
    measured({ apparentG7FitEvidence }) {
      const result = apparentG7FitEvidence?.result;
      // A fit that is there but didn't qualify gives null, the same as no fit.
      return isQualifiedApparentG7Fit(result) ? result?.fittedBcG7 : null;
    },
  },
};

const DEVICES: Readonly<Record<string, string>> = { garmin: 'Garmin ShotView', labradar: 'LabRadar' };

/**
 * A source that is missing or not listed in DEVICES reads as "chronograph", so the result fits
 * into a sentence either way.
 */
export const deviceName = (measured: Parameters<typeof toldSource>[0]): string =>
  DEVICES[toldSource(measured) ?? ''] ?? 'chronograph';

const LABEL = 'Chronograph calibration event';
/**
 * revertAction passes these words as a literal of its own; if only one of the two is changed, each
 * revert is refused.
 */
const REVERT_ACKNOWLEDGEMENT = 'REVERT CHRONOGRAPH CALIBRATION';

/** Whether a session's value may be put into its load, and why. */
export function applyEligibility(session: EvidenceSession, metric: CalibrationMetric): Eligibility {
  const { garminShotViewImport: garmin, apparentG7FitEvidence } = session;
  // The Garmin import is looked at first and decides alone, so a LabRadar import beside it would
  // not be consulted.
  if (garmin) {
    if (metric === 'apparent_g7') return { eligible: false, reason: GARMIN_G7_AVAILABILITY };
    // Compared with true, so an import without the flag is not eligible.
    const eligible = garmin.applyMeanV0Eligible === true;
    return {
      eligible,
      reason: eligible
        ? 'The dedicated Garmin ShotView integrity gates passed.'
        : 'The Garmin ShotView import did not pass every integrity gate.',
    };
  }
  // Missing data goes in as an empty list or null, which leaves it to the LabRadar rules to refuse
  // it and give the reason.
  const { meanV0, apparentG7 } = labradarCalibrationEligibility({
    importData: session.labradarImport,
    acceptedVelocitiesFps: session.acceptedVelocitiesFps ?? [],
    meanFps: session.meanFps ?? null,
    fitResult: apparentG7FitEvidence?.result ?? null,
  });
  return metric === 'mean_v0' ? meanV0 : apparentG7;
}

/**
 * What apply and revert both need. The session and load are those before the change.
 */
interface Change {
  session: EvidenceSession;
  load: LoadProfile;
  /**
   * Must be new to the session's log. withEnd adds "-end" to it for the event that closes an
   * earlier apply.
   */
  eventId: string;
  /**
   * Goes into the event's to side only; the load itself isn't marked with it.
   */
  toVersionId: string;
  at: string;
  actorId: string;
  reason: string;
  /** The exact words that stand for the user's consent. */
  acknowledgement: string;
}

/**
 * The two belong together. If only the session were stored, its apply would look like one whose
 * value was changed since, and could not be reverted.
 */
export type Changed = Pick<Change, 'session' | 'load'>;

/** Puts a measured value into the session's load, and nothing else. */
export function applyChronographCalibration({
  metric,
  fromVersionId,
  ...change
}: Change & { metric: CalibrationMetric; fromVersionId: string }): Changed {
  const { session, load, toVersionId } = change;
  const { name, acknowledgement, unit, loadMember, measured } = METRICS[metric];
  requireConsent(change, acknowledgement);
  const { eligible, reason } = applyEligibility(session, metric);
  if (!eligible) throw new Error(reason);
  const earlier = activeChronographCalibrationEvents(session).find(({ to }) => to.metric === metric);
  // An active apply whose value is still in the load blocks a second one. If the load was edited
  // since, the earlier apply is closed first. With 2711.8 applied as event 1 and 2720 then entered
  // by hand, a new apply logs the end as event 2 and itself as event 3, with 2720 as the value it
  // replaced.
  if (earlier && isStillIn(load, earlier)) {
    throw new Error('This metric already has an active chronograph Apply event.');
  }
  const value = measured(session);
  // Number.isFinite is false for null, undefined and NaN, so the comparison after it sees real
  // numbers only. Zero and negative values are refused too.
  if (!Number.isFinite(value) || value! <= 0) throw new Error(`The session has no ${name} to apply.`);
  // Each session has one in force.
  const open = earlier ? { ...change, ...withEnd(change, earlier, fromVersionId) } : change;
  // Built on open, so that the new event is numbered after the end of an earlier apply. The from
  // side keeps the age of a replaced velocity, which a revert needs to restore it.
  return withEvent(open, {
    type: 'applied',
    from: {
      ...{ metric, value: load[loadMember], unit, versionId: fromVersionId },
      ...(metric === 'mean_v0' && { since: velocitySince(load) }),
    },
    to: { metric, value: value!, unit, versionId: toVersionId },
    revertsEventId: '',
    sourceEvidence: {
      parsedModelSha256: parsedModelOf(session),
      fitEvidenceId: metric === 'apparent_g7' ? (session.apparentG7FitEvidence?.id ?? '') : '',
    },
  });
}

/** Ends an apply whose value the load has no more, and leaves the load as it is. */
export const withEnd = (
  change: Change,
  { id, to, sourceEvidence }: ChronographCalibrationEvent,
  versionId: string,
): Changed =>
  withEvent(
    { ...change, eventId: `${change.eventId}-end`, reason: 'The load has had another value since.' },
    {
      type: 'reverted',
      from: to,
      to: { ...to, value: change.load[METRICS[to.metric].loadMember], versionId },
      revertsEventId: id,
      sourceEvidence,
    },
  );

/**
 * Prefers the Garmin import, in the same order as applyEligibility. Without a manifest the event
 * records an empty text.
 */
const parsedModelOf = ({
  labradarImport,
  garminShotViewImport,
}: Pick<EvidenceSession, 'labradarImport' | 'garminShotViewImport'>): string =>
  (garminShotViewImport ?? labradarImport)?.parserManifest?.parsedModelSha256 ?? '';

/**
 * What a load has again once an apply is taken back. Where that had replaced another measured value which was taken back since, too,
 * it is what the load had before both.
 */
export function valueBefore(
  { from, loadId, at }: ChronographCalibrationEvent,
  sessions: readonly Pick<EvidenceSession, 'calibrationEvents'>[],
): ChronographCalibrationSide {
  const events = sessions.flatMap(({ calibrationEvents = [] }) => calibrationEvents);
  const isEndedSince = (id: string) => events.some((end) => end.revertsEventId === id && end.at > at);
  // Say one session replaced 2700 with 2710, then another replaced 2710 with 2720, and the first
  // apply was ended after that. Taking back the second must not bring back 2710, which no longer
  // stands, so the first apply is found here by load, metric and value. An apply that ended before
  // the second one began doesn't count.
  const lost = events.findLast(
    ({ id, type, to, ...earlier }) =>
      type === 'applied' &&
      earlier.loadId === loadId &&
      earlier.at < at &&
      to.metric === from.metric &&
      to.value === from.value &&
      isEndedSince(id),
  );
  // Goes on through the whole chain, to 2700 in that example. It comes to an end because each step
  // moves to an apply with a strictly earlier time.
  return lost ? valueBefore(lost, sessions) : from;
}

/** Gives the load back what it had before an apply, unless the load has changed since. */
export function revertChronographCalibration({
  appliedEventId,
  sessions,
  ...change
}: Change & { appliedEventId: string; sessions: readonly EvidenceSession[] }): Changed {
  const { session, load, toVersionId } = change;
  requireConsent(change, REVERT_ACKNOWLEDGEMENT);
  // Only active applies are searched, so an ID that was reverted, is unknown or belongs to a
  // revert event gives the same error.
  const applied = activeChronographCalibrationEvents(session).find(({ id }) => id === appliedEventId);
  if (!applied) throw new Error('This value was taken back already.');
  const { to } = applied;
  const before = valueBefore(applied, sessions);
  // Checked before anything is built, so a value entered by hand, such as 2720 over an applied
  // 2711.8, is never overwritten by the older one.
  if (!isStillIn(load, applied)) {
    throw new Error(
      `The ${METRICS[to.metric].name} of ${load.name} has changed since this calibration was applied, so it was left alone.`,
    );
  }
  // Takes over the value and age from before but not the version ID: the restored state counts as
  // a new version.
  const reverted = withEvent(change, {
    type: 'reverted',
    from: to,
    to: { ...before, versionId: toVersionId },
    revertsEventId: applied.id,
    sourceEvidence: applied.sourceEvidence,
  });
  // withEvent sets the value and updatedAt only. A velocity also has an age, which must go back
  // with it, or an old velocity would pass for one measured after a barrel change.
  if (to.metric !== 'mean_v0') return reverted;
  // It is as old as it was, and so is what is known of it. Where nobody knows, it may be as old as the load.
  return { ...reverted, load: { ...reverted.load, velocityAt: before.since ?? load.createdAt } };
}

/**
 * Runs first in both apply and revert. Besides the consent it makes sure that session and load
 * belong together and that the event ID is unused, since merging tells events apart by ID.
 */
function requireConsent({ session, load, eventId, acknowledgement }: Change, expected: string): void {
  if (acknowledgement !== expected) throw new Error(`Explicit ${expected} acknowledgement is required.`);
  if (session.loadId !== load.id) throw new Error('This chronograph session belongs to another load.');
  if (session.calibrationEvents.some(({ id }) => id === eventId)) {
    throw new Error(`${LABEL} ${eventId} already exists.`);
  }
}

type Outcome = Pick<
  ChronographCalibrationEvent,
  'type' | 'from' | 'to' | 'revertsEventId' | 'sourceEvidence'
>;

/**
 * The one place where events are made, so numbering, fingerprint and load value can't drift apart
 * between apply, revert and end.
 */
function withEvent(change: Change, outcome: Outcome): Changed {
  const { session, load } = change;
  const at = requireIso(change.at, `${LABEL} time`);
  // The number follows that of the last event in the list and starts at 1 for an empty log. This
  // relies on the log being in order, as deriveChronographCalibrationState leaves it.
  const event = normalizeFingerprintedChronographEvent<ChronographCalibrationEvent>(
    {
      id: requireText(change.eventId, `${LABEL} ID`),
      sequence: (session.calibrationEvents.at(-1)?.sequence ?? 0) + 1,
      sessionId: session.id,
      loadId: load.id,
      ...outcome,
      at,
      actorId: requireText(change.actorId, `${LABEL} actor ID`),
      reason: requireText(change.reason, `${LABEL} reason`),
    },
    LABEL,
  );
  // The load takes its value from the event itself. For withEnd that is the value it already has,
  // so only updatedAt moves.
  const { metric, value } = event.to;
  return {
    session: {
      ...session,
      calibrationEvents: [...session.calibrationEvents, event],
      ...loggedAt(session, at),
    },
    load: { ...load, [METRICS[metric].loadMember]: value, updatedAt: at },
  };
}

/** The applies that no later event has reverted. */
export function activeChronographCalibrationEvents({
  calibrationEvents = [],
}: {
  calibrationEvents?: readonly ChronographCalibrationEvent[];
}): ChronographCalibrationEvent[] {
  // Collected from the whole log before filtering, so the result doesn't depend on the order of
  // the events.
  const reverted = new Set(calibrationEvents.map(({ revertsEventId }) => revertsEventId));
  return calibrationEvents.filter(({ id, type }) => type === 'applied' && !reverted.has(id));
}

/** A value that was changed since isn't the session's any more, be it by hand or by a revert that its copy hasn't heard of. */
const isStillIn = (load: LoadProfile, { to }: ChronographCalibrationEvent): boolean =>
  load[METRICS[to.metric].loadMember] === to.value;

/** The applies whose values the load still has. */
export const calibrationsIn = (load: LoadProfile, session: EvidenceSession): ChronographCalibrationEvent[] =>
  activeChronographCalibrationEvents(session).filter((event) => isStillIn(load, event));

export function mergeChronographCalibrationEvents(
  first: EvidenceSession,
  second: EvidenceSession,
): ChronographCalibrationEvent[] {
  // Events of the second log that the first lacks are put at the end, so the numbers may be out of
  // order until deriveChronographCalibrationState sorts them.
  return mergeImmutableChronographEvents(first.calibrationEvents, second.calibrationEvents, LABEL);
}

/** The session with its events in order; refuses those of two phones that can't both hold. */
export function deriveChronographCalibrationState(session: EvidenceSession): EvidenceSession {
  if (session.calibrationEvents.length === 0) return session;
  // Merging with an empty list checks each fingerprint, adds missing ones and drops repeats. It
  // also gives a new array, so sorting doesn't touch the session's own.
  const events = mergeImmutableChronographEvents(session.calibrationEvents, [], LABEL).sort(inSequence);
  for (const event of events) {
    if (event.sessionId !== session.id || event.loadId !== session.loadId) {
      throw new Error(`${LABEL} ${event.id} belongs to another session or load.`);
    }
  }
  const metrics = activeChronographCalibrationEvents({ calibrationEvents: events }).map(
    ({ to }) => to.metric,
  );
  // indexOf gives the first place of a metric, so a second mean_v0 at place 1 is found because 0 <
  // 1. One active apply of each metric is fine.
  const twice = metrics.find((metric, i) => metrics.indexOf(metric) < i);
  if (twice) {
    throw new Error(
      `The ${METRICS[twice].name} of one chronograph session was applied on two devices. Revert it on one of them. Merge stopped.`,
    );
  }
  // The time moves forward only: an event later than the session's own time replaces it, an
  // earlier one doesn't.
  return {
    ...session,
    calibrationEvents: events,
    updatedAt: latestTime(session.updatedAt || session.createdAt || '', events),
  };
}

import type { Actor } from '../../calibration/ledger/step';
import { isPersonalItemVisible, putAway } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { nameAmong } from '../../records/names/name-among';
import type { LoadProfile } from '../../records/record-types';
import type { FromBox } from '../../records/rounds/boxes';
import { takenVelocityOf } from '../../records/velocity/retold-velocities';
import { isToldAlike, toldVelocity } from '../../records/velocity/session-figures';
import { boxByNow } from '../../reloading/book/boxes';
import { makeId } from '../../shared/ids';
import { bcDifferencePct } from '../import/save-import';
import {
  activeChronographCalibrationEvents,
  type Changed,
  calibrationsIn,
  METRICS,
  revertChronographCalibration,
  valueBefore,
  withEnd,
} from './calibration-events';
import { newToLoad, scopeAt } from './evidence-scope';
import type { EvidenceSession } from './evidence-session';
import { otherRounds } from './from-box';
import { attempted, findSession, requireSession, type SessionAction } from './session-step';
import { writtenMean } from './written-mean';

interface Move extends SessionAction {
  /** The record that the rounds have then. */
  sessionId: string;
  /** Their file's velocity was in the load that they leave, so it is meant for the other one. */
  isVelocityWanted: boolean;
}

/**
 * For rounds that were saved to a load that hasn't fired them. What a session is evidence of never changes, so they get a record
 * of their own there, and the load that they leave its own values back.
 */
export function moveAction(document: LocalData, formerId: string, loadId: string): Move | null {
  const session = findSession(document, formerId);
  const load = document.loads.find(({ id }) => id === loadId);
  if (!session || !load) return null;
  const left = document.loads.find(({ id }) => id === session.loadId);
  const sessionId = makeId('chrono');
  return {
    sessionId,
    isVelocityWanted:
      session.source !== 'manual' &&
      (activeChronographCalibrationEvents(session).some(({ to }) => to.metric === 'mean_v0') ||
        (left !== undefined && takenVelocityOf(left)?.sessionId === formerId)),
    question: {
      title: `Were these rounds shot with ${nameAmong('load', load, document)}?`,
      message: [
        `They get a new record there, and the one${left ? ` at “${nameAmong('load', left, document)}”` : ''} goes to Trash.`,
        ...(left ? valuesLeft(session, left, document) : []),
      ].join(' '),
      confirm: 'MOVE THEM',
    },
    attempt: attempted('Rounds not moved', 'The rounds could not be moved.', (latest, { at, actorId }) => {
      const former = requireSession(latest, formerId);
      const target = latest.loads.find(({ id }) => id === loadId);
      const rifle = latest.rifles.find(({ id }) => id === target?.rifleId);
      if (!target || !rifle || !isPersonalItemVisible(target) || !isPersonalItemVisible(rifle)) {
        throw new Error('This load is no longer available. Choose another one.');
      }
      const { evidenceScope, profileVersion } = scopeAt(latest.calibration, rifle, target, at);
      const left = latest.loads.find(({ id }) => id === former.loadId);
      const taken = left && withoutValuesOf({ session: former, load: left }, latest, { at, actorId });
      const moved = {
        ...former,
        id: sessionId,
        loadId,
        bcDifferencePct: bcDifferencePct(former.estimatedBcG7 ?? null, target.publishedBcG7),
        apparentG7FitEvidence: former.apparentG7FitEvidence && {
          ...former.apparentG7FitEvidence,
          id: makeId('g7-fit'),
          loadId,
        },
        fromBox: boxOf(loadId, former.fromBox, latest),
        ...newToLoad({ rifle, load: target }, evidenceScope, at),
      };
      const written = writtenMean(moved, target, latest);
      return {
        session: moved,
        former: putAway(taken?.session ?? former, { action: 'trash', nextState: 'trashed' }, at),
        load: taken?.load,
        profileVersion,
        ...(written && { notice: { title: 'Rounds moved', message: written.message }, next: written.next }),
      };
    }),
  };
}

/** What was said of their box holds where that went to the other load before them; one of the load that they leave is none of theirs. */
function boxOf(loadId: string, said: FromBox | undefined, document: LocalData): FromBox | undefined {
  const box = typeof said === 'object' ? boxByNow(said.id, document) : undefined;
  return box?.loadId === loadId ? said : undefined;
}

/** Says from which box the rounds of a saved session came. A load that has others now gets its own values back. */
export function boxAction(
  document: LocalData,
  sessionId: string,
  fromBox: FromBox,
): Pick<SessionAction, 'attempt'> & Partial<SessionAction> {
  const session = findSession(document, sessionId);
  const load = document.loads.find(({ id }) => id === session?.loadId);
  const other = session && load && otherRounds(load, { ...session, fromBox });
  const left = other ? valuesLeft(session, load, document) : [];
  return {
    question:
      other && left.length > 0
        ? { title: other.title, message: [other.message, ...left].join(' '), confirm: 'THAT IS RIGHT' }
        : undefined,
    attempt: attempted(
      'Rounds not changed',
      'The rounds could not be changed.',
      (latest, { at, actorId }) => {
        const said = { ...requireSession(latest, sessionId), fromBox, updatedAt: at };
        const now = latest.loads.find(({ id }) => id === said.loadId);
        return now && otherRounds(now, said)
          ? withoutValuesOf({ session: said, load: now }, latest, { at, actorId })
          : { session: said };
      },
    ),
  };
}

const sessionsOf = ({ chronographSessions }: LocalData) => chronographSessions as EvidenceSession[];

function valuesLeft(session: EvidenceSession, load: LoadProfile, document: LocalData): string[] {
  const name = nameAmong('load', load, document);
  const told = calibrationsIn(load, session).map((applied) => {
    const { metric, value } = valueBefore(applied, sessionsOf(document));
    return `${value ? 'gets back its' : 'is left with'} ${METRICS[metric].told(value, document.settings)}`;
  });
  return [
    ...(told.length > 0 ? [`“${name}” ${told.join(' and ')}.`] : []),
    ...(keepsMeanOf(session, load)
      ? [
          `“${name}” keeps their ${toldVelocity(load.muzzleVelocityFps, document.settings)}: correct that, too.`,
        ]
      : []),
  ];
}

/** As somebody typed it, or an older release applied it: what it had before, nobody knows. */
const keepsMeanOf = (session: EvidenceSession, load: LoadProfile): boolean =>
  isToldAlike(load.muzzleVelocityFps, METRICS.mean_v0.measured(session) ?? 0) &&
  !calibrationsIn(load, session).some(({ to }) => to.metric === 'mean_v0');

/** Rounds that turned out to be others leave their load. A velocity of theirs that stays there goes on to say whose it is. */
function withoutValuesOf(of: Changed, document: LocalData, by: Actor): Changed {
  const { session, load } = withoutItsValues(of, document, by);
  const { muzzleVelocityFps: fps } = load;
  return keepsMeanOf(of.session, of.load) && !takenVelocityOf(load)
    ? { session, load: { ...load, velocityOfShots: { fps, sessionId: session.id }, updatedAt: by.at } }
    : { session, load };
}

/** Also an apply whose value was replaced since is taken back, so that the load never gets that again. */
function withoutItsValues({ session, load }: Changed, document: LocalData, by: Actor): Changed {
  const inLoad = calibrationsIn(load, session);
  let changed: Changed = { session, load };
  for (const applied of activeChronographCalibrationEvents(session)) {
    const change = {
      ...changed,
      ...by,
      eventId: makeId('chrono-calibration-revert'),
      toVersionId: makeId('chrono-profile'),
      reason: 'User said which rounds were fired.',
      acknowledgement: 'REVERT CHRONOGRAPH CALIBRATION',
    };
    changed = inLoad.includes(applied)
      ? revertChronographCalibration({
          ...change,
          appliedEventId: applied.id,
          sessions: sessionsOf(document),
        })
      : withEnd(change, applied, change.toVersionId);
  }
  return changed;
}

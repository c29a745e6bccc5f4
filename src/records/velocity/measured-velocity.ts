import { itemsById } from '../../document/items/items';
import { lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { listOf, membersOf, numberOr, textOf } from '../../shared/stored-values';
import { compareText } from '../../shared/text-order';
import { dayText, localDateOnly } from '../../shared/times';
import { storedText } from '../../shared/units';
import { daysShot, lastDayShot, savedOn, sessionTime, shotOn } from '../names/session-words';
import type { LoadProfile, VelocityOfShots } from '../record-types';
import { type Barrelled, hadThisBarrel, mayBeBefore } from '../rifle/barrel';
import type { ChronographSession } from './chronograph-session';
import { isKept, keptBeside } from './kept-velocity';
import { isOtherVelocity } from './other-velocity';
import { type DevelopedVelocity, isSettledBySender, takenVelocityOf } from './retold-velocities';
import {
  ANOTHER_BARREL,
  type Change,
  changeSince,
  gaveVelocity,
  isCorrectedSince,
  isOfLadder,
  type MeasuredLoad,
  nearest,
  saysVelocity,
  UNKNOWN_BARREL,
  type VelocityGap,
} from './session-beside-load';
import { meanForLoad } from './session-figures';
import { USER_ENTERED } from './value-source';
import { roundOfVelocity, temperatureOfVelocity, velocitySince } from './velocity-time';

// What a load's velocity rests on: the sessions that measured it, and what its owner has said of that since.

/** Nobody judges a velocity without what its owner has answered: another page would go on to doubt what was settled on this one. */
export type ToldOfVelocities = Pick<LocalData, 'chronographSessions' | 'confirmedChanges'>;

type Sessions = LocalData['chronographSessions'];

/** Lists ask this for each of their loads. */
const sessionsByLoad = remembered((sessions: Sessions) => grouped(sessions, ({ loadId }) => loadId));

const sessionsOf = ({ id }: Pick<LoadProfile, 'id'>, sessions: Sessions) =>
  sessionsByLoad(sessions).get(id) ?? [];

/** What was measured of a load that says another velocity. */
export interface OtherMean extends VelocityOfShots {
  by: 'load development' | 'its sender' | `your session ${string}`;
}

/**
 * Undefined once somebody has measured it with the barrel that the rifle has, and with the load's recipe, or its owner has said that it
 * holds for these. What was so measured instead is the best answer.
 */
export function velocityGap(
  load: MeasuredLoad,
  { chronographSessions: sessions, confirmedChanges: answers }: ToldOfVelocities,
  rifle: Barrelled | undefined,
  developed?: DevelopedVelocity,
): VelocityGap | OtherMean | undefined {
  const open = openOf(load, sessions, rifle, developed);
  if (!open) return undefined;
  const other = otherMean(load, sessions, rifle);
  if (other) return answers.includes(keptBeside(load, other)) ? undefined : other;
  // That it holds makes no measured one of a velocity that was only typed.
  return open !== ENTERED_BEFORE && isKept(open, load, rifle, answers) ? undefined : open.gap;
}

/** The sessions that say a load's velocity, and so all that it rests on. Those that gave it come first: the others only agree. */
export const sayingVelocity = (load: MeasuredLoad, sessions: Sessions): ChronographSession[] => {
  return sessionsOf(load, sessions)
    .filter((session) => saysVelocity(session, load))
    .sort((one, other) => Number(gaveVelocity(other, load)) - Number(gaveVelocity(one, load)));
};

/** The one answer for all who show, use or judge a velocity; undefined where nothing is open. */
export function openOf(
  load: MeasuredLoad,
  sessions: Sessions,
  rifle: Barrelled | undefined,
  developed: DevelopedVelocity | undefined,
): Change | undefined {
  if (developed?.isOfThisBarrel && !isOtherVelocity(developed.fps, load.muzzleVelocityFps)) return undefined;
  const open = openInSessions(load, sessions, rifle);
  const isOfThisBarrel = takenFromDevelopment(load, rifle, developed);
  if (isOfThisBarrel === undefined || (open !== NEVER_MEASURED && open !== ENTERED_BEFORE)) return open;
  return isOfThisBarrel ? undefined : DEVELOPED[isOfThisBarrel === null ? 'open' : 'other'];
}

/** Whether a load got its velocity with the barrel that the rifle has, or later. */
export const isEnteredSinceBarrel = (load: MeasuredLoad, rifle: Barrelled | undefined): boolean => {
  const velocityAt = velocitySince(load);
  return hadThisBarrel(rifle, (until) => velocityAt !== undefined && velocityAt < until);
};

/**
 * Whether a velocity that was taken over from load development is of the barrel that the rifle has now; null where that isn't certain.
 * Undefined for one that was only typed, though it may be the very same, and once the load has other rounds.
 */
export function takenFromDevelopment(
  load: MeasuredLoad,
  rifle: Barrelled | undefined,
  developed: DevelopedVelocity | undefined,
): boolean | null | undefined {
  if (takenVelocityOf(load)?.analysisId === undefined) return undefined;
  if (developed?.fps === load.muzzleVelocityFps) return developed.isOfThisBarrel;
  // What was measured last may be other shots than those that the load has its velocity from.
  return roundOfVelocity(load) ? undefined : isEnteredSinceBarrel(load, rifle);
}

/** Whoever says how warm it was then has measured it, too. */
const isMeasuredByRecord = (load: MeasuredLoad): boolean =>
  (isSettledBySender(load) || temperatureOfVelocity(load) !== null) && !roundOfVelocity(load);

/** As its sender’s chronograph says it: none of those sessions came along. */
function openAtSender(load: MeasuredLoad): Change | undefined {
  const gap = takenVelocityOf(load)?.unsettled;
  if (typeof gap !== 'string') return undefined;
  return {
    gap: gap as VelocityGap,
    of: 'shots',
    badge: `${gap.toUpperCase()} · BY ITS SENDER`,
    detail: 'Measure it with your own rifle and rounds.',
  };
}

/** The rounds that gave a load its velocity may since have gone to the one that they were shot with. */
function isOfOtherLoad(load: MeasuredLoad, sessions: Sessions): boolean {
  const taken = takenVelocityOf(load)?.sessionId;
  const session = taken && (itemsById(sessions).get(taken) as ChronographSession | undefined);
  return !!session && session.loadId !== load.id;
}

function openInSessions(
  load: MeasuredLoad,
  sessions: Sessions,
  rifle: Barrelled | undefined,
): Change | undefined {
  const said = sayingVelocity(load, sessions);
  const velocityAt = velocitySince(load);
  const isEnteredSince = isEnteredSinceBarrel(load, rifle);
  if (said.length === 0) {
    if (isOfOtherLoad(load, sessions)) return OF_OTHER_LOAD;
    if (!isEnteredSince) return ENTERED_BEFORE;
    return openAtSender(load) ?? (isMeasuredByRecord(load) ? undefined : NEVER_MEASURED);
  }
  const open = nearest(said, load, rifle)?.change;
  if (open?.of !== 'barrel') return open;
  // Rounds of an unknown day say nothing for a velocity that is older than the barrel.
  if (open.gap === UNKNOWN_BARREL && !isEnteredSince) return ENTERED_BEFORE;
  // What another barrel has shown only later is no reason why the load says so.
  const isByChance =
    velocityAt !== undefined &&
    isEnteredSince &&
    !said.some((session) => gaveVelocity(session, load) || mayBeBefore(session, velocityAt));
  return isByChance ? NEVER_MEASURED : open;
}

/** The session that speaks most for a load's velocity. */
export const sessionOfVelocity = (
  load: MeasuredLoad,
  sessions: Sessions,
  rifle: Barrelled | undefined,
): ChronographSession | undefined => nearest(sayingVelocity(load, sessions), load, rifle)?.session;

interface LastMean extends OtherMean {
  isOverruled: boolean;
  isTakenBack: boolean;
  /** Why its rounds or barrel may be others than those of now; empty where they are the same. */
  openWhy: string;
}

/**
 * What the last session of a load's rounds and barrel of now has measured, where that is clearly another velocity. One that only may be of
 * these speaks where no other does.
 */
export function otherMean(
  load: MeasuredLoad,
  sessions: Sessions,
  rifle: Barrelled | undefined,
): LastMean | undefined {
  const last =
    lastMeasured(load, sessions, (session) => isMeanOf(load, session, rifle)) ??
    (sayingVelocity(load, sessions).length === 0
      ? lastMeasured(load, sessions, (session) => mayBeMeanOf(load, session, rifle))
      : undefined);
  if (!last) return meanOfSender(load);
  if (saysVelocity(last, load)) return undefined;
  const since = velocitySince(load);
  const isTakenBack = wasTakenBack(last);
  return {
    ...toldMean(last),
    // Whoever has typed the velocity since, or has taken the mean out of the load, knows of it.
    isOverruled:
      (!isCorrectedSince(last, load) && (since === undefined || textOf(last.createdAt) <= since)) ||
      isTakenBack,
    isTakenBack,
    openWhy: changeSince(last, load, rifle)?.detail ?? '',
  };
}

function meanOfSender(load: MeasuredLoad): LastMean | undefined {
  const fps = takenVelocityOf(load)?.unsettled;
  return typeof fps === 'number'
    ? { by: 'its sender', fps, isOverruled: false, isTakenBack: false, openWhy: '' }
    : undefined;
}

/** "your session of 30 December", and what it measured. */
export function toldMean(session: ChronographSession): OtherMean {
  const [day, ...others] = daysShot(session);
  const told = day && others.length === 0 ? `of ${dayText(`${day}T12:00`)}` : sessionTime(session);
  return { by: `your session ${told}`, fps: meanForLoad(session)!, sessionId: session.id };
}

/** What was written down long ago may be saved last: the day on which it was shot decides. */
function lastMeasured(
  load: MeasuredLoad,
  sessions: Sessions,
  counts: (session: ChronographSession) => boolean,
): ChronographSession | undefined {
  let last: { session: ChronographSession; day: string } | undefined;
  const lastSavedFirst = [...sessionsOf(load, sessions)].sort((one, other) =>
    textOf(one.createdAt) < textOf(other.createdAt) ? 1 : -1,
  );
  for (const session of lastSavedFirst) {
    // No earlier one is of a later day.
    if (last && savedOn(session) <= last.day) break;
    const day = lastDayShot(session);
    if ((!last || day > last.day) && counts(session)) last = { session, day };
  }
  return last?.session;
}

const hasOneMean = (session: ChronographSession): boolean =>
  lifecycleOf(session).state !== 'trashed' && numberOr(session.meanFps, 0) > 0 && !isOfLadder(session);

const isMeanOf = (load: MeasuredLoad, session: ChronographSession, rifle: Barrelled | undefined): boolean =>
  hasOneMean(session) && !changeSince(session, load, rifle);

const mayBeMeanOf = (...[load, session, rifle]: Parameters<typeof isMeanOf>): boolean =>
  hasOneMean(session) && changeSince(session, load, rifle)?.isOpen === true;

/** What was measured of a load's rounds and barrel of now. */
export const meansOfLoad = (
  load: MeasuredLoad,
  sessions: Sessions,
  rifle: Barrelled | undefined,
): ChronographSession[] => sessionsOf(load, sessions).filter((session) => isMeanOf(load, session, rifle));

/** What the first session of these measured that was saved after this time. */
export const firstMeanSince = (
  at: string,
  ...measured: Parameters<typeof meansOfLoad>
): number | undefined => {
  const [first] = meansOfLoad(...measured)
    .filter(({ createdAt }) => textOf(createdAt) > at)
    .sort((one, other) => compareText(textOf(one.createdAt), textOf(other.createdAt)));
  return first && (meanForLoad(first) ?? undefined);
};

/** Whether somebody had a session's mean in its load, and has said that it isn't right there. */
const wasTakenBack = ({ calibrationEvents, meanFps = 0 }: ChronographSession): boolean =>
  listOf(calibrationEvents)
    .map(membersOf)
    .some(({ type, from }) => {
      const { metric, value } = membersOf(from);
      return type === 'reverted' && metric === 'mean_v0' && !isOtherVelocity(numberOr(value, 0), meanFps);
    });

/** The sessions that say a load's velocity, and hold: by themselves, or because its owner has kept it for what has changed since. */
export const sessionsSaying = (
  load: MeasuredLoad,
  { chronographSessions: sessions, confirmedChanges: answers }: ToldOfVelocities,
  rifle: Barrelled | undefined,
) => {
  const said = sayingVelocity(load, sessions).map((session) => ({
    session,
    change: changeSince(session, load, rifle),
  }));
  const kept = said.filter(({ change }) => change && isKept(change, load, rifle, answers));
  return [...said.filter(({ change }) => !change), ...kept].map(({ session }) => session);
};

/** Whether a load's velocity was surely measured on a later day than this. */
export const isMeasuredAfter = (at: string, ...measured: Parameters<typeof sessionsSaying>): boolean =>
  sessionsSaying(...measured).some((session) => {
    const [first] = daysShot(session);
    return first !== undefined && first > localDateOnly(new Date(at));
  });

/** After that, another season has made the powder warmer or colder. */
const ABOUT_DAYS = 30;

/** Whether it was measured about that time. */
export const isMeasuredAbout = (at: string, ...measured: Parameters<typeof sessionsSaying>): boolean =>
  sessionsSaying(...measured).some((session) => {
    const days = shotOn(session) ? daysShot(session) : [textOf(session.createdAt)];
    const isAbout = (day: string) => Math.abs(Date.parse(day) - Date.parse(at)) < ABOUT_DAYS * 86_400_000;
    return days.length > 0 && days.every(isAbout);
  });

/** "your session of 30 December measured 2656 fps" */
export const measuredText = ({ by, fps }: OtherMean): string => `${by} measured ${storedText(fps, 'fps')}`;

export const gapText = (gap: VelocityGap | OtherMean, muzzleVelocityFps: number): string => {
  const velocity = storedText(muzzleVelocityFps, 'fps');
  if (typeof gap === 'object') return `${measuredText(gap)} where this load says ${velocity}`;
  return gap === 'never measured'
    ? `no chronograph session gave this load its ${velocity}`
    : `this load’s ${velocity} were ${gap}`;
};

export const NEVER_MEASURED: Change = {
  gap: 'never measured',
  badge: USER_ENTERED,
  detail: 'No active chronograph Apply event matches this working muzzle velocity.',
};

const OF_OTHER_LOAD: Change = {
  gap: 'measured with another load',
  of: 'shots',
  badge: 'MEASURED WITH ANOTHER LOAD',
  detail: 'The rounds that say so were shot with another load. Measure this one.',
};

export const ENTERED_BEFORE: Change = {
  gap: 'never measured',
  of: 'barrel',
  badge: 'USER ENTERED · FOR ANOTHER BARREL',
  detail: 'The rifle has had another barrel since. Measure with this one.',
};

const DEVELOPED: Record<'other' | 'open', Change> = {
  other: {
    gap: ANOTHER_BARREL,
    of: 'barrel',
    badge: 'MEASURED IN LOAD DEVELOPMENT WITH ANOTHER BARREL',
    detail: 'The rifle has had another barrel since. Measure again with this one.',
  },
  open: {
    gap: UNKNOWN_BARREL,
    of: 'barrel',
    badge: 'MEASURED IN LOAD DEVELOPMENT, PERHAPS WITH ANOTHER BARREL',
    detail: 'The rifle has had another barrel. Enter “Date shot” in the run there, or measure again.',
  },
};

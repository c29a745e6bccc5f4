import { lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { grouped } from '../../shared/grouped';
import { roundCalculated } from '../../shared/numbers';
import { remembered } from '../../shared/remembered';
import { listOf, membersOf, numberOr, textOf } from '../../shared/stored-values';
import { dayText, localDateOnly } from '../../shared/times';
import { storedText, weighed } from '../../shared/units';
import { listed } from '../../shared/words';
import { answerTo, isCalledRight } from '../called-right';
import { daysShot, sessionTime } from '../names/session-words';
import type { LoadProfile, VelocityOfShots } from '../record-types';
import { type Barrelled, hadThisBarrel, isKnownBefore, isOfThisBarrel } from '../rifle/barrel';
import { chargesInFile, SAME_CHARGE_GRAINS } from '../rounds/charges-in-file';
import { formerRoundText, otherRecipeOf, type Remade, recipeWhenFired } from '../rounds/former-recipes';
import { appliedMeans, matchingApplies } from './applied-values';
import type { ChronographSession } from './chronograph-session';
import { type DevelopedVelocity, takenVelocityOf } from './retold-velocities';
import { risesSteadily } from './rising-velocities';
import { meanForLoad } from './session-figures';
import { applyLabel, type LoadValueProvenance, sessionLabel, USER_ENTERED } from './value-source';
import { roundOfVelocity, temperatureOfVelocity, velocityQuestion, velocitySince } from './velocity-time';

// What a load's velocity rests on: the sessions that measured it, and what its owner has said of that since.

export type MeasuredLoad = Pick<LoadProfile, 'id' | 'muzzleVelocityFps'> &
  Partial<
    Pick<
      LoadProfile,
      'velocityAt' | 'createdAt' | 'velocityOfShots' | 'muzzleVelocityTemperatureC' | 'temperatureOfFps'
    >
  > &
  (Remade | { formerRecipes?: undefined });

/** Nobody judges a velocity without what its owner has answered: another page would go on to doubt what was settled on this one. */
export type ToldOfVelocities = Pick<LocalData, 'chronographSessions' | 'confirmedChanges'>;

type Sessions = LocalData['chronographSessions'];

/** Lists ask this for each of their loads. */
const sessionsByLoad = remembered((sessions: Sessions) => grouped(sessions, ({ loadId }) => loadId));
const sessionsOf = ({ id }: Pick<LoadProfile, 'id'>, sessions: Sessions) =>
  sessionsByLoad(sessions).get(id) ?? [];

const LEAST_VELOCITY_CHANGE_FPS = 10;
/** Whoever writes a mean down leaves its decimals out. */
const ROUNDED_BY_FPS = 1;

/** Two days' velocities differ by a few feet per second. */
export const isOtherVelocity = (beforeFps: number, nowFps: number): boolean =>
  Math.abs(beforeFps - nowFps) >= LEAST_VELOCITY_CHANGE_FPS;

/** What was measured of a load that says another velocity. */
export interface OtherMean extends VelocityOfShots {
  by: 'load development' | `your session ${string}`;
}

/** Why nobody knows yet that a velocity is the load's: "measured with 41.5 gr Harrier". */
export type VelocityGap = 'never measured' | `measured ${'with' | 'on'} ${string}`;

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
const sayingVelocity = (load: MeasuredLoad, sessions: Sessions): ChronographSession[] => {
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

const isEnteredSinceBarrel = (load: MeasuredLoad, rifle: Barrelled | undefined): boolean => {
  const velocityAt = velocitySince(load);
  return hadThisBarrel(rifle, (until) => velocityAt !== undefined && velocityAt < until);
};

/**
 * Whether a velocity that was taken over from load development is of the barrel that the rifle has now; null where that isn't certain.
 * Undefined for one that was only typed, though it may be the very same, and once the load has other rounds.
 */
function takenFromDevelopment(
  load: MeasuredLoad,
  rifle: Barrelled | undefined,
  developed: DevelopedVelocity | undefined,
): boolean | null | undefined {
  if (takenVelocityOf(load)?.analysisId === undefined) return undefined;
  if (developed?.fps === load.muzzleVelocityFps) return developed.isOfThisBarrel;
  // What was measured last may be other shots than those that the load has its velocity from.
  return roundOfVelocity(load) ? undefined : isEnteredSinceBarrel(load, rifle);
}

/** Whoever gets a load in a file gets none of its sessions, only how warm it was when they were shot. */
const isMeasuredByRecord = (load: MeasuredLoad): boolean =>
  temperatureOfVelocity(load) !== null && !roundOfVelocity(load);

function openInSessions(
  load: MeasuredLoad,
  sessions: Sessions,
  rifle: Barrelled | undefined,
): Change | undefined {
  const said = sayingVelocity(load, sessions);
  const velocityAt = velocitySince(load);
  const isEnteredSince = isEnteredSinceBarrel(load, rifle);
  if (said.length === 0) {
    if (!isEnteredSince) return ENTERED_BEFORE;
    return isMeasuredByRecord(load) ? undefined : NEVER_MEASURED;
  }
  const open = nearest(said, load, rifle)?.change;
  if (open?.of !== 'barrel') return open;
  // Rounds of an unknown day say nothing for a velocity that is older than the barrel.
  if (open.gap === UNKNOWN_BARREL && !isEnteredSince) return ENTERED_BEFORE;
  // What another barrel has shown only later is no reason why the load says so.
  const isByChance =
    velocityAt !== undefined &&
    isEnteredSince &&
    !said.some((session) => gaveVelocity(session, load) || isKnownBefore(session, velocityAt));
  return isByChance ? NEVER_MEASURED : open;
}

/** The session that speaks most for a load's velocity. */
export const sessionOfVelocity = (
  load: MeasuredLoad,
  sessions: Sessions,
  rifle: Barrelled | undefined,
): ChronographSession | undefined => nearest(sayingVelocity(load, sessions), load, rifle)?.session;

/** What the last session of a load's rounds and barrel of now has measured, where that is clearly another velocity. */
export function otherMean(
  load: MeasuredLoad,
  sessions: Sessions,
  rifle: Barrelled | undefined,
): (OtherMean & { isOverruled: boolean; isTakenBack: boolean }) | undefined {
  const last = lastMeasured(load, sessions, rifle);
  if (!last || saysVelocity(last, load)) return undefined;
  const since = velocitySince(load);
  const isTakenBack = wasTakenBack(last);
  return {
    ...toldMean(last),
    // Whoever has typed the velocity since, or has taken the mean out of the load, knows of it.
    isOverruled:
      (!isCorrectedSince(last, load) && (since === undefined || textOf(last.createdAt) <= since)) ||
      isTakenBack,
    isTakenBack,
  };
}

/** "your session of 30 December", and what it measured. */
export function toldMean(session: ChronographSession): OtherMean {
  const [day, ...others] = daysShot(session);
  const told = day && others.length === 0 ? `of ${dayText(`${day}T12:00`)}` : sessionTime(session);
  return { by: `your session ${told}`, fps: meanForLoad(session)!, sessionId: session.id };
}

/** As what it is kept that a load's owner has called its velocity right beside that. */
export const keptBeside = (
  { id, muzzleVelocityFps }: Pick<LoadProfile, 'id' | 'muzzleVelocityFps'>,
  { fps, sessionId }: Pick<OtherMean, 'fps' | 'sessionId'>,
): string =>
  answerTo(`${muzzleVelocityFps} fps holds beside ${roundCalculated(fps, 1)} fps of ${sessionId}`, id);

/** The same for the barrel that its rifle has now; with the next one, that is another matter. */
export const keptForBarrel = (
  { id, muzzleVelocityFps }: MeasuredLoad,
  rifle: Barrelled | undefined,
): string | undefined => {
  const changedAt = rifle?.formerBarrels?.at(-1)?.until;
  return changedAt && answerTo(`${muzzleVelocityFps} fps holds since ${changedAt}`, id);
};

/** What is asked for the rounds that the load has now. The first is the question of its form, whose answer counts here, too. */
function askedForRound(load: MeasuredLoad): string[] {
  const then = roundOfVelocity(load);
  return then ? then.since.map((round) => velocityQuestion(load.muzzleVelocityFps, then.round, round)) : [];
}

/** The same beside the charges that it was measured with. */
export const keptForCharges = ({ id, muzzleVelocityFps }: MeasuredLoad, gap: Change['gap']): string =>
  answerTo(`${muzzleVelocityFps} fps holds, ${gap}`, id);

/** What is kept once the owner of a load has said that its velocity holds for what is fired now. */
export const keptAsItIs = (load: MeasuredLoad, rifle: Barrelled | undefined): string[] =>
  [
    keptForBarrel(load, rifle) ?? [],
    askedForRound(load)
      .slice(0, 1)
      .map((question) => answerTo(question, load.id)),
  ].flat();

/** Whether its owner has said that a velocity holds, though this has changed since it was measured. */
export function isKept(
  { of, gap }: Change,
  load: MeasuredLoad,
  rifle: Barrelled | undefined,
  answers: readonly string[],
): boolean {
  if (of === 'barrel') return answers.includes(keptForBarrel(load, rifle) ?? '');
  if (of === 'charges') return answers.includes(keptForCharges(load, gap));
  // Whoever has entered it since the load was changed has entered it for that.
  return of === 'round' && (!roundOfVelocity(load) || isKeptForRound(load, answers));
}

export const isKeptForRound = (load: MeasuredLoad, answers: readonly string[]): boolean =>
  askedForRound(load).some((question) => isCalledRight(question, load.id, answers));

/** What was written down long ago may be saved last: the day on which it was shot decides. */
function lastMeasured(
  load: MeasuredLoad,
  sessions: Sessions,
  rifle: Barrelled | undefined,
): ChronographSession | undefined {
  let last: { session: ChronographSession; day: string } | undefined;
  const lastSavedFirst = [...sessionsOf(load, sessions)].sort((one, other) =>
    textOf(one.createdAt) < textOf(other.createdAt) ? 1 : -1,
  );
  for (const session of lastSavedFirst) {
    const savedOn = session.createdAt ? localDateOnly(new Date(session.createdAt)) : '';
    // Nobody saves what is still to come, so no earlier one is of a later day.
    if (last && savedOn <= last.day) break;
    const day = daysShot(session).at(-1) ?? savedOn;
    if ((!last || day > last.day) && isMeanOf(load, session, rifle)) last = { session, day };
  }
  return last?.session;
}

const isMeanOf = (load: MeasuredLoad, session: ChronographSession, rifle: Barrelled | undefined): boolean =>
  lifecycleOf(session).state !== 'trashed' &&
  numberOr(session.meanFps, 0) > 0 &&
  !isOfLadder(session) &&
  !changeSince(session, load, rifle);

/** What was measured of a load's rounds and barrel of now. */
export const meansOfLoad = (
  load: MeasuredLoad,
  sessions: Sessions,
  rifle: Barrelled | undefined,
): ChronographSession[] => sessionsOf(load, sessions).filter((session) => isMeanOf(load, session, rifle));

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
    const day = daysShot(session).at(-1) ?? textOf(session.createdAt);
    return Math.abs(Date.parse(day) - Date.parse(at)) < ABOUT_DAYS * 86_400_000;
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

/** The mean of several charges is the velocity of none of them. */
const isOfLadder = ({ acceptedVelocitiesFps = [] }: ChronographSession): boolean =>
  risesSteadily(acceptedVelocitiesFps);

const gaveVelocity = (session: ChronographSession, load: MeasuredLoad): boolean =>
  takenVelocityOf(load)?.sessionId === session.id ||
  appliedMeans(session).some(({ value }) => !isOtherVelocity(value, load.muzzleVelocityFps));

/** Whether a load has this very mean, and not only one that is nearly the same. */
export const hasMeanOf = (session: ChronographSession, load: MeasuredLoad): boolean =>
  takenVelocityOf(load)?.sessionId === session.id ||
  Math.abs((meanForLoad(session) ?? 0) - load.muzzleVelocityFps) < ROUNDED_BY_FPS;

/** Whether a session gave its load this velocity, and its owner has corrected its rounds since: they say another one now. */
function isCorrectedSince(session: ChronographSession, load: MeasuredLoad): boolean {
  const now = meanForLoad(session);
  return gaveVelocity(session, load) && now !== null && isOtherVelocity(now, load.muzzleVelocityFps);
}

/** Whether a session gave its load this velocity, or confirms what was typed. */
const saysVelocity = (session: ChronographSession, load: MeasuredLoad): boolean =>
  (gaveVelocity(session, load) && !isCorrectedSince(session, load)) ||
  // Its rounds may have been moved to the load that fired them.
  (lifecycleOf(session).state !== 'trashed' &&
    !isOtherVelocity(numberOr(session.meanFps, 0), load.muzzleVelocityFps) &&
    // Other charges confirm nothing that was typed: that they come to the same is chance.
    !isOfLadder(session) &&
    !otherCharges(session, load));

/** What of a load or its rifle is another since a session was shot. */
interface Change extends LoadValueProvenance {
  gap: VelocityGap;
  /** What its owner can say that the velocity holds for. */
  of?: 'barrel' | 'round' | 'charges';
}

const ANOTHER_BARREL = 'measured with another barrel';
export const UNKNOWN_BARREL = 'measured on an unknown day, perhaps with another barrel';

const NEVER_MEASURED: Change = {
  gap: 'never measured',
  badge: USER_ENTERED,
  detail: 'No active chronograph Apply event matches this working muzzle velocity.',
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

/** "41 gr, 41.5 gr and 42 gr", where a session's mean is that of several charges, or of another one than the load's. */
function otherCharges(session: ChronographSession, load: MeasuredLoad): string {
  const { firedGrains = [] } = session;
  if (firedGrains.length === 0) {
    return listed(chargesInFile(session, () => recipeWhenFired(load as Remade, session)).map(weighed));
  }
  const { powderChargeGrains: own = 0 } = load as Partial<Remade>;
  const isOfLoad =
    firedGrains.length <= 1 &&
    firedGrains.every((grains) => !own || Math.abs(grains - own) <= SAME_CHARGE_GRAINS);
  return isOfLoad ? '' : listed(firedGrains.map(weighed));
}

/** What was only kept for the record gave no load its velocity, however well it agrees. */
const sourceOf = (session: ChronographSession, load: MeasuredLoad): string =>
  session.source === 'manual' || gaveVelocity(session, load) ? 'MEASURED' : 'CONFIRMED';

function changeSince(
  session: ChronographSession,
  load: MeasuredLoad,
  rifle: Barrelled | undefined,
): Change | undefined {
  const label = sessionLabel(session);
  const measured = sourceOf(session, load);
  const isOfThis = isOfThisBarrel(rifle, session);
  if (isOfThis === null) {
    return {
      gap: UNKNOWN_BARREL,
      of: 'barrel',
      badge: `${measured} ON AN UNKNOWN DAY · ${label}`,
      detail:
        'The rifle has had another barrel. Enter the day of these rounds in MY WORKSPACE, or measure again.',
    };
  }
  if (!isOfThis) {
    return {
      gap: ANOTHER_BARREL,
      of: 'barrel',
      badge: `${measured} WITH ANOTHER BARREL · ${label}`,
      detail: 'The rifle has had another barrel since. Measure again with this one.',
    };
  }
  const charges = otherCharges(session, load);
  if (charges) {
    return {
      gap: `measured with ${charges}`,
      of: 'charges',
      badge: `${measured} WITH ${charges} · ${label}`,
      detail: 'Only shots of its own charge tell how fast this load is. Measure it with that.',
    };
  }
  const then = otherRecipeOf(load as Remade, session);
  if (then === undefined) return undefined;
  if (then === null) {
    const shot = sessionTime(session);
    const isOfBox = session.fromBox === 'unknown';
    return {
      gap: `measured with rounds ${shot}, ${isOfBox ? 'from an unknown box' : 'before the load was last edited'}`,
      badge: `${measured === 'MEASURED' ? 'MEASURED / APPLIED' : measured} · ${label} · ${shot}, ${isOfBox ? 'from an unknown box' : 'load edited since'}`,
      detail: isOfBox
        ? 'Other boxes of this load have other rounds. Measure again with what it has now.'
        : 'What the load had then is not known. If another charge or part is in it now, measure again.',
    };
  }
  const round = formerRoundText(then, load as Remade);
  return {
    gap: `measured with ${round}`,
    of: 'round',
    badge: `${measured} WITH ${round} · ${label}`,
    detail: 'The load has been changed since. Measure again with what it has now.',
  };
}

/** The session since which least has changed; of several, the first. One of an unknown day speaks only where no other does. */
function nearest(
  sessions: readonly ChronographSession[],
  load: MeasuredLoad,
  rifle: Barrelled | undefined,
): { session: ChronographSession; change: Change | undefined } | undefined {
  const all = sessions.map((session) => ({ session, change: changeSince(session, load, rifle) }));
  return (
    all.find(({ change }) => !change) ??
    all.find(({ change }) => change && change.of !== 'barrel') ??
    all.find(({ change }) => change?.gap === ANOTHER_BARREL) ??
    all[0]
  );
}

/** Where a load's velocity comes from, and whether its owner stands by it though something has changed since. */
export function muzzleVelocityProvenance(
  load: MeasuredLoad,
  { chronographSessions: sessions, confirmedChanges: answers }: ToldOfVelocities,
  rifle: Barrelled | undefined,
  developed: DevelopedVelocity | undefined,
): LoadValueProvenance {
  const all = matchingApplies(sessions, load.id, 'mean_v0', load.muzzleVelocityFps);
  const applies = all.filter(({ session }) => !isCorrectedSince(session, load));
  const measured = nearest(
    applies.map(({ session }) => session),
    load,
    rifle,
  );
  if (measured && !measured.change) {
    const { session } = measured;
    const applied = applies.find((each) => each.session === session)!;
    return {
      badge: `MEASURED / APPLIED · ${sessionLabel(session)}`,
      detail: `${applyLabel(applied)} retained from this chronograph session. This working value is editable; changing it does not alter the source session.`,
    };
  }
  if (takenFromDevelopment(load, rifle, developed)) {
    return {
      badge: 'MEASURED IN LOAD DEVELOPMENT',
      detail: 'The shots of this load there have this mean velocity.',
    };
  }
  const confirming = sayingVelocity(load, sessions).find(
    (session) =>
      (measured || session.source === 'manual' || session.id === takenVelocityOf(load)?.sessionId) &&
      !changeSince(session, load, rifle),
  );
  if (confirming) {
    const offFps = Math.abs(numberOr(confirming.meanFps, 0) - load.muzzleVelocityFps);
    const source = sourceOf(confirming, load);
    return {
      badge: `${source === 'MEASURED' && offFps >= ROUNDED_BY_FPS ? 'NEARLY AS MEASURED' : source} · ${sessionLabel(confirming)}`,
      detail: 'The mean of this session is the same, or so near that no hit shows it.',
    };
  }
  const [corrected] = all;
  if (corrected && applies.length === 0) {
    return {
      badge: `MEASURED, CORRECTED SINCE · ${sessionLabel(corrected.session)}`,
      detail: 'The rounds of this session say another velocity by now.',
    };
  }
  const open = openOf(load, sessions, rifle, developed) ?? NEVER_MEASURED;
  if (!isKept(open, load, rifle, answers)) return open;
  return open === ENTERED_BEFORE
    ? NEVER_MEASURED
    : { badge: `KEPT BY YOU · ${open.badge}`, detail: 'You have said that it holds for what you fire now.' };
}

import { lifecycleOf } from '../document/items/lifecycle';
import { roundCalculated, roundTo } from '../shared/numbers';
import { listOf, membersOf, numberOr, textOf } from '../shared/stored-values';
import { dayText, localDateOnly } from '../shared/times';
import { bcText, storedText } from '../shared/units';
import {
  type AppliedValue,
  appliedMeans,
  isSameNumber,
  latestMatchingApply,
  matchingApplies,
} from './applied-values';
import { type Barrelled, hadThisBarrel, isKnownBefore, isOfThisBarrel } from './barrel';
import { answerTo } from './called-right';
import { factNumber } from './catalog/facts';
import type { ChronographSession, ChronographSource } from './chronograph-session';
import { formerRoundText, otherRecipeOf, type Remade } from './former-recipes';
import type { ComponentValueOrigin, LoadProfile, PublishedFact, TakenOverG7 } from './record-types';
import type { DevelopedVelocity } from './retold-velocities';
import { risesSteadily } from './rising-velocities';
import { daysShot, sessionTime } from './session-words';
import { velocitySince } from './velocity-time';

/** Where a value of a load comes from, as its badge tells it. */
export interface LoadValueProvenance {
  badge: string;
  detail: string;
}

export interface LoadProfileProvenance {
  muzzleVelocity: LoadValueProvenance;
  workingG7: LoadValueProvenance;
  publishedG7: LoadValueProvenance;
}

type PublishedG7Load = Pick<LoadProfile, 'publishedBcG7' | 'publishedG7FactKey' | 'catalogReferences'>;
export type ValuedLoad = PublishedG7Load & Pick<LoadProfile, 'bcG7' | 'takenOverG7'> & MeasuredLoad;

type MeasuredLoad = Pick<LoadProfile, 'id' | 'muzzleVelocityFps'> &
  Partial<Pick<LoadProfile, 'velocityAt' | 'createdAt'>> &
  (Remade | { formerRecipes?: undefined });

const USER_ENTERED = 'USER ENTERED · EDITABLE';

/**
 * Works out where a load's values come from. Nothing of it is stored: an edited value simply stops matching. `developed` is what load
 * development has measured of it.
 */
export function resolveLoadProfileProvenance(
  load: ValuedLoad,
  sessions: readonly ChronographSession[],
  rifle: Barrelled | undefined,
  developed?: DevelopedVelocity,
): LoadProfileProvenance {
  return {
    muzzleVelocity: muzzleVelocityProvenance(load, sessions, rifle, developed),
    workingG7: workingG7Provenance(load, sessions),
    publishedG7: publishedG7Provenance(load),
  };
}

const LEAST_VELOCITY_CHANGE_FPS = 10;
/** Whoever writes a mean down leaves its decimals out. */
const ROUNDED_BY_FPS = 1;

/** Two days' velocities differ by a few feet per second. */
export const isOtherVelocity = (beforeFps: number, nowFps: number): boolean =>
  Math.abs(beforeFps - nowFps) >= LEAST_VELOCITY_CHANGE_FPS;

/** What was measured of a load that says another velocity. */
export interface OtherMean {
  by: 'load development' | `your session ${string}`;
  fps: number;
  sessionId?: string;
}

/** Why nobody knows yet that a velocity is the load's: "measured with 41.5 gr Harrier". */
export type VelocityGap = 'never measured' | `measured ${'with' | 'on'} ${string}`;

const ANOTHER_BARREL = 'measured with another barrel';
const UNKNOWN_BARREL = 'measured on an unknown day, perhaps with another barrel';
const OF_BARREL: readonly VelocityGap[] = [ANOTHER_BARREL, UNKNOWN_BARREL];

/**
 * Undefined once somebody has measured it with the barrel that the rifle has, and with the load's recipe. What was so measured instead is
 * the best answer.
 */
export function velocityGap(
  load: MeasuredLoad,
  sessions: readonly ChronographSession[],
  rifle: Barrelled | undefined,
  developed?: DevelopedVelocity,
): VelocityGap | OtherMean | undefined {
  const open = openOf(load, sessions, rifle, developed);
  return open && (otherMean(load, sessions, rifle) ?? open.gap);
}

/** The sessions that say a load's velocity, and so all that it rests on. */
const sayingVelocity = (
  { id, muzzleVelocityFps }: MeasuredLoad,
  sessions: readonly ChronographSession[],
): ChronographSession[] =>
  sessions.filter((session) => session.loadId === id && saysVelocity(session, muzzleVelocityFps));

/** The one answer for all who show, use or judge a velocity; undefined where nothing is open. */
function openOf(
  load: MeasuredLoad,
  sessions: readonly ChronographSession[],
  rifle: Barrelled | undefined,
  developed: DevelopedVelocity | undefined,
): Change | undefined {
  if (developed?.isOfThisBarrel && !isOtherVelocity(developed.fps, load.muzzleVelocityFps)) return undefined;
  const open = openInSessions(load, sessions, rifle);
  // The very number, because a new barrel may be nearly as fast.
  const isFromThere = developed !== undefined && isAsDeveloped(load, developed);
  return isFromThere && (open === NEVER_MEASURED || open === ENTERED_BEFORE)
    ? DEVELOPED[developed.isOfThisBarrel === null ? 'open' : 'other']
    : open;
}

const isAsDeveloped = ({ muzzleVelocityFps }: MeasuredLoad, { fps }: DevelopedVelocity): boolean =>
  fps === roundTo(muzzleVelocityFps, 1);

function openInSessions(
  load: MeasuredLoad,
  sessions: readonly ChronographSession[],
  rifle: Barrelled | undefined,
): Change | undefined {
  const said = sayingVelocity(load, sessions);
  const velocityAt = velocitySince(load);
  const isEnteredSince = hadThisBarrel(rifle, (until) => velocityAt !== undefined && velocityAt < until);
  if (said.length === 0) return isEnteredSince ? NEVER_MEASURED : ENTERED_BEFORE;
  const open = nearest(said, load, rifle)?.change;
  if (!open || !OF_BARREL.includes(open.gap)) return open;
  // Rounds of an unknown day say nothing for a velocity that is older than the barrel.
  if (open.gap === UNKNOWN_BARREL && !isEnteredSince) return ENTERED_BEFORE;
  // What another barrel has shown only later is no reason why the load says so.
  const isByChance =
    velocityAt !== undefined &&
    isEnteredSince &&
    !said.some(
      (session) => gaveVelocity(session, load.muzzleVelocityFps) || isKnownBefore(session, velocityAt),
    );
  return isByChance ? NEVER_MEASURED : open;
}

/** What the last session of a load's rounds and barrel of now has measured, where that is clearly another velocity. */
export function otherMean(
  load: MeasuredLoad,
  sessions: readonly ChronographSession[],
  rifle: Barrelled | undefined,
): (OtherMean & { isOverruled: boolean }) | undefined {
  const last = lastMeasured(load, sessions, rifle);
  if (!last || saysVelocity(last, load.muzzleVelocityFps)) return undefined;
  const since = velocitySince(load);
  const [day, ...others] = daysShot(last);
  const told = day && others.length === 0 ? `of ${dayText(`${day}T12:00`)}` : sessionTime(last);
  return {
    by: `your session ${told}`,
    fps: roundCalculated(last.meanFps!, 1),
    sessionId: last.id,
    // Whoever has typed the velocity since, or has taken the mean out of the load, knows of it.
    isOverruled: since === undefined || textOf(last.createdAt) <= since || wasTakenBack(last),
  };
}

/** As what it is kept that a load's owner has called its velocity right beside that. */
export const keptBeside = ({ id, muzzleVelocityFps }: MeasuredLoad, { fps, sessionId }: OtherMean): string =>
  answerTo(`${muzzleVelocityFps} fps holds beside ${fps} fps of ${sessionId}`, id);

/** What was written down long ago may be saved last: the day on which it was shot decides. */
function lastMeasured(
  load: MeasuredLoad,
  sessions: readonly ChronographSession[],
  rifle: Barrelled | undefined,
): ChronographSession | undefined {
  let last: { session: ChronographSession; day: string } | undefined;
  const lastSavedFirst = sessions
    .filter(({ loadId }) => loadId === load.id)
    .sort((one, other) => (textOf(one.createdAt) < textOf(other.createdAt) ? 1 : -1));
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
  // The mean of several charges is the velocity of none of them.
  !risesSteadily(session.acceptedVelocitiesFps ?? []) &&
  !changeSince(session, load, rifle);

/** Whether somebody had a session's mean in its load, and has said that it isn't right there. */
const wasTakenBack = ({ calibrationEvents, meanFps = 0 }: ChronographSession): boolean =>
  listOf(calibrationEvents)
    .map(membersOf)
    .some(({ type, from }) => {
      const { metric, value } = membersOf(from);
      return type === 'reverted' && metric === 'mean_v0' && !isOtherVelocity(numberOr(value, 0), meanFps);
    });

/** Whether a load's velocity was surely measured on a later day than this, and holds. */
export const isMeasuredAfter = (
  at: string,
  load: MeasuredLoad,
  sessions: readonly ChronographSession[],
  rifle: Barrelled | undefined,
): boolean =>
  sayingVelocity(load, sessions).some((session) => {
    const [first] = daysShot(session);
    return first !== undefined && first > localDateOnly(new Date(at)) && !changeSince(session, load, rifle);
  });

/** What a solution says of the velocity that it takes, where that is a former barrel's; empty where it isn't. */
export function formerBarrelText(
  load: MeasuredLoad,
  sessions: readonly ChronographSession[],
  rifle: Barrelled,
  velocity: string,
  developed?: DevelopedVelocity,
): string {
  const open = load.muzzleVelocityFps > 0 ? openOf(load, sessions, rifle, developed) : undefined;
  if (open === ENTERED_BEFORE) return `The barrel was changed since this load got its ${velocity}.`;
  if (open?.gap === UNKNOWN_BARREL) {
    return `It isn’t certain on which day this load’s ${velocity} was measured: it may be a former barrel’s.`;
  }
  return open?.gap === ANOTHER_BARREL ? `This load’s ${velocity} was measured with a former barrel.` : '';
}

/** "your session of 30 December measured 2656 fps" */
export const measuredText = ({ by, fps }: OtherMean): string => `${by} measured ${storedText(fps, 'fps')}`;

export const gapText = (gap: VelocityGap | OtherMean, muzzleVelocityFps: number): string => {
  const velocity = storedText(muzzleVelocityFps, 'fps');
  if (typeof gap === 'object') return `${measuredText(gap)} where this load says ${velocity}`;
  return gap === 'never measured'
    ? `no chronograph session gave this load its ${velocity}`
    : `this load’s ${velocity} were ${gap}`;
};

const gaveVelocity = (session: ChronographSession, muzzleVelocityFps: number): boolean =>
  appliedMeans(session).some(({ value }) => !isOtherVelocity(value, muzzleVelocityFps));

/** Whether a session gave its load this velocity, or confirms what was typed. */
const saysVelocity = (session: ChronographSession, muzzleVelocityFps: number): boolean =>
  gaveVelocity(session, muzzleVelocityFps) ||
  // Its rounds may have been moved to the load that fired them.
  (lifecycleOf(session).state !== 'trashed' &&
    !isOtherVelocity(numberOr(session.meanFps, 0), muzzleVelocityFps));

/** What of a load or its rifle is another since a session was shot. */
interface Change extends LoadValueProvenance {
  gap: VelocityGap;
}

const NEVER_MEASURED: Change = {
  gap: 'never measured',
  badge: USER_ENTERED,
  detail: 'No active chronograph Apply event matches this working muzzle velocity.',
};

const ENTERED_BEFORE: Change = {
  gap: 'never measured',
  badge: 'USER ENTERED · FOR ANOTHER BARREL',
  detail: 'The rifle has had another barrel since. Measure with this one.',
};

const DEVELOPED: Record<'other' | 'open', Change> = {
  other: {
    gap: ANOTHER_BARREL,
    badge: 'MEASURED IN LOAD DEVELOPMENT WITH ANOTHER BARREL',
    detail: 'The rifle has had another barrel since. Measure again with this one.',
  },
  open: {
    gap: UNKNOWN_BARREL,
    badge: 'MEASURED IN LOAD DEVELOPMENT, PERHAPS WITH ANOTHER BARREL',
    detail: 'The rifle has had another barrel. Enter “Date shot” in the run there, or measure again.',
  },
};

function changeSince(
  session: ChronographSession,
  load: MeasuredLoad,
  rifle: Barrelled | undefined,
): Change | undefined {
  const label = sessionLabel(session);
  const isOfThis = isOfThisBarrel(rifle, session);
  if (isOfThis === null) {
    return {
      gap: UNKNOWN_BARREL,
      badge: `MEASURED ON AN UNKNOWN DAY · ${label}`,
      detail:
        'The rifle has had another barrel. Enter the day of these rounds in MY WORKSPACE, or measure again.',
    };
  }
  if (!isOfThis) {
    return {
      gap: ANOTHER_BARREL,
      badge: `MEASURED WITH ANOTHER BARREL · ${label}`,
      detail: 'The rifle has had another barrel since. Measure again with this one.',
    };
  }
  const then = otherRecipeOf(load as Remade, session);
  if (then === undefined) return undefined;
  if (then === null) {
    const shot = sessionTime(session);
    return {
      gap: `measured with rounds ${shot}, before the load was last edited`,
      badge: `MEASURED / APPLIED · ${label} · ${shot}, load edited since`,
      detail: 'What the load had then is not known. If another charge or part is in it now, measure again.',
    };
  }
  const round = formerRoundText(then, load as Remade);
  return {
    gap: `measured with ${round}`,
    badge: `MEASURED WITH ${round} · ${label}`,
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
    all.find(({ change }) => change && !OF_BARREL.includes(change.gap)) ??
    all.find(({ change }) => change?.gap === ANOTHER_BARREL) ??
    all[0]
  );
}

function muzzleVelocityProvenance(
  load: ValuedLoad,
  sessions: readonly ChronographSession[],
  rifle: Barrelled | undefined,
  developed: DevelopedVelocity | undefined,
): LoadValueProvenance {
  const applies = matchingApplies(sessions, load.id, 'mean_v0', load.muzzleVelocityFps);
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
  if (developed?.isOfThisBarrel && isAsDeveloped(load, developed)) {
    return {
      badge: 'MEASURED IN LOAD DEVELOPMENT',
      detail: 'The shots of this load there have this mean velocity.',
    };
  }
  const confirming = sayingVelocity(load, sessions).find(
    (session) => (measured || session.source === 'manual') && !changeSince(session, load, rifle),
  );
  if (confirming) {
    const offFps = Math.abs(numberOr(confirming.meanFps, 0) - load.muzzleVelocityFps);
    return {
      badge: `${offFps < ROUNDED_BY_FPS ? 'MEASURED' : 'NEARLY AS MEASURED'} · ${sessionLabel(confirming)}`,
      detail: 'The mean of this session is the same, or so near that no hit shows it.',
    };
  }
  return openOf(load, sessions, rifle, developed) ?? NEVER_MEASURED;
}

function workingG7Provenance(load: ValuedLoad, sessions: readonly ChronographSession[]): LoadValueProvenance {
  const applied = latestMatchingApply(sessions, load.id, 'apparent_g7', load.bcG7);
  if (applied) {
    return {
      badge: `DERIVED / APPLIED · ${sessionLabel(applied.session)}`,
      detail: `${applyLabel(applied)} retained from qualified apparent-G7 evidence. This working value is editable; changing it does not alter the evidence.`,
    };
  }
  if (takenOverG7Of(load)) {
    return {
      badge: 'CALIBRATED WITH ANOTHER LOAD · EDITABLE',
      detail: 'A Range Day has found this value for the same bullet with another load.',
    };
  }
  if (loadHasSourceBoundPublishedG7(load) && isSameNumber(load.bcG7, load.publishedBcG7)) {
    return {
      badge: 'COPIED FROM PUBLISHED · EDITABLE',
      detail:
        'This is a personal working copy of the retained published reference. Editing it never changes the catalog snapshot.',
    };
  }
  return {
    badge: USER_ENTERED,
    detail: 'No active apparent-G7 Apply event or exact published-snapshot copy matches this value.',
  };
}

/** Where another load's calibration gave the G7 that the load has now; undefined once it has another one. */
export const takenOverG7Of = ({
  bcG7,
  takenOverG7,
}: Pick<LoadProfile, 'bcG7' | 'takenOverG7'>): TakenOverG7 | undefined =>
  takenOverG7 && bcText(takenOverG7.bcG7) === bcText(bcG7) ? takenOverG7 : undefined;

function publishedG7Provenance(load: PublishedG7Load): LoadValueProvenance {
  const fact = sourceFact(load);
  if (!fact) {
    return {
      badge: 'USER REFERENCE · EDITABLE',
      detail: 'This reference is not bound to an exact retained catalog fact.',
    };
  }
  const reference = load.catalogReferences?.projectile;
  const publisher = fact.source?.publisher || reference?.manufacturer || 'CATALOG';
  const revision = (fact.source?.documentRevision || reference?.catalogRevision || '').trim();
  return {
    badge: `PUBLISHED SNAPSHOT · ${publisher.trim().toUpperCase()}${revision && ` · REV ${revision}`}`,
    detail:
      'This source-bound reference remains in the retained catalog snapshot. Editing the field creates a separate user-entered reference and does not rewrite the snapshot.',
  };
}

/** Whether the load's published G7 is, unchanged, a value that its projectile's catalogue snapshot holds. */
export function loadHasSourceBoundPublishedG7(load: PublishedG7Load): boolean {
  return sourceFact(load) !== undefined;
}

function sourceFact(load: PublishedG7Load): PublishedFact | undefined {
  const factKey = load.publishedG7FactKey?.trim();
  if (!factKey) return undefined;
  const fact = load.catalogReferences?.projectile?.publishedFacts.find((known) => known.factKey === factKey);
  const value = factNumber(fact?.value);
  return value !== null && isSameNumber(value, load.publishedBcG7) ? fact : undefined;
}

const SOURCE_LABELS: Readonly<Record<ChronographSource, string>> = {
  labradar: 'LABRADAR',
  garmin: 'GARMIN SHOTVIEW',
  csv: 'CSV IMPORT',
};
const labelsBySource: ReadonlyMap<unknown, string> = new Map(Object.entries(SOURCE_LABELS));

function sessionLabel({ source, fileName }: ChronographSession): string {
  const label = labelsBySource.get(source) ?? 'MANUAL CHRONOGRAPH';
  const file = textOf(fileName).trim();
  return file ? `${label} · ${file}` : label;
}

function applyLabel({ legacy }: AppliedValue): string {
  return legacy ? 'Legacy explicit apply' : 'Explicit Apply audit';
}

const ORIGIN_BADGES: Readonly<Record<ComponentValueOrigin, string>> = {
  published_snapshot: 'PUBLISHED SNAPSHOT · REFERENCE',
  measured: 'MEASURED · PERSONAL VALUE',
  calculated: 'CALCULATED · PERSONAL VALUE',
  estimated: 'ESTIMATED · PERSONAL VALUE',
  user_entered: USER_ENTERED,
};

export function componentValueOriginPresentation(origin: ComponentValueOrigin): string {
  return ORIGIN_BADGES[origin] ?? USER_ENTERED;
}

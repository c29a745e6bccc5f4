import { createStore } from 'zustand/vanilla';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData } from '../../../document/local-data';
import { daysShot, shotOn } from '../../../records/names/session-words';
import type { RifleProfile } from '../../../records/record-types';
import type { ShotTime } from '../../../records/rifle/barrel';
import type { MountedChange } from '../../../records/rifle/mounted-since';
import { isFiredSince } from '../../../records/rifle/mounted-then';
import type { ChronographSession } from '../../../records/velocity/chronograph-session';
import { isDay, nowAfter } from '../../../shared/times';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { isMistake } from '../../ledger/standing-shots';

// Whoever tells of a new scope or barrel later than they shot with it says what was shot first.

/** Something that was shot with a rifle, and each time at which it may have been. */
export interface Fired {
  name: string;
  times: readonly ShotTime[];
}

/** By the rifle's id. */
export type FiredByRifle = ReadonlyMap<string, readonly Fired[]>;

const NOTHING_FIRED: FiredByRifle = new Map();

/** The runs of load development, which are named only for whoever asks. */
export const createFiredRuns = () =>
  createStore<{ byRifle: () => FiredByRifle }>(() => ({ byRifle: () => NOTHING_FIRED }));

export interface Shooting {
  name: string;
  shot?: UsedSolutionShotEvent;
  session?: ChronographSession;
  /** The earliest time that it may have been, and the latest. */
  from: string;
  until: string;
  /** It was shot with what came on at that change, as far as anybody knows. */
  isWithNew: boolean;
}

const momentOf = (time: string, hour: string): string =>
  isDay(time) ? new Date(`${time}T${hour}`).toISOString() : time;

function shootingOf({ name, times }: Fired): Omit<Shooting, 'isWithNew'>[] {
  const from = times.map(({ at: [first], since, savedAt }) =>
    first ? momentOf(first, '00:00') : (since ?? savedAt),
  );
  const until = times.map(({ at, savedAt }) => {
    const last = at.at(-1);
    return [savedAt, ...(last ? [momentOf(last, '23:59')] : [])].sort()[0]!;
  });
  return times.length > 0 ? [{ name, from: from.sort()[0]!, until: until.sort().at(-1)! }] : [];
}

type Shots = Pick<LocalData, 'calibration' | 'chronographSessions' | 'loads'>;

/** All that was shot with a rifle between the changes before and after this one, the latest last. Every shot stands there by itself. */
export function shotAround(
  rifle: RifleProfile,
  change: MountedChange,
  { calibration, chronographSessions, loads }: Shots,
  runs: readonly Fired[] = [],
): Shooting[] {
  const { parts, before, since, next } = change;
  const isAround = ({ until }: Pick<Shooting, 'until'>) => until > before && (!next || until < next);
  const shots = calibration.shotEvents
    .filter(({ snapshot }) => snapshot.rifle.id === rifle.id)
    .map((shot) => ({
      ...{ name: 'Shot', shot, from: shot.usedAt, until: shot.usedAt },
      isWithNew: isFiredSince(shot, change, rifle),
    }))
    .filter((each) => isAround(each) && !isMistake(calibration, each.shot.id));
  const ofRifle = new Set(loads.flatMap((load) => (load.rifleId === rifle.id ? load.id : [])));
  const sessions = chronographSessions.filter(
    (session) =>
      ofRifle.has(session.loadId) &&
      isPersonalItemVisible(session) &&
      // A day of which nothing is known tells of no other.
      (daysShot(session).length > 0 || !shotOn(session)),
  );
  // Of these, nobody has said the hour: beside a shot of the same day they would leave open which scope that had.
  const isToldByShot = ({ from, until }: Pick<Shooting, 'from' | 'until'>) =>
    !parts.includes('barrel') && shots.some((shot) => from <= shot.until && shot.until <= until);
  const measured = sessions.flatMap((session) => {
    const times = [{ savedAt: session.createdAt ?? '', at: daysShot(session) }];
    return shootingOf({ name: session.fileName || 'Chronograph session', times }).map((each) => ({
      ...each,
      session,
    }));
  });
  const others = [...measured, ...runs.flatMap(shootingOf)]
    .filter((each) => isAround(each) && !isToldByShot(each))
    .map((each) => ({ ...each, isWithNew: each.until >= since }));
  return [...shots, ...others].sort((one, other) => one.until.localeCompare(other.until));
}

/**
 * Since when something was on that this was the first to be shot with. What was surely shot before had the former one; without a first,
 * that is all of it, while what was said of the zero after the last shot still holds.
 */
export function onSince(
  first: Shooting | undefined,
  all: readonly Shooting[],
  { since }: MountedChange,
): string {
  if (!first) return nowAfter(all.at(-1)?.until ?? '', since);
  const before = all.findLast(({ until }) => until < first.until);
  return before ? nowAfter(before.until, first.from) : first.from;
}

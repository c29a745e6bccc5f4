import { createStore } from 'zustand/vanilla';
import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { grouped } from '../shared/grouped';
import { isDay, localDateOnly, nowAfter, nowIso } from '../shared/times';
import { counted } from '../shared/words';
import { barrelOf, type ShotTime, stillHasBarrel, withFormerBarrel } from './barrel';
import { type Mounted, mountedOn } from './mounted';
import type { RifleProfile } from './record-types';
import { daysShot } from './session-words';

// A record tells of a new barrel once somebody writes that down. What was shot with it before, only its owner knows.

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

interface Shooting {
  name: string;
  /** The earliest time that it may have been, and the latest. */
  from: string;
  until: string;
}

const momentOf = (time: string, hour: string): string =>
  isDay(time) ? new Date(`${time}T${hour}`).toISOString() : time;

function shootingOf({ name, times }: Fired): Shooting[] {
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

/** All that was shot with a rifle since it got its last but one barrel, the latest last. */
export function shotAround(
  { id, formerBarrels = [] }: RifleProfile,
  { calibration, chronographSessions, loads }: Shots,
  runs: readonly Fired[] = [],
): Shooting[] {
  const ofRifle = new Set(loads.flatMap((load) => (load.rifleId === id ? load.id : [])));
  const shots = calibration.shotEvents.filter(({ snapshot }) => snapshot.rifle.id === id);
  const days = [...grouped(shots, ({ usedAt }) => localDateOnly(new Date(usedAt))).values()];
  const sessions = chronographSessions.filter(
    (session) => ofRifle.has(session.loadId) && isPersonalItemVisible(session),
  );
  const before = formerBarrels.at(-2)?.until ?? '';
  return [
    ...days.map((ofDay) => ({
      name: counted(ofDay.length, 'shot'),
      times: ofDay.map(({ usedAt }) => ({ savedAt: usedAt, at: [usedAt] })),
    })),
    ...sessions.map((session) => ({
      name: session.fileName || 'Chronograph session',
      times: [{ savedAt: session.createdAt ?? '', at: daysShot(session) }],
    })),
    ...runs,
  ]
    .flatMap(shootingOf)
    .filter(({ until }) => until > before)
    .sort((one, other) => one.until.localeCompare(other.until));
}

/** Since when a barrel was on that this was the first to be shot with. What was surely shot before had the former one. */
export function onSince(first: Shooting, all: readonly Shooting[]): string {
  const before = all.findLast(({ until }) => until < first.until);
  return before ? nowAfter(before.until, first.from) : first.from;
}

/** The rifle with its owner's word on since when its barrel is on: since now, where nothing was shot with it yet. */
export function withBarrelSince(rifle: RifleProfile, since = nowIso()): RifleProfile {
  const { formerBarrels = [], remountedAt, updatedAt } = rifle;
  const [last, before] = formerBarrels.slice(-2).reverse();
  if (!last) return rifle;
  // A run that was planned with the last but one may have been shot first with this.
  const until = before ? nowAfter(before.until, since) : since;
  return {
    ...rifle,
    formerBarrels: [...formerBarrels.slice(0, -1), { ...last, until }],
    remountedAt: remountedAt === last.until ? until : remountedAt,
    updatedAt: nowAfter(updatedAt),
  };
}

interface KeptShot {
  usedAt: string;
  snapshot: { rifle: RifleProfile };
}

/** Whether something is of the time since the last barrel is on, which its record didn't know yet, or had on since another day. */
const isKeptBefore = (remountedAt: string | undefined, at: string, now: RifleProfile): boolean => {
  const since = now.formerBarrels?.at(-1)?.until;
  return since !== undefined && since <= at && now.remountedAt === since && remountedAt !== since;
};

/** A shot with the barrel that was on by what is known now. */
export function asFired<Shot extends KeptShot>(shot: Shot, now: RifleProfile): Shot {
  const { usedAt: at, snapshot } = shot;
  const { rifle } = snapshot;
  const since = now.formerBarrels?.at(-1)?.until;
  const isRemounted = isKeptBefore(rifle.remountedAt, at, now);
  if (!since || at < since || (!isRemounted && stillHasBarrel(rifle, now))) return shot;
  const barrel = { ...barrelOf(now), twistInches: now.twistInches, until: since };
  const remountedAt = isRemounted ? since : rifle.remountedAt;
  return {
    ...shot,
    snapshot: { ...snapshot, rifle: { ...withFormerBarrel(rifle, barrel, at), remountedAt } },
  };
}

/** The same for what was said of a rifle's zero. */
export function asSaid<Said extends Partial<Mounted> & { at: string }>(said: Said, now: RifleProfile): Said {
  if (!isKeptBefore(said.remountedAt, said.at, now)) return said;
  const { scope: _, scopeNames: __, scopePart: ___, ...mounted } = mountedOn(now);
  return { ...said, ...mounted };
}

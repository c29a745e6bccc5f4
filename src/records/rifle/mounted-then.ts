import { editedAtOf } from '../../document/items/lifecycle';
import type { FormerMounted, RifleProfile } from '../record-types';
import { barrelOf, type FormerBarrel, stillHasBarrel, timeAmong, withFormerBarrel } from './barrel';
import { holdsScope, type Mounted, mountedAt, mountedOn } from './mounted';
import type { MountedChange } from './mounted-since';
import { isSameClick, sightOf } from './sight';

// What was on a rifle when something was shot with it, or said of its zero. What that was kept with goes before the order of clocks, and the
// owner's word on since when a scope or barrel is on (`withMountedSince`) before both.

interface KeptShot {
  usedAt: string;
  snapshot: { rifle: RifleProfile };
}

/** When something counts among the changes of scope and mount: `remountedAt` tells what it was kept with from the others. */
function timeWithScope(at: string, kept: Pick<Mounted, 'remountedAt'>, now: RifleProfile): string {
  const { formerMounted = [] } = now;
  const own = formerMounted.findIndex(({ remountedAt }) => remountedAt === kept.remountedAt);
  return timeAmong(at, own < 0 ? [] : formerMounted.slice(own), now);
}

/** The same for its barrel. What a shot was kept with as gone by then, its shooter knew. */
const timeWithBarrel = (at: string, kept: RifleProfile, now: RifleProfile): string =>
  timeAmong(at, (now.formerBarrels ?? []).slice(kept.formerBarrels?.length ?? 0), now);

/** Whether a shot was fired with what came on then, as far as anybody knows. */
export const isFiredSince = (
  { usedAt, snapshot: { rifle } }: KeptShot,
  { parts, since }: Pick<MountedChange, 'parts' | 'since'>,
  now: RifleProfile,
): boolean => (parts.includes('barrel') ? timeWithBarrel : timeWithScope)(usedAt, rifle, now) >= since;

/**
 * What was on a rifle at that time by what is known now; undefined where only the record of then tells it. `knownAt`: how new that was.
 */
function mountedThen(
  at: string,
  knownAt: string,
  now: RifleProfile,
): Omit<FormerMounted, 'until'> | undefined {
  const { remountedAt, formerMounted = [] } = now;
  if (!remountedAt) return undefined;
  if (remountedAt <= at) return now;
  return formerMounted.find(
    ({ remountedAt: since = '', until }) => since <= at && at < until && knownAt < until,
  );
}

/** The barrel of that time; that of now has the time since when it is on. */
function barrelThen(at: string, kept: RifleProfile, now: RifleProfile): FormerBarrel | undefined {
  const { formerBarrels = [], twistInches } = now;
  const since = formerBarrels.at(-1)?.until;
  if (!since) return undefined;
  if (since <= at) return { ...barrelOf(now), twistInches, until: since };
  return formerBarrels.slice(kept.formerBarrels?.length ?? 0).find(({ until }) => at < until);
}

/** A shot with what was on the rifle by what is known now. */
export function asFired<Shot extends KeptShot>(shot: Shot, now: RifleProfile): Shot {
  const { usedAt: at, snapshot } = shot;
  const { rifle } = snapshot;
  const mounted = mountedThen(timeWithScope(at, rifle, now), editedAtOf(rifle), now);
  const sighted = mounted && mounted.remountedAt !== rifle.remountedAt ? withMounted(rifle, mounted) : rifle;
  const barrelAt = timeWithBarrel(at, rifle, now);
  const barrel = barrelThen(barrelAt, rifle, now);
  // What is kept already tells one barrel from the other, unless they look alike.
  const isKnown = !barrel || stillHasBarrel(sighted, now) === barrel.until <= barrelAt;
  const fired = isKnown ? sighted : withFormerBarrel(sighted, barrel, barrelAt);
  return fired === rifle ? shot : { ...shot, snapshot: { ...snapshot, rifle: fired } };
}

/** A rifle as a shot of that time would have kept it, had it been recorded with this one. */
export function rifleAt(now: RifleProfile, at: string): RifleProfile {
  const formerBarrels = now.formerBarrels?.filter(({ until }) => until <= at);
  const kept = { ...now, updatedAt: at, ...(formerBarrels && { formerBarrels }) };
  return mountedAt(asFired({ usedAt: at, snapshot: { rifle: kept } }, now).snapshot.rifle, at);
}

/**
 * A rifle of an earlier time with the scope that it had by then, as far as that is sure: its owner has said since when the next one is on,
 * or the clicks that were dialled tell the two apart.
 */
export function withScopeThen(rifle: RifleProfile, at: string, now: RifleProfile): RifleProfile {
  const then = now.formerMounted?.find(({ until }) => at < until);
  const isSure = then && isSameClick(then, rifle) && (then.isSaid || !isSameClick(then, now));
  return isSure ? { ...withMounted(rifle, then), sightHeightMm: rifle.sightHeightMm } : rifle;
}

function withMounted(rifle: RifleProfile, mounted: Omit<FormerMounted, 'until'>): RifleProfile {
  const { scope, remountedAt, componentAttachments } = mounted;
  return {
    ...rifle,
    ...sightOf(mounted),
    scope,
    remountedAt,
    componentAttachments: [
      ...rifle.componentAttachments.filter((part) => !holdsScope(part)),
      ...componentAttachments.filter(holdsScope),
    ],
  };
}

/** The same for what was said of a rifle's zero. */
export function asSaid<Said extends Partial<Mounted> & { at: string }>(said: Said, now: RifleProfile): Said {
  const { remountedAt } = now;
  // Older words don't say what was on.
  const at = said.scope === undefined ? said.at : timeWithScope(said.at, said, now);
  const isOfNow = !remountedAt || at < remountedAt || said.remountedAt === remountedAt;
  return isOfNow ? said : { ...said, ...sightOf(now), ...mountedOn(now) };
}

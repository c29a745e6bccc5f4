import { editedAtOf } from '../../document/items/lifecycle';
import { compareText } from '../../shared/text-order';
import { nowAfter } from '../../shared/times';
import type { ComponentAttachment, FormerMounted, RifleProfile } from '../record-types';
import { barrelOf, type FormerBarrel, stillHasBarrel, withFormerBarrel } from './barrel';
import { holdsScope, isOtherMount, isOtherScope, type Mounted, mountedOn, sightingOf } from './mounted';
import { isSameClick, sightOf } from './sight';

// A record tells of a new scope, mount or barrel once somebody writes that down. What was shot with it before, only its owner knows.

/** All that was changed on a rifle at once. */
export interface MountedChange {
  /** "scope", "barrel". */
  parts: readonly string[];
  /** Since when that is on, by what is known. */
  since: string;
  /** When what it took the place of came on, and what took its own. */
  before: string;
  next?: string;
  /** Its owner has said so. */
  isSaid: boolean;
}

/** What was changed last on a rifle, the latest first. Something older can only be asked about while nothing has taken its place. */
export function lastChanges(rifle: RifleProfile): MountedChange[] {
  const changes = changesOf(rifle);
  return changes
    .filter(({ parts }, i) =>
      parts.some((part) => !changes.slice(i + 1).some((later) => later.parts.includes(part))),
    )
    .reverse();
}

/** A scope and a barrel come on in any order, whichever was written down first. */
const isInOrder = (one: readonly string[], other: readonly string[]): boolean => {
  const [first, second] = [one, other].map((parts) => ({
    hasBarrel: parts.includes('barrel'),
    hasOther: parts.length === 0 || parts.some((part) => part !== 'barrel'),
  }));
  return (first!.hasBarrel && second!.hasBarrel) || (first!.hasOther && second!.hasOther);
};

function changesOf(rifle: RifleProfile): MountedChange[] {
  const { formerBarrels = [], formerMounted = [] } = rifle;
  const times = [...new Set([...formerBarrels, ...formerMounted].map(({ until }) => until))].sort();
  const changes = times.map((since) => {
    const at = formerMounted.findIndex(({ until }) => until === since);
    const former = formerMounted[at];
    const next = formerMounted[at + 1] ?? rifle;
    const isBarrel = formerBarrels.some(({ until }) => until === since);
    const parts = [
      former && isOtherScope(former, next) ? 'scope' : [],
      former && isOtherMount(former, next) ? 'mount' : [],
      isBarrel ? 'barrel' : [],
    ].flat();
    // Nobody shoots first with a scope that is only off.
    const isOff = former?.scope.trim() && !next.scope.trim();
    return {
      parts: parts.length > 0 || isOff ? parts : ['scope or mount'],
      since,
      isSaid: !!former?.isSaid,
    };
  });
  return changes.map((change, i) => {
    const isBeside = ({ parts }: Pick<MountedChange, 'parts'>) => isInOrder(parts, change.parts);
    return {
      ...change,
      before: changes.slice(0, i).findLast(isBeside)?.since ?? '',
      next: changes.slice(i + 1).find(isBeside)?.since,
    };
  });
}

/** The rifle with its owner's word on since when that is on. */
export function withMountedSince(
  rifle: RifleProfile,
  { parts, since: was, before }: MountedChange,
  said: string,
): RifleProfile {
  // A run that was planned before the last change but one may have been shot first after this.
  const since = nowAfter(before, said);
  const attached = <Part extends ComponentAttachment>(part: Part): Part =>
    parts.join() !== 'barrel' && part.role === 'scope' && before < part.attachedAt && part.attachedAt <= was
      ? { ...part, attachedAt: since }
      : part;
  const { formerBarrels, formerScopes, componentAttachments, remountedAt, updatedAt } = rifle;
  const formerMounted = formerMountedSince(rifle, was, since);
  // An older release notes when something came on, and not what was off then.
  const isKept = rifle.formerMounted?.at(-1)?.until === remountedAt;
  return {
    ...rifle,
    ...(formerBarrels && {
      formerBarrels: formerBarrels.map((each) =>
        each.until === was ? { ...each, until: since, enteredAt: undefined } : each,
      ),
    }),
    ...(formerMounted && { formerMounted }),
    // With a saved scope comes its zero, and that was from then on.
    componentAttachments: componentAttachments.map(attached),
    ...(formerScopes && { formerScopes: formerScopes.map(attached) }),
    remountedAt: isKept ? formerMounted?.at(-1)?.until : remountedAt === was ? since : remountedAt,
    updatedAt: nowAfter(updatedAt),
  };
}

/** What its zero rested on, where one change was at another time. What else was changed between the two stays on its day. */
function formerMountedSince(rifle: RifleProfile, was: string, since: string): FormerMounted[] | undefined {
  const { formerMounted } = rifle;
  const at = formerMounted?.findIndex(({ until }) => until === was) ?? -1;
  const former = formerMounted?.[at];
  if (!former) return formerMounted;
  const next = formerMounted[at + 1] ?? rifle;
  const isSameSighting = !isOtherScope(former, next) && !isOtherMount(former, next);
  const [first, last] = [was, since].sort() as [string, string];
  const others = formerMounted
    .filter((each) => each !== former)
    .map((each) =>
      isSameSighting || each.until < first || each.until > last
        ? each
        : { ...each, ...sightingOf(each.until > since ? next : former) },
    );
  const then = isSameSighting ? (formerMounted.find(({ until }) => until > since) ?? rifle) : former;
  const all = [...others, { ...sightingOf(then), until: since, isSaid: true }].sort((one, other) =>
    compareText(one.until, other.until),
  );
  return all.map((each, i) => ({
    ...each,
    remountedAt: i > 0 ? all[i - 1]!.until : formerMounted[0]!.remountedAt,
  }));
}

/** The rifle with its owner's word that the barrel of now was on that day, though it was written down later. */
export function withBarrelOnBy(rifle: RifleProfile, day: string): RifleProfile {
  const by = new Date(`${day}T00:00`).toISOString();
  const isLate = ({ parts, since }: MountedChange) => parts.includes('barrel') && since > by;
  return changesOf(rifle)
    .filter(isLate)
    .reduce((now, late) => {
      const change = changesOf(now).find(({ since }) => since === late.since);
      return change ? withMountedSince(now, change, by) : now;
    }, rifle);
}

interface KeptShot {
  usedAt: string;
  snapshot: { rifle: RifleProfile };
}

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

/** The barrel of that time; that of now has the time since when it is on. What a shot was kept with as gone by then, its shooter knew. */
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
  const mounted = mountedThen(at, editedAtOf(rifle), now);
  const sighted = mounted && mounted.remountedAt !== rifle.remountedAt ? withMounted(rifle, mounted) : rifle;
  const barrel = barrelThen(at, rifle, now);
  // What is kept already tells one barrel from the other, unless they look alike.
  const isKnown = !barrel || stillHasBarrel(sighted, now) === barrel.until <= at;
  const fired = isKnown ? sighted : withFormerBarrel(sighted, barrel, at);
  return fired === rifle ? shot : { ...shot, snapshot: { ...snapshot, rifle: fired } };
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
  const isOfNow = !remountedAt || said.at < remountedAt || said.remountedAt === remountedAt;
  return isOfNow ? said : { ...said, ...sightOf(now), ...mountedOn(now) };
}

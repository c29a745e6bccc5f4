import { compareText } from '../../shared/text-order';
import { nowAfter } from '../../shared/times';
import type { ComponentAttachment, FormerMounted, RifleProfile } from '../record-types';
import type { OnUntil } from './barrel';
import { isOtherMount, isOtherScope, sightingOf } from './mounted';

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
    const barrel = formerBarrels.find(({ until }) => until === since);
    const parts = [
      former && isOtherScope(former, next) ? 'scope' : [],
      former && isOtherMount(former, next) ? 'mount' : [],
      barrel ? 'barrel' : [],
    ].flat();
    // Nobody shoots first with a scope that is only off.
    const isOff = former?.scope.trim() && !next.scope.trim();
    return {
      parts: parts.length > 0 || isOff ? parts : ['scope or mount'],
      since,
      isSaid: !!(former ?? barrel)?.isSaid,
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
  const on: OnUntil = { until: since, isSaid: true, saidAt: nowAfter(since) };
  const formerMounted = formerMountedSince(rifle, was, on);
  // An older release notes when something came on, and not what was off then.
  const isKept = rifle.formerMounted?.at(-1)?.until === remountedAt;
  return {
    ...rifle,
    ...(formerBarrels && {
      formerBarrels: formerBarrels.map((each) =>
        each.until === was ? { ...each, enteredAt: undefined, ...on } : each,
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
function formerMountedSince(rifle: RifleProfile, was: string, on: OnUntil): FormerMounted[] | undefined {
  const { formerMounted } = rifle;
  const { until: since } = on;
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
  const all = [...others, { ...sightingOf(then), ...on }].sort((one, other) =>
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
  // Of one that is noted for an earlier time, another phone may not have heard: then its owner says that this is so.
  const isLate = ({ parts, since, isSaid }: MountedChange) =>
    parts.includes('barrel') && (since > by || !isSaid);
  return changesOf(rifle)
    .filter(isLate)
    .reduce((now, late) => {
      const change = changesOf(now).find(({ since }) => since === late.since);
      return change ? withMountedSince(now, change, [by, late.since].sort()[0]!) : now;
    }, rifle);
}

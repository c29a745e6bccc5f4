import { localDateOnly } from '../shared/times';
import type { ChronographSession } from './chronograph-session';
import type { RifleProfile } from './record-types';
import { shotOn } from './session-words';

// What was found out with a barrel belongs to that one: a velocity, and a G7 that makes up for what was off with it.

/** As a rifle tells its barrel. What is empty or 0, nobody has said. */
export interface Barrel {
  /** Its saved part. */
  part: string;
  /** The published one that was chosen. */
  published: string;
  barrelLengthMm: number;
}

/** One that the rifle had, and until when. */
export interface FormerBarrel extends Barrel {
  until: string;
}

export type Barrelled = Pick<RifleProfile, 'barrelLengthMm'> &
  Partial<Pick<RifleProfile, 'componentAttachments' | 'catalogReferences' | 'formerBarrels'>>;

export const barrelOf = ({
  barrelLengthMm,
  componentAttachments = [],
  catalogReferences,
}: Barrelled): Barrel => ({
  part: componentAttachments.find(({ role }) => role === 'barrel')?.componentId ?? '',
  published: catalogReferences?.barrel?.researchKey ?? '',
  barrelLengthMm,
});

/** So little is only another way to measure or round it, and no velocity tells the two apart. */
const SAME_BARREL_MM = 5;

/** A length that was only filled in later is that of the same barrel. */
export const isSameLength = (oneMm: number | undefined, otherMm: number | undefined): boolean =>
  !oneMm || !otherMm || Math.abs(oneMm - otherMm) < SAME_BARREL_MM;

/** Whether another one was chosen. Two barrels of one kind are two parts. */
export function isOtherPart(one: Barrel, other: Barrel): boolean {
  if (one.part && other.part) return one.part !== other.part;
  const areNamed = [one, other].every(({ part, published }) => part || published);
  return areNamed && one.published !== other.published;
}

export const isSameBarrel = (one: Barrel, other: Barrel): boolean =>
  !isOtherPart(one, other) && isSameLength(one.barrelLengthMm, other.barrelLengthMm);

/** Every shot keeps its rifle as it was, and so a copy of these. */
const MOST_FORMER = 20;

/** The barrels that a rifle had, once it was changed. */
export function formerBarrelsOf(
  before: Barrelled,
  now: Barrelled,
  until: string,
): FormerBarrel[] | undefined {
  const former = barrelOf(before);
  return isSameBarrel(former, barrelOf(now))
    ? before.formerBarrels
    : [...(before.formerBarrels ?? []), { ...former, until }].slice(-MOST_FORMER);
}

/** Whether a session was shot with the barrel that the rifle has now. Of its time, mostly only the day is known. */
export function isOfThisBarrel(rifle: Barrelled | undefined, session: ChronographSession): boolean {
  const wasShotBefore = ({ until }: FormerBarrel) =>
    (session.createdAt ?? '') < until || isEarlierDay(shotOn(session), localDateOnly(new Date(until)));
  const then = rifle?.formerBarrels?.find(wasShotBefore);
  return !rifle || !then || isSameBarrel(then, barrelOf(rifle));
}

const isEarlierDay = (told: string, day: string): boolean =>
  /^\d{4}-\d\d-\d\d/.test(told) && told.slice(0, day.length) < day;

import { editedAtOf } from '../../document/items/lifecycle';
import type { Stored } from '../../shared/stored-values';
import { isDay, justBefore, localDateOnly } from '../../shared/times';
import { isOneCartridge } from '../cartridges/same-cartridge';
import { daysShot } from '../names/session-words';
import type { RifleProfile } from '../record-types';
import type { ChronographSession } from '../velocity/chronograph-session';

// What was found out with a barrel belongs to that one: a velocity, and a G7 that makes up for what was off with it.

export interface BarrelName {
  /** Its saved part. */
  part: string;
  /** The published one that was chosen. */
  published: string;
}

/** As a rifle tells its barrel. What is empty or 0, nobody has said. */
export interface Barrel extends BarrelName {
  barrelLengthMm: number;
  /** What its record said of its length before that was corrected. */
  wrongLengthsMm?: readonly number[];
  /** It is surely another one than the rifle had before any was named. */
  isRebarrelled?: boolean;
}

/** Until when something was on a rifle. */
export interface OnUntil {
  until: string;
  /** When that was written down, where a clock was ahead while somebody shot: `until` only comes after those shots then. */
  enteredAt?: string;
  /** Its owner has said so. Else that is only when somebody wrote it down. */
  isSaid?: boolean;
  /** When they did: what was shot later, they said nothing of. Older releases don’t say. */
  saidAt?: string;
}

/** One that the rifle had. */
export interface FormerBarrel extends Barrel, OnUntil {
  /** Older releases kept it only where nothing else told the barrel from the next one. */
  twistInches?: number;
  /** It was worn, and the next one is just like it: what looks the same later isn't this one. */
  isWorn?: boolean;
}

/** A barrel's true length, and what stood there before. With another length, it is another barrel. */
export interface CorrectedLength {
  mm: number;
  wrongMm: readonly number[];
}

export type Barrelled = Partial<
  Pick<
    RifleProfile,
    | 'barrelLengthMm'
    | 'componentAttachments'
    | 'catalogReferences'
    | 'formerBarrels'
    | 'formerMounted'
    | 'isRebarrelled'
    | 'unnamedBarrel'
    | 'correctedLength'
    | 'twistInches'
  >
>;

export const NO_NAME: BarrelName = { part: '', published: '' };

export function barrelOf(rifle: Barrelled): Barrel {
  const { barrelLengthMm = 0, unnamedBarrel, correctedLength, isRebarrelled } = rifle;
  return {
    ...(nameOf(rifle) ?? unnamedBarrel ?? NO_NAME),
    barrelLengthMm,
    ...(correctedLength &&
      isSameLength(correctedLength.mm, barrelLengthMm) && { wrongLengthsMm: correctedLength.wrongMm }),
    ...(isRebarrelled && { isRebarrelled }),
  };
}

function nameOf({ componentAttachments = [], catalogReferences }: Barrelled): BarrelName | undefined {
  const part = componentAttachments.find(({ role }) => role === 'barrel')?.componentId ?? '';
  const published = catalogReferences?.barrel?.researchKey ?? '';
  return isNamed({ part, published }) ? { part, published } : undefined;
}

const isNamed = ({ part, published }: BarrelName): boolean => (part || published) !== '';

export type Chambered = Barrelled &
  Pick<RifleProfile, 'caliber'> &
  Partial<Pick<RifleProfile, 'cartridgeAnswers'>>;

/** Whether an edited rifle fires what it did before, by its name or by what its owner has said of that. */
export const firesTheSame = (before: Chambered, now: Chambered): boolean =>
  isOneCartridge(now, now.caliber, before.caliber) === true;

/**
 * The edited rifle: a barrel whose name was taken away is still on, unless another cartridge is fired by now, or its owner has just said
 * which one is.
 */
export const withUnnamedBarrel = <Rifle extends Chambered>(before: Chambered, now: Rifle): Rifle => ({
  ...now,
  unnamedBarrel:
    nameOf(now) || !firesTheSame(before, now)
      ? undefined
      : nameOf(before)
        ? (now.unnamedBarrel ?? nameOf(before))
        : before.unnamedBarrel,
});

/** Whether the former barrel may be back on, which has no name: that of the next one was taken away. */
export const mayBeUnnamedAgain = (before: Barrelled, now: Barrelled): boolean =>
  nameOf(before) !== undefined &&
  !nameOf(now) &&
  (before.formerBarrels ?? []).some(
    (former) => !isNamed(former) && isOtherPart(former, barrelOf(before)) && hasLengthOf(former, now),
  );

/** Whether the rifle had this very barrel before. */
export const wasOnBefore = ({ part, published }: Barrel, { formerBarrels = [] }: Barrelled): boolean =>
  formerBarrels.some((former) => former.part === part && former.published === published);

/** Whether a rifle's barrel got its first name: that may be the one that was always on, or a new one. */
export const isNamedFirst = (before: Barrel, now: Barrel): boolean => !isNamed(before) && isNamed(now);

/** So little is only another way to measure or round it, and no velocity tells the two apart. */
const SAME_BARREL_MM = 5;

/** A length that was only filled in later is that of the same barrel. */
export const isSameLength = (oneMm: number | undefined, otherMm: number | undefined): boolean =>
  !oneMm || !otherMm || Math.abs(oneMm - otherMm) < SAME_BARREL_MM;

/** Whether another one was chosen. Two barrels of one kind are two parts. */
export function isOtherPart(one: Barrel, other: Barrel): boolean {
  if (one.part && other.part) return one.part !== other.part;
  if (isNamed(one) !== isNamed(other))
    return [one, other].some((each) => isNamed(each) && each.isRebarrelled);
  return one.published !== other.published;
}

type Measured = Partial<Pick<Barrel, 'barrelLengthMm' | 'wrongLengthsMm'>>;

/** What was written of a barrel before its length was corrected still tells of it; what comes after a correction may be new. */
export const hasLengthOf = (then: Measured, now: Measured): boolean =>
  [now.barrelLengthMm, ...(now.wrongLengthsMm ?? [])].some((mm) => isSameLength(then.barrelLengthMm, mm));

/** Makers' twists differ by at least so much; less is only another way to measure one. */
const OTHER_TWIST_INCHES = 0.25;

/** A twist that was only filled in later is that of the same barrel. */
export const isSameTwist = (oneInches: number | undefined, otherInches: number | undefined): boolean =>
  !oneInches || !otherInches || Math.abs(oneInches - otherInches) < OTHER_TWIST_INCHES;

export const isSameBarrel = (then: Barrel, now: Barrel): boolean =>
  !isOtherPart(then, now) && hasLengthOf(then, now);

/** Every shot keeps its rifle as it was, and so a copy of these. */
const MOST_FORMER = 20;

/** The barrels that a rifle had, with the one that was on until then, and what else is known of that. */
export function withFormer(
  before: Barrelled,
  until: string,
  known: Pick<FormerBarrel, 'isWorn'> = {},
): FormerBarrel[] {
  const { formerBarrels = [], twistInches } = before;
  return [...formerBarrels, { ...barrelOf(before), twistInches, until, ...known }].slice(-MOST_FORMER);
}

/** Whether the owner of an edited rifle has just said that its last change of barrel was none. */
export const wasNeverOff = (before: Barrelled, now: Barrelled): boolean =>
  (now.formerBarrels?.length ?? 0) < (before.formerBarrels?.length ?? 0);

/** The barrels that a rifle had, once it was changed. */
export function formerBarrelsOf(
  before: Barrelled,
  now: Barrelled,
  until: string,
): FormerBarrel[] | undefined {
  return wasNeverOff(before, now) || isSameBarrel(barrelOf(before), barrelOf(now))
    ? (now.formerBarrels ?? before.formerBarrels)
    : withFormer(before, until);
}

/** A rifle as it was at a time when it had a former barrel. */
export function withFormerBarrel(rifle: RifleProfile, former: FormerBarrel, at: string): RifleProfile {
  const { part, published, barrelLengthMm, wrongLengthsMm: wrongMm, isRebarrelled, twistInches } = former;
  const { barrel: _, ...catalogReferences } = rifle.catalogReferences ?? {};
  return {
    ...rifle,
    barrelLengthMm,
    twistInches: twistInches ?? rifle.twistInches,
    // Its saved part may be gone by now: only the names are known.
    componentAttachments: rifle.componentAttachments.filter(({ role }) => role !== 'barrel'),
    ...(rifle.catalogReferences && { catalogReferences }),
    unnamedBarrel: isNamed(former) ? { part, published } : undefined,
    correctedLength: wrongMm && { mm: barrelLengthMm, wrongMm },
    isRebarrelled,
    updatedAt: at,
  };
}

/**
 * The time at which something counts among the changes of its rifle. Another phone may not have heard of the next one: what it entered
 * later was with what that took the place of, until the owner says otherwise. `unheard`: what its phone didn't know to be off.
 */
export function timeAmong(at: string, unheard: readonly OnUntil[], now: Barrelled): string {
  const { formerBarrels = [], formerMounted = [] } = now;
  const isSaid = ({ until }: OnUntil) =>
    [...formerBarrels, ...formerMounted].some(
      (each) => each.until === until && each.isSaid && at <= (each.saidAt ?? at),
    );
  const next = unheard.find((each) => each.until <= at && !isSaid(each));
  return next ? justBefore(next.until) : at;
}

/** When something was shot, as far as that is known. */
export interface ShotTime {
  /** It was written down or saved then, and so was shot by then. */
  savedAt: string;
  /** The day or moment that anybody has said; of one that is open, the first and the last that it may have been. */
  at: readonly string[];
  /** It was still to be shot then. */
  since?: string;
}

/** Which barrel something was shot with: a former one, or with null the one that the rifle has now. */
export type ShotWith = FormerBarrel | null;

/** All barrels that it may have been shot with: of its time, mostly only the day is known. */
export function barrelsAt(rifle: Barrelled | undefined, time: ShotTime): ShotWith[] {
  return [...new Set(timesShot(rifle, time).map((isBefore) => barrelThen(rifle, isBefore)))];
}

type Saved = Partial<Pick<ChronographSession, 'createdAt' | 'formerBarrelsKnown'>> & Stored;

/** Measured rounds, saved before the barrel came on of which their phone hadn’t heard. */
export function asHeard<Rounds extends Saved>(rifle: Barrelled | undefined, rounds: Rounds): Rounds {
  const { createdAt = '', formerBarrelsKnown } = rounds;
  if (formerBarrelsKnown === undefined || !rifle?.formerBarrels) return rounds;
  const at = timeAmong(createdAt, rifle.formerBarrels.slice(formerBarrelsKnown), rifle);
  return at === createdAt ? rounds : { ...rounds, createdAt: at };
}

/**
 * Whether a session was shot with the barrel that the rifle has now; null where it may have been shot with this one as well as with
 * another.
 */
export function isOfThisBarrel(rifle: Barrelled | undefined, session: Saved): boolean | null {
  const { createdAt: savedAt = '' } = asHeard(rifle, session);
  return isThisOf(barrelsAt(rifle, { savedAt, at: daysShot(session) }));
}

/** The same of all barrels that something may have been shot with. */
export const isThisOf = (barrels: readonly ShotWith[]): boolean | null =>
  barrels.includes(null) ? (barrels.length > 1 ? null : true) : false;

type IsBefore = (at: string) => boolean;

/** For whoever reads it, and for all that isn't a shot of the history. */
export const enteredTime = ({
  until,
  enteredAt = until,
}: Pick<FormerBarrel, 'until' | 'enteredAt'>): string => enteredAt;

/** Each time at which it may have been shot: while any of the barrels was on between the first and the last that it can be. */
function timesShot(rifle: Barrelled | undefined, { savedAt, at: days, since = '' }: ShotTime): IsBefore[] {
  const wasSaved: IsBefore = (at) => savedAt < at;
  const ends = days.map(
    (day): IsBefore =>
      (at) =>
        wasSaved(at) || isEarlier(day, at),
  );
  const [isBeforeFirst = (at: string) => since < at, isBeforeLast = wasSaved] = [ends[0], ends.at(-1)];
  const whileOn = (until: string): IsBefore => {
    return (at) => until <= at;
  };
  const times = (rifle?.formerBarrels ?? [])
    .map(enteredTime)
    .filter((until) => isBeforeFirst(until) && !isBeforeLast(until));
  return [isBeforeLast, ...times.map(whileOn)];
}

const isDayBefore = (day: string | undefined, session: Saved, at: string): boolean =>
  (session.createdAt ?? '') < at || (day !== undefined && isEarlier(day, at));

/** Whether it was shot before, whichever of the days it was that its file can mean. */
export const isKnownBefore = (session: Saved, at: string): boolean =>
  isDayBefore(daysShot(session).at(-1), session, at);

/** Whether one of these days was before. */
export const mayBeBefore = (session: Saved, at: string): boolean =>
  isDayBefore(daysShot(session)[0], session, at);

/** What was shot on the day of a change, and nobody knows when, was shot after it. */
const isEarlier = (dayOrTime: string, at: string): boolean =>
  dayOrTime < (isDay(dayOrTime) ? localDateOnly(new Date(at)) : at);

/**
 * A barrel that took the place of another one stays a new one when its record is corrected, though both turn out to be as long: what was
 * written of it first decides, and no slip of either record.
 */
const isReturned = (former: FormerBarrel, rifle: Barrelled): boolean => {
  const now = barrelOf(rifle);
  return (
    isSameBarrel(former, now) &&
    isSameTwist(former.twistInches, rifle.twistInches) &&
    isSameLength(former.barrelLengthMm, now.wrongLengthsMm?.at(-1))
  );
};

/** The barrel that a rifle had at a time of which this tells what it came before. One that came back is the same. */
function barrelThen(rifle: Barrelled | undefined, isBefore: IsBefore, timeOf = enteredTime): ShotWith {
  const formers = rifle?.formerBarrels ?? [];
  const at = formers.findIndex((former) => isBefore(timeOf(former)));
  const then = formers[at];
  if (!rifle || !then) return null;
  const since = formers
    .slice(at)
    .filter((each) => isSameBarrel(each, then) && isSameTwist(each.twistInches, then.twistInches));
  const worn = since.find(({ isWorn }) => isWorn);
  if (worn) return worn;
  return isReturned(then, rifle) ? null : since.at(-1)!;
}

/** Whether a rifle had the barrel of now then. */
export const hadThisBarrel = (rifle: Barrelled | undefined, isBefore: IsBefore): boolean =>
  barrelThen(rifle, isBefore) === null;

/** Whether a rifle has the barrel that it had when a shot kept it. A new one may be as long as was once written of that. */
export const stillHasBarrel = (then: RifleProfile, now: Barrelled): boolean =>
  isSameBarrel(barrelOf(then), barrelOf(now)) &&
  barrelThen(
    now,
    (until) => editedAtOf(then) < until,
    ({ until }) => until,
  ) === null;

import { listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { localDateOnly, paperTime } from '../../shared/times';
import { type AllUnits, measuredVelocityText } from '../../shared/units';
import { counted } from '../../shared/words';
import { spanMeant } from '../../ui/form/day-span';
import { datesMeant, readTypedDate } from '../../ui/form/typed-date';
import type { ChronographSession } from '../velocity/chronograph-session';
import { figuresInFull } from '../velocity/session-figures';

/** The day that a file names; in its own words where they can mean several, and empty where it names none. */
export const dayInFile = (firedOn: unknown): string => readTypedDate(textOf(firedOn)) ?? textOf(firedOn);

/** When a session was shot, as far as its file or its owner has said; nobody has shot it on the day of its import. */
export function shotOn(session: Stored | ChronographSession): string {
  const { capturedAt, createdAt, fieldTimes, facts, labradarImport } = session as Stored;
  const entered = textOf(capturedAt);
  const isOwnWord = Object.hasOwn(membersOf(membersOf(fieldTimes).fields), 'capturedAt');
  if (isOwnWord) return entered;
  const [firstShot] = listOf(membersOf(labradarImport).shots);
  const inFile = dayInFile(textOf(membersOf(facts).firedOn) || membersOf(firstShot).date);
  // Earlier releases took the day of the import.
  return inFile || (paperTime(textOf(createdAt)).startsWith(entered) ? '' : entered);
}

/** Its latest day: nobody saves what is still to come. */
export function savedOn(session: Stored | ChronographSession): string {
  const createdAt = textOf((session as Stored).createdAt);
  return createdAt && localDateOnly(new Date(createdAt));
}

/**
 * The days on which a session may have been shot, the last one last: "01-05-2026" in a file can mean two. Of a half-known day ("spring
 * '22") these are the first and the last that it can be.
 */
export function daysShot(session: Stored | ChronographSession): string[] {
  const told = shotOn(session);
  const days = datesMeant(told).map((date) => date.slice(0, 10));
  const saved = savedOn(session);
  const [from, until] = (days.length === 0 && spanMeant(told)) || [];
  if (from && until) return [...new Set([from, from <= saved && saved < until ? saved : until])];
  const past = days.filter((day) => day <= saved);
  return (past.length > 0 ? past : days).sort();
}

/** The latest day on which it may have been shot; empty where its owner’s words tell none: they may be of any time. */
export const lastDayShot = (session: Stored | ChronographSession): string =>
  daysShot(session).at(-1) ?? (shotOn(session) ? '' : savedOn(session));

/** The only day on which it may have been shot; empty where that is open. */
export function dayShot(session: Stored | ChronographSession): string {
  const [day = '', ...others] = daysShot(session);
  return others.length > 0 ? '' : day;
}

/** "fired 2026-05-01 10:12", or each day that the file can mean; where nobody has said that, when it was saved. */
export function sessionTime(session: Stored | ChronographSession): string {
  const day = shotOn(session);
  const meant = datesMeant(day);
  return day
    ? `fired ${meant.length > 1 ? meant.sort().join(' or ') : day}`
    : `saved ${paperTime(textOf(session.createdAt))}`;
}

/** What was measured, which tells sessions apart whose files share a name: "7 of 8 rounds", "mean 829.3 m/s" */
export function sessionFigures(session: Stored | ChronographSession, units: AllUnits): string[] {
  const { rawVelocitiesFps, acceptedVelocitiesFps } = session as Stored;
  const [all, counting] = [rawVelocitiesFps, acceptedVelocitiesFps].map((list) => listOf(list).length) as [
    number,
    number,
  ];
  const { mean } = figuresInFull(session);
  return [
    ...(counting > 0
      ? [`${counting < all ? `${counting} of ` : ''}${counted(Math.max(all, counting), 'round')}`]
      : []),
    ...(mean === null ? [] : [`mean ${measuredVelocityText(mean, units)}`]),
  ];
}

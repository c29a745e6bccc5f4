/*
 * Turns the records that could not be read into one notice for the user. Each record takes its
 * name from the first row of NAMES whose member it still has, with a day added where one is found.
 * Equal names then merge, and at most MOST_NAMED are written out.
 */
import type { UnreadableRecord } from '../../document/join/unreadable';
import { remembered } from '../../shared/remembered';
import { membersOf, numberOrNull, type Stored, textOf } from '../../shared/stored-values';

const MOST_NAMED = 5;
const LONGEST_NAME = 40;

/** What each kind of calibration record is known by, also when the rest of it is damaged. */
const NAMES: readonly [member: string, name: (record: Stored) => string][] = [
  ['snapshotFingerprint', ({ target }) => `a shot${distanceIn(target)}`],
  ['shotEventId', () => 'the result of a shot'],
  ['planFingerprint', ({ name }) => `the range day “${textOf(name).slice(0, LONGEST_NAME)}”`],
  ['values', () => 'a calibration profile'],
  ['idHash', () => 'the deletion of a record'],
];

function distanceIn(target: unknown): string {
  const distanceM = numberOrNull(membersOf(target).distanceM);
  return distanceM === null ? '' : ` at ${distanceM} m`;
}

function nameOf({ from, value }: UnreadableRecord): string {
  const record = membersOf(value);
  // Only the presence of a member counts, not its value, and the first matching row wins: a record
  // with both planFingerprint and values is called a range day.
  const [, name] = NAMES.find(([member]) => member in record) ?? [];
  if (!name) return from === 'personalItemTombstones' ? 'a deletion' : 'a calibration step';
  const { usedAt, observedAt, createdAt, deletedAt } = record;
  // The first time that is not null or undefined decides alone: where usedAt holds 'noon',
  // createdAt is not tried and no day is shown.
  const [day] = /^\d{4}-\d\d-\d\d/.exec(textOf(usedAt ?? observedAt ?? createdAt ?? deletedAt)) ?? [];
  return day ? `${name(record)} (${day})` : name(record);
}

/** Names what of the record can't be read, and what to do; the empty text when all can. */
export const unreadableNote = remembered((records: readonly UnreadableRecord[]): string => {
  if (records.length === 0) return '';
  // Merging comes before counting: eight records with seven different names give five names and “
  // and 2 more”.
  const names = [...new Set(records.map(nameOf))];
  const more = names.length > MOST_NAMED ? ` and ${names.length - MOST_NAMED} more` : '';
  return `Part of your record was damaged and can’t be read: ${names.slice(0, MOST_NAMED).join(', ')}${more}. It is kept, but nothing is calculated from it. If you have another phone, open TallowVane there: what is sound on it comes back by itself. There is nothing else to do.`;
});

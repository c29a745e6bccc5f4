import { firstText } from '../../shared/first-text';
import { makeId } from '../../shared/ids';
import { recordFingerprint } from '../../shared/record-integrity';
import { type Stored, textOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';

export const textOrNull = (value: unknown): string | null =>
  value === undefined || value === null ? null : textOf(value);

/** A stored time in the form in which the app writes times; null when it names none. */
export function canonicalTime(value: unknown): string | null {
  const date = new Date(textOf(value));
  return Number.isNaN(date.getTime()) ? null : date.toISOString();
}

export function recordTimes({ createdAt, updatedAt }: Stored): { createdAt: string; updatedAt: string } {
  const now = nowIso();
  return { createdAt: firstText(createdAt, now), updatedAt: firstText(updatedAt, createdAt, now) };
}

const idsGiven = new WeakMap<Stored, string>();

/** The record's own id, else a new one, which the same stored record is given again. */
export function idOf(stored: Stored, prefix: string): string {
  const ownId = firstText(stored.id);
  if (ownId) return ownId;
  const id = idsGiven.get(stored) ?? makeId(prefix);
  idsGiven.set(stored, id);
  return id;
}

/**
 * A record that is kept as it is stored, with an id if it has none: without one it could neither be synchronised nor
 * deleted. Every phone that holds it gives it the same.
 */
export const withId = (stored: Stored, prefix: string): Stored =>
  textOf(stored.id).trim() ? stored : { ...stored, id: `${prefix}-${recordFingerprint(stored).slice(-8)}` };

import { membersBeyond } from '../../shared/exact-members';
import { isoTimeOrNull } from '../../shared/record-integrity';
import { isRecord, numberOrNull, type Stored } from '../../shared/stored-values';
import { ID_LENGTH, NOTES_LENGTH, UNIT_LENGTH } from '../model/values/field-rules';

// What is asked of everything in the server's history of an account. Each check gives the value as it is used from there
// on, or fails with a sentence that begins with the given label.

/** Of ids, whoever made them. */
export const CANONICAL_UUID_PATTERN =
  /^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;
export const CANONICAL_TIME_PATTERN =
  /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(?:\.\d{1,9})?(?:Z|[+-]\d{2}:\d{2})$/;
export const CANONICAL_HASH_PATTERN = /^(?:sha256:)?[a-f0-9]{64}$/i;

/** For texts that the owner may write as long as he likes. */
export const ANY_LENGTH = Number.POSITIVE_INFINITY;
const LONGEST_TIME = 80;

export function record(value: unknown, label: string): Stored {
  if (isRecord(value)) return value;
  throw new Error(`${label} must be an object.`);
}

/** Refuses members of other names. Missing ones are looked at one by one. */
export function exactKeys(object: object, allowed: readonly string[], label: string): void {
  const others = membersBeyond(allowed, object);
  if (others.length > 0) throw new Error(`${label} contains unsupported fields: ${others.join(', ')}.`);
}

/** Gives the text trimmed. Its length counts as it was sent. */
export function text(value: unknown, label: string, limit = NOTES_LENGTH): string {
  const isText = typeof value === 'string' && value.length <= limit && !value.includes('\0');
  const trimmed = isText ? value.trim() : '';
  if (trimmed) return trimmed;
  throw new Error(`${label} is missing or invalid.`);
}

/** Gives the text as it was sent, also a blank one. */
export function optionalText(value: unknown, label: string, limit = NOTES_LENGTH): string {
  if (value === undefined || value === null) return '';
  if (typeof value === 'string' && value.length <= limit && !value.includes('\0')) return value;
  throw new Error(`${label} is invalid.`);
}

export function uuid(value: unknown, label: string): string {
  const id = text(value, label, ID_LENGTH).toLowerCase();
  if (CANONICAL_UUID_PATTERN.test(id)) return id;
  throw new Error(`${label} must be a UUID.`);
}

export const uuidOrNull = (value: unknown, label: string): string | null =>
  value === null ? null : uuid(value, label);

export function iso(value: unknown, label: string): string {
  const time = text(value, label, LONGEST_TIME);
  const instant = CANONICAL_TIME_PATTERN.test(time) && isoTimeOrNull(time);
  if (instant) return instant;
  throw new Error(`${label} must be an ISO date/time with an offset.`);
}

export const isoOrNull = (value: unknown, label: string): string | null =>
  value === null ? null : iso(value, label);

export function positiveInteger(value: unknown, label: string, allowsZero = false): number {
  if (Number.isSafeInteger(value) && (value as number) >= (allowsZero ? 0 : 1)) return value as number;
  throw new Error(`${label} must be a whole number.`);
}

export const stripHash = (hash: string): string => hash.replace(/^sha256:/i, '');

export const sameHash = (a: string, b: string): boolean =>
  stripHash(a).toLowerCase() === stripHash(b).toLowerCase();

/** The number of a measure that must be in this unit: nothing is ever converted. */
export function canonicalNumber(quantity: unknown, expectedUnit: string, label: string): number {
  const { canonicalUnit, canonicalValue } = record(quantity, label);
  const unit = text(canonicalUnit, `${label} unit`, UNIT_LENGTH).toLowerCase();
  if (unit !== expectedUnit) {
    throw new Error(
      `${label} uses ${unit}; Android restore will not silently convert it to ${expectedUnit}.`,
    );
  }
  const number = numberOrNull(text(canonicalValue, `${label} value`, 80));
  if (number !== null) return number;
  throw new Error(`${label} must be finite.`);
}

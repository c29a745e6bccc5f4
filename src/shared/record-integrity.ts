import { type CanonicalForm, canonicalJson } from './canonical-json';
import { makeId } from './ids';
import { sha256Text } from './sha256';

export function requireText(value: unknown, label: string): string {
  if (typeof value !== 'string' || !value.trim()) throw new Error(`${label} is required.`);
  return value;
}

export function requireFinite(value: unknown, label: string): number {
  if (typeof value === 'number' && Number.isFinite(value)) return value;
  throw new Error(`${label} must be a number.`);
}

/** The instant in the one form `nowIso` writes: stored times are ordered by comparing their texts. */
export function requireIso(value: unknown, label: string): string {
  const time = isoTimeOrNull(value);
  if (!time) throw new Error(`${label} must be an ISO date/time.`);
  return time;
}

const ISO_TIME =
  /^(\d{4})-(0[1-9]|1[0-2])-(\d\d)T([01]\d|2[0-3]):[0-5]\d(:[0-5]\d(\.\d+)?)?(Z|[+-]([01]\d|2[0-3]):[0-5]\d)$/;

/** As `requireIso`, with null for anything that isn't a date and time with its zone. */
export function isoTimeOrNull(value: unknown): string | null {
  const match = typeof value === 'string' ? ISO_TIME.exec(value) : null;
  if (!match) return null;
  const [text, year, month, day] = match;
  // Engines read 30 February as a day in March.
  const lastDay = new Date(Date.UTC(Number(year), Number(month), 0)).getUTCDate();
  return Number(day) >= 1 && Number(day) <= lastDay ? new Date(text).toISOString() : null;
}

/** A new id for a calibration record; it stands in the same lists as those the screens make with `makeId`. */
export function createCalibrationId(prefix: string): string {
  return makeId(prefix);
}

/** What is known to be unchangeable at every depth, so that a new ledger costs no more than its new records. */
const immutable = new WeakSet<object>();

/** The value itself, which nothing can change from now on. */
export function immutableSnapshot<Value>(value: Value, label = 'Record'): Value {
  makeImmutable(value, label);
  return value;
}

/** The same for a record whose members nothing can change: one that is worked out when asked for stays so. */
export function immutableRecord<Value extends object>(record: Value): Value {
  immutable.add(Object.freeze(record));
  return record;
}

function makeImmutable(value: unknown, label: string): void {
  if (typeof value !== 'object' || value === null || immutable.has(value)) return;
  if (!isPlain(value)) throw new Error(`${label} holds more than texts, numbers, lists and records.`);
  const members: unknown[] = Array.isArray(value) ? value : Object.values(value);
  for (let i = 0; i < members.length; i += 1) makeImmutable(members[i], label);
  immutable.add(Object.freeze(value));
}

/** A date, a map or a byte array could still be changed after freezing. */
function isPlain(value: object): boolean {
  if (Array.isArray(value)) return true;
  const prototype = Object.getPrototypeOf(value);
  return prototype === null || Object.getPrototypeOf(prototype) === null;
}

const fingerprints = new WeakMap<object, string>();

/** Members stand in the order of their names' character codes. */
const FORM: CanonicalForm = { sortNames: (names) => names.sort(), writeNumber: JSON.stringify };

/**
 * The same for equal content, whatever the order of members, on every phone and after storage as JSON text.
 * Digested only once for what `immutableSnapshot` returned.
 */
export function recordFingerprint(value: unknown): string {
  if (typeof value !== 'object' || value === null || !immutable.has(value)) {
    return sha256Text(canonicalJson(value, FORM));
  }
  const fingerprint = fingerprints.get(value) ?? sha256Text(canonicalJson(value, FORM));
  fingerprints.set(value, fingerprint);
  return fingerprint;
}

/** The fingerprint over a record's content: an unchangeable record is digested only once. */
const contentFingerprints = new WeakMap<object, string>();

/** Whether the fingerprint in the member `seal` fits the rest of the record, its `unsealed` members aside. */
export function isSealed(
  record: object | null | undefined,
  seal: string,
  unsealed: readonly string[] = [],
): boolean {
  if (!record) return false;
  let found = contentFingerprints.get(record);
  if (!found) {
    const content: Record<string, unknown> = { ...record };
    for (const member of [seal, ...unsealed]) delete content[member];
    found = recordFingerprint(content);
    if (Object.isFrozen(record)) contentFingerprints.set(record, found);
  }
  return (record as Record<string, unknown>)[seal] === found;
}

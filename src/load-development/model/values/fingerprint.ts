import { type CanonicalForm, canonicalJson, canonicalPieces } from '../../../shared/canonical-json';
import type { ShownSteps } from '../../../shared/in-slices';
import { Sha256Digest, sha256Text, utf8Bytes } from '../../../shared/sha256';
import { compareText } from '../../../shared/text-order';

/** The server and every phone write a record in this form, whatever language they are set to. */
const FORM: CanonicalForm = {
  sortNames(names) {
    // List positions such as "12" come first, in order, as every engine and every JSON text has them.
    const others = names.filter((name) => !isListPosition(name));
    return [...names.slice(0, names.length - others.length), ...others.sort(compareNames)];
  },
  writeNumber(value) {
    if (Number.isFinite(value)) return JSON.stringify(value);
    throw new Error('Integrity payloads cannot contain non-finite numbers.');
  },
};

function isListPosition(name: string): boolean {
  return /^(?:0|[1-9]\d*)$/.test(name) && Number(name) < 2 ** 32 - 1;
}

/** English order. Names that read the same still need one order. */
function compareNames(a: string, b: string): number {
  return compareText(a, b) || (a < b ? -1 : 1);
}

/** The text as which a record is stored and compared. */
export function canonicalDevelopmentJson(value: unknown): string {
  return canonicalJson(value, FORM);
}

export function developmentFingerprint(value: unknown): string {
  return sha256Text(canonicalDevelopmentJson(value));
}

/** Digesting many short texts takes a phone longer than a few long ones. */
const LETTERS_AT_ONCE = 20_000;

/** The same for a record with long lists: a phone takes seconds to digest megabytes. */
export function* fingerprintSteps(record: object): ShownSteps<string> {
  const whole = Object.values(record).reduce(
    (sum, member) => sum + 2 + (Array.isArray(member) ? member.length : 0),
    1,
  );
  const digest = new Sha256Digest();
  let done = 0;
  let text = '';
  for (const piece of canonicalPieces(record, FORM)) {
    text += piece;
    done += 1;
    if (text.length < LETTERS_AT_ONCE) continue;
    digest.update(utf8Bytes(text));
    text = '';
    yield done / whole;
  }
  digest.update(utf8Bytes(text));
  return digest.hex();
}

/** The record itself, which can't change from now on. What is frozen already counts as finished and isn't walked again. */
export function immutableDevelopmentSnapshot<Value>(value: Value): Value {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return value;
  for (const member of Object.values(value)) immutableDevelopmentSnapshot(member);
  return Object.freeze(value);
}

/** The record with a fingerprint of all its members, frozen. */
export function fingerprinted<Content extends object>(content: Content): Content & { fingerprint: string } {
  return immutableDevelopmentSnapshot({ ...content, fingerprint: developmentFingerprint(content) });
}

/** Whether it is as it was when it got its fingerprint. */
export function isIntact({ fingerprint, ...content }: { fingerprint: string }): boolean {
  return developmentFingerprint(content) === fingerprint;
}

/** Fails when a member was changed since. */
export function assertFingerprint(record: { fingerprint: string }, label: string): void {
  if (!isIntact(record)) throw new Error(`${label} fingerprint is invalid.`);
}

import type { Stored } from '../../shared/stored-values';
import {
  ANY_LENGTH,
  CANONICAL_HASH_PATTERN,
  exactKeys,
  optionalText,
  positiveInteger,
  record,
  stripHash,
  text,
} from '../commands/field-checks';

// What the server sends is described by tables, a line a member. Their order decides what a refusal speaks of.

/** Where a member stands. */
export interface Around {
  /** What refusals call its record. */
  name: string;
  /** What stands before it in its record, and in the one around that. */
  checked: Stored;
  above: Stored;
}

/** Gives a member as it is used from there on, or fails with a sentence that begins with the label. */
export type Rule<Given = object> = (value: unknown, label: string, around: Given & Around) => unknown;

type Line<Given> = readonly [member: string, label: string, rule: Rule<Given>];

/** What begins with a space or a point follows what the record itself is called. */
const inFull = (text: string, name: string): string => (/^[ .]/.test(text) ? name + text : text);

/** Checks a record that has these members and no others. */
export function recordOf<Given>(lines: readonly Line<Given>[]) {
  const names = lines.map(([member]) => member);
  return (value: unknown, name: string, given: Given & Partial<Around>): Stored => {
    const sent = record(value, name);
    exactKeys(sent, names, name);
    const checked: Record<string, unknown> = {};
    const around = { ...given, name, checked, above: given.checked ?? {} };
    for (const [member, label, rule] of lines) {
      checked[member] = rule(sent[member], inFull(label, name), around);
    }
    return checked;
  };
}

// Rules beside those of `field-checks.ts`.

export const textUpTo =
  (limit: number): Rule =>
  (value, label) =>
    text(value, label, limit);

export const optionalTextUpTo =
  (limit: number): Rule =>
  (value, label) =>
    optionalText(value, label, limit);

/** For what is only shown: too long a text is cut, so that it never costs the owner the whole reply. */
export const cutTo =
  (limit: number, check: typeof text): Rule =>
  (value, label) =>
    check(value, label, ANY_LENGTH).slice(0, limit);

export const fromOne: Rule = (value, label) => positiveInteger(value, label);
export const fromZero: Rule = (value, label) => positiveInteger(value, label, true);

export const orNull =
  <Given>(rule: Rule<Given>): Rule<Given> =>
  (value, label, around) =>
    value === null ? null : rule(value, label, around);

export const oneOf =
  (allowed: readonly unknown[], refusal: string): Rule =>
  (value) => {
    if (allowed.includes(value)) return value;
    throw new Error(refusal);
  };

export function list(value: unknown, label: string): unknown[] {
  if (Array.isArray(value)) return value;
  throw new Error(`${label} are malformed.`);
}

const LONGEST_HASH = 80;

/** Gives the digits alone. */
export const hash =
  (refusal: string): Rule =>
  (value, label, { name }) => {
    const sent = text(value, label, LONGEST_HASH).toLowerCase();
    if (CANONICAL_HASH_PATTERN.test(sent)) return stripHash(sent);
    throw new Error(inFull(refusal, name));
  };

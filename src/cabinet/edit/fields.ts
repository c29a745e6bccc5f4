import type { LocalData } from '../../document/local-data';
import { isoTimeOrNull } from '../../shared/record-integrity';
import { listOf, numberOrNull, textOf } from '../../shared/stored-values';

/** What the form shows and the user typed, by field. */
export type Draft = Readonly<Record<string, string>>;

/** A record as the form reads it, whatever its kind. */
export type StoredItem = Readonly<Record<string, unknown>>;

export interface EditOption {
  value: string;
  label: string;
  hint?: string;
}

/** One field of an edit form: how it is loaded, drawn, read and checked. */
export interface EditField {
  key: string;
  label: string;
  hint?: string;
  required?: boolean;
  /** Any text when absent. */
  keyboard?: 'decimal' | 'digits';
  multiline?: boolean;
  /** The field is a choice among these. */
  options?(document: LocalData, draft: Draft): readonly EditOption[];
  isShown?(draft: Draft): boolean;
  /** What a choice changes in other fields. */
  alsoSets?(chosen: string, document: LocalData): Draft;
  load(item: StoredItem): string;
  /** Fails with a sentence for the user. */
  read(typed: string): unknown;
  /** What is wrong with the value that was read. */
  problem?(value: unknown, stored: unknown): string | undefined;
}

type Extras = Partial<EditField>;

/** A text that may be missing only when no sentence says that it is. */
export function text(key: string, label: string, missing?: string, extras: Extras = {}): EditField {
  return {
    key,
    label,
    required: missing !== undefined,
    load: (item) => textOf(item[key]),
    read: (typed) => typed.trim(),
    problem: (value) => (textOf(value).trim() ? undefined : missing),
    ...extras,
  };
}

/** Notes stay exactly as typed. */
export const NOTES = text('notes', 'Notes', undefined, { multiline: true, read: (typed) => typed });

export function date(key: string, label: string, name: string, extras: Extras = {}): EditField {
  const field = text(key, label, `${name} is required.`, extras);
  return {
    ...field,
    problem: (value, stored) =>
      field.problem?.(value, stored) ??
      (isDate(textOf(value)) ? undefined : `${name} must be a valid date or date-time.`),
  };
}

const CALENDAR_DATE = /^\d{4}-\d\d-\d\d/;

function isDate(typed: string): boolean {
  const [day] = CALENDAR_DATE.exec(typed) ?? [];
  // Engines read 30 February as a day in March.
  return !Number.isNaN(Date.parse(typed)) && (!day || isoTimeOrNull(`${day}T00:00Z`) !== null);
}

export interface Limits {
  min?: number;
  max?: number;
  whole?: boolean;
  /** Older records hold a 0 where nothing was entered: it may stay, but not be entered anew. */
  keepsZero?: boolean;
}

export function numberProblem(value: unknown, name: string, limits: Limits = {}): string | undefined {
  const { min = -Infinity, max = Infinity, whole = false } = limits;
  if (typeof value !== 'number' || !Number.isFinite(value)) return `${name} must be a valid number.`;
  if (value < min) return `${name} must be at least ${min}.`;
  if (value > max) return `${name} must be no more than ${max}.`;
  return whole && !Number.isInteger(value) ? `${name} must be a whole number.` : undefined;
}

/** A number as people type it, with a decimal comma or blanks between the thousands. */
export function parseEditorNumber(typed: string, name: string): number {
  const value = numberOrNull(typed.replace(/\s/g, '').replace(',', '.'));
  if (value === null) throw new Error(`${name} must be a valid number.`);
  return value;
}

export function number(key: string, label: string, name: string, limits: Limits = {}): EditField {
  return {
    key,
    label,
    required: true,
    keyboard: 'decimal',
    load: (item) => textOf(item[key]),
    read: (typed) => parseEditorNumber(typed, name),
    problem: (value, stored) =>
      limits.keepsZero && value === 0 && stored === 0 ? undefined : numberProblem(value, name, limits),
  };
}

/** A number that may be missing; `empty` is what the record then holds. */
export function optionalNumber(
  key: string,
  label: string,
  name: string,
  limits: Limits,
  empty?: null,
): EditField {
  const field = number(key, label, name, limits);
  return {
    ...field,
    required: false,
    read: (typed) => (typed.trim() ? field.read(typed) : empty),
    problem: (value, stored) =>
      value === undefined || value === null ? undefined : field.problem?.(value, stored),
  };
}

/** Readings separated by commas, semicolons or any white space; so none of them can have a decimal comma. */
export function parseEditorNumberList(typed: string, name: string): number[] {
  return typed
    .split(/[\s,;]+/)
    .filter(Boolean)
    .map((piece) => parseEditorNumber(piece, name));
}

export function velocities(key: string, label: string, name: string, extras: Extras = {}): EditField {
  return {
    key,
    label,
    multiline: true,
    load: (item) => listOf(item[key]).join(', '),
    read: (typed) => parseEditorNumberList(typed, name),
    problem(value) {
      const readings = listOf(value);
      if (extras.required && readings.length === 0) return 'Keep at least one accepted velocity.';
      return readings.map((reading) => numberProblem(reading, 'Velocity', { min: 1 })).find(Boolean);
    },
    ...extras,
  };
}

export function choice(
  key: string,
  label: string,
  options: readonly [EditOption, ...EditOption[]],
  extras: Extras = {},
): EditField {
  return {
    key,
    label,
    options: () => options,
    load: (item) => textOf(item[key]),
    read: (chosen) => (options.find(({ value }) => value === chosen) ?? options[0]).value,
    ...extras,
  };
}

export function yesOrNo(key: string, label: string, yes: string, no: string): EditField {
  const options = [
    { value: 'yes', label: yes },
    { value: 'no', label: no },
  ];
  return {
    key,
    label,
    options: () => options,
    load: (item) => (item[key] === true ? 'yes' : 'no'),
    read: (chosen) => chosen === 'yes',
  };
}

import { errorText } from '../../shared/error-text';
import { textOf } from '../../shared/stored-values';
import { notANumber, parseEditorNumber, readingNote } from './typed-number';

export interface FormOption {
  value: string;
  label: string;
  hint?: string;
}

/** One field of a form: how it is drawn, what its text means, and what is wrong with that. */
export interface FormField<Key extends string = string, Value = unknown> {
  key: Key;
  label: string;
  hint?: string;
  placeholder?: string;
  /** A unit at the right of the text. */
  suffix?: string;
  /** Any text when absent. */
  keyboard?: 'decimal' | 'digits';
  multiline?: boolean;
  /** Marked so, and read out as such; what refuses an empty text is `read` or `problem`. */
  required?: boolean;
  /** What else there is to say of a text. */
  note?(typed: string): string | undefined;
  /** The field is a choice among these. */
  options?: readonly FormOption[];
  /** Fails with a sentence for the user. */
  read(typed: string): Value;
  /** Why the value that was read can't stand. */
  problem?(value: Value): string | undefined;
}

/** A section's title, a field, or fields side by side. */
export type FormLine<Field extends FormField = FormField> = string | Field | readonly Field[];

/** What the user typed, by field; a form may hold more than that. */
export type FormTexts = object;

type Look = Partial<
  Pick<FormField, 'hint' | 'placeholder' | 'suffix' | 'keyboard' | 'multiline' | 'required'>
>;

/** A text, which may be missing only when no sentence says that it is. */
export function textField<Key extends string>(
  key: Key,
  label: string,
  { missing, ...look }: Look & { missing?: string } = {},
): FormField<Key, string> {
  return {
    key,
    label,
    read: (typed) => typed.trim(),
    problem: (value) => (textOf(value).trim() ? undefined : missing),
    ...look,
  };
}

export interface NumberLimits {
  min?: number;
  max?: number;
  whole?: boolean;
}

export function numberProblem(value: unknown, name: string, limits: NumberLimits = {}): string | undefined {
  const { min = -Infinity, max = Infinity, whole = false } = limits;
  if (typeof value !== 'number' || !Number.isFinite(value)) return notANumber(name);
  if (value < min) return `${name} must be at least ${min}.`;
  if (value > max) return `${name} must be no more than ${max}.`;
  return whole && !Number.isInteger(value) ? `${name} must be a whole number.` : undefined;
}

interface NumberOptions extends Look, NumberLimits {
  /** What messages call it, where the label says more. */
  name?: string;
}

export function numberField<Key extends string>(
  key: Key,
  label: string,
  { name = label, min, max, whole, ...look }: NumberOptions = {},
): FormField<Key, number> {
  return {
    key,
    label,
    keyboard: whole ? 'digits' : 'decimal',
    note: readingNote,
    read: (typed) => parseEditorNumber(typed, name),
    problem: (value) => numberProblem(value, name, { min, max, whole }),
    ...look,
  };
}

/** The field when it may stay empty; `blank` is what it then gives. */
export function mayBeBlank<Key extends string, Value, Blank>(
  field: FormField<Key, Value>,
  blank: Blank,
): FormField<Key, Value | Blank> {
  return {
    ...field,
    read: (typed) => (typed.trim() ? field.read(typed) : blank),
    problem: (value) => ((value ?? blank) === blank ? undefined : field.problem?.(value as Value)),
  };
}

export interface FieldProblem {
  key: string;
  message: string;
}

/** What is wrong with a field as it was typed. */
export function fieldProblem(field: FormField, typed: string): string | undefined {
  try {
    return field.problem?.(field.read(typed));
  } catch (failure) {
    return errorText(failure, `${field.label} can't be read.`);
  }
}

export const fieldsIn = <Field extends FormField>(lines: readonly FormLine<Field>[]): Field[] =>
  lines.flat().filter((line): line is Field => typeof line !== 'string');

export const typedIn = (texts: FormTexts, key: string): string =>
  textOf((texts as Readonly<Record<string, unknown>>)[key]);

/** What stands in the way of saving, from the top of the form. */
export function formProblems(lines: readonly FormLine[], texts: FormTexts): FieldProblem[] {
  return fieldsIn(lines).flatMap((field) => {
    const message = fieldProblem(field, typedIn(texts, field.key));
    return message ? [{ key: field.key, message }] : [];
  });
}

type FieldOf<Line> = Line extends readonly (infer Field)[] ? Field : Line;

type FormValues<Field> = {
  [Each in Extract<Field, FormField> as Each['key']]: ReturnType<Each['read']>;
};

/** The values of a form by field; fails with the sentence for the first text that can't be read. */
export function formValues<Line extends FormLine>(
  lines: readonly Line[],
  texts: FormTexts,
): FormValues<FieldOf<Line>> {
  const entries = fieldsIn(lines).map(({ key, read }) => [key, read(typedIn(texts, key))]);
  return Object.fromEntries(entries);
}

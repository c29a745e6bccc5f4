import { errorText } from '../../shared/error-text';
import { textOf } from '../../shared/stored-values';
import type { Sides } from './sides';
import {
  notANumber,
  parseEditorNumber,
  readingNote,
  readTypedCount,
  readTypedNumber,
  withoutThousandsComma,
  withoutThousandsPoint,
} from './typed-number';
import { unitCalled } from './typed-unit';

export interface FormOption {
  value: string;
  label: string;
  hint?: string;
}

/** A button beneath a doubt, and what it enters. */
export interface DoubtAnswer {
  label: string;
  enters: string;
}

/** An answer to a question about something else than the text of a field, and as what the account keeps it. */
export interface KeptAnswer {
  label: string;
  keeps: readonly string[];
  /** What it says instead is entered in other fields of the form. What isn't known yet is to be typed there. */
  into?: readonly { field: FormField; text?: string }[];
  /** It is said elsewhere: nothing is answered before that. */
  leads?(): void;
  /** Beside that, the text would be read as something else: it was answered with this. */
  endsDoubt?: boolean;
}

/** What counts whatever a text says, and the answers by which something else does. */
export interface Counted {
  message: string;
  /** Whether words may be about it. Beneath notes, it is told quietly whatever they say, beneath other words only then. */
  isAbout(words: string): boolean;
  /** The notes are on something else, which mostly has nothing to do with it: they are as any other words. */
  isAside?: boolean;
  /** It stands out beside words that may be about it, because little is left up to where it would be dangerous. */
  stress?: 'clear' | 'strong';
  /** Where that isn't said by another field beside it: nobody has to read the answers where all is as it should be. */
  otherwise?: {
    /** The button that leads to them. */
    label: string;
    answers: readonly KeptAnswer[];
  };
}

/** What makes a value that may stand look like a slip. */
export interface Doubt {
  /** Ends with the question whether something else was meant. */
  message: string;
  /** The text counts once the user says that it is right, as any doubtful one does unless its doubt says no. */
  mayStand?: boolean;
  /** What speaks against the value, where the message tells more before its question. */
  fact?: string;
  /** The text that was probably meant. */
  instead?: string;
  /** Nothing speaks against the text itself: to keep it is the main answer. */
  isSound?: boolean;
  /** Some values are so: whoever may have meant this one in place of a slip is offered it all the same. */
  isPossible?: boolean;
  /** It doesn't fit what stands beside it: that says nothing of its unit. */
  isBeside?: boolean;
  /** The answer where no other text of this field alone is right: its button, and what that enters here. */
  answer?: DoubtAnswer;
  /**
   * The unit, as people write it, that has to stand behind such a number before it counts: hardly anybody means it, and to keep what was
   * meant in another unit would be dangerous.
   */
  needsUnit?: string;
  /** The text can be read in each of these ways. */
  readings?: readonly DoubtAnswer[];
  /** What the button says by which the text stands, where that answers a question about something else. */
  kept?: string;
  /** The text is doubted itself, and marked so, whatever its button says. */
  isFault?: boolean;
  /** All answers there are beside `kept`, where the question is about something else. The account keeps them, and the text is judged anew by that. */
  answers?: readonly KeptAnswer[];
  /** It is about what happened to this form: the account keeps no answer. */
  isPassing?: boolean;
  /** The account keeps the answer, as it does for words: the same is asked in other places. */
  isAskedElsewhere?: boolean;
}

/** The texts of a field with several numbers. Only who knows what they measure can tell what a comma between two digits is. */
export interface ListTexts {
  /** The kept list, as somebody sees it who reads it in this unit. */
  shown(stored: string, unit: string): string;
  /** What to keep of a list that was typed in this unit where the other one stood. */
  entered(typed: string, unit: string, before: string): string;
  /** How it counts, where that isn't plain to see. */
  note(typed: string, unit: string): string | undefined;
}

/**
 * One field of a form: how it is drawn, what its text means, and what is wrong with that. `Subject` is what the value
 * is judged beside: the other texts of the form, or the record that it belongs to.
 */
export interface FormField<Key extends string = string, Value = unknown, Subject = unknown> {
  key: Key;
  label: string;
  /** What it is called away from its place, in a sentence or read aloud; else its label. */
  fullName?: string;
  hint?: string;
  placeholder?: string;
  /** A unit at the right of the text. */
  suffix?: string;
  /** The unit of its number, such as "fps". Whoever chose another one for such values sees and types that. */
  unit?: string;
  /** It is measured on a target: whoever chose yards sees and types inches. */
  isOnTarget?: boolean;
  /** How far away that target was: angles convert, too. The form tells it. */
  targetDistanceM?: number;
  /** How much one of its clicks is, for the same. */
  clickMil?: number;
  /** A unit or fraction says more there than how much it is: the text stays as typed, for `enter` and `read`. */
  takesUnits?: boolean;
  /** Any text when absent. */
  keyboard?: 'decimal' | 'digits';
  /** Its number is added up, so it may not grow by rounding when it was typed in another unit. */
  isStep?: boolean;
  /** The keyboard writes capitals, as most people do by hand. */
  inCapitals?: boolean;
  multiline?: boolean;
  /** One line of notes: what counts beside these is told for good, as beneath longer ones. */
  isNote?: boolean;
  /** It holds several numbers of its unit. */
  list?: ListTexts;
  /** Marked so, and read out as such; what refuses an empty text is `read` or `problem`. */
  required?: boolean;
  /** Nobody is asked for it: it is drawn once an answer elsewhere in the form has entered something. */
  isOnlyAnswered?: boolean;
  /** What else there is to say of a text. */
  note?(typed: string): string | undefined;
  /** The field is a choice among these. */
  options?: readonly FormOption[];
  /** They stand in one row, to be scrolled: there are many, or they say little. */
  inRow?: boolean;
  /** The number has one of these beside it in place of its sign: see `withSides`. */
  sides?: Sides;
  /** What can be pressed while the field is empty, by what others of the form say. */
  usual?(textOf: (key: string) => string): readonly DoubtAnswer[];
  /** What a text can mean that is refused because nobody knows which. */
  readings?(typed: string): readonly DoubtAnswer[] | undefined;
  /** Fails with a sentence for the user. */
  read(typed: string): Value;
  /** Why the value that was read can't stand. */
  problem?(value: Value, subject: Subject): string | undefined;
  /** Why the user should look at the value again. It counts once they say that it is right. */
  doubt?(value: Value, subject: Subject): Doubt | undefined;
  /** What counts beside a text that no rule understands: it stands beneath notes, and beneath a name while somebody types there. */
  counted?(subject: Subject): Counted | undefined;
}

/** A field that shows what a record says. */
export interface LoadedField<Subject, Value = unknown> extends FormField<string, Value, Subject> {
  load(record: Subject): string;
}

/** A field that also writes into the record with every key, whether or not the text can be read yet. */
export interface RecordField<Subject, Value = unknown> extends LoadedField<Subject, Value> {
  enter(record: Subject, typed: string): Subject;
}

/** A section's title, a field, or fields side by side. */
export type FormLine<Field extends FormField = FormField> = string | Field | readonly Field[];

/** What the user typed, by field; a form may hold more than that. */
export type FormTexts = object;

type Look = Partial<
  Pick<
    FormField,
    'hint' | 'placeholder' | 'suffix' | 'unit' | 'isOnTarget' | 'keyboard' | 'multiline' | 'required'
  >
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

/** A choice in a row. A page may know more options, or others. */
export const rowField = <Key extends string, Value extends string = string>(
  key: Key,
  label: string,
  options: readonly FormOption[] = [],
): FormField<Key, Value> => ({ key, label, options, inRow: true, read: (chosen) => chosen as Value });

/** The same where nothing is chosen beforehand: what stood there would be saved by whoever has overlooked it. */
export const chosenField = <Key extends string>(
  key: Key,
  label: string,
  options: readonly FormOption[],
  missing: string,
): FormField<Key, string> => ({
  ...rowField<Key>(key, label, options),
  problem: (chosen) => (chosen ? undefined : missing),
});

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
    note: whole ? undefined : readingNote,
    read: (typed) => parseEditorNumber(typed, name, whole ? readTypedCount : readTypedNumber),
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
    problem: (value, subject) =>
      (value ?? blank) === blank ? undefined : field.problem?.(value as Value, subject),
    doubt: (value, subject) =>
      (value ?? blank) === blank ? undefined : field.doubt?.(value as Value, subject),
  };
}

export interface FieldProblem extends Doubt {
  key: string;
}

/** A question about something else finds no fault with the text. */
export const isAboutOther = ({ kept, answers, isFault }: Doubt): boolean =>
  !isFault && (kept ?? answers) !== undefined;

/** What is wrong with a field as it was typed. */
export function fieldProblem(field: FormField, typed: string, subject?: unknown): string | undefined {
  try {
    const value = field.read(typed);
    return field.problem?.(value, subject);
  } catch (failure) {
    return errorText(failure, `${field.label} can't be read.`);
  }
}

/** "Distance (m)" */
const IN_LABEL = /\(([^()]+)\)$/;

/** The unit that a field's number is stored in. */
export function ownUnitOf({ keyboard, list, unit, suffix, label }: FormField): string | undefined {
  if (!keyboard && !list) return undefined;
  const [, named = ''] = IN_LABEL.exec(label) ?? [];
  const own = unit ?? suffix;
  return unitCalled(own ?? named) ?? own;
}

/** Nobody knows a distance, velocity or pressure to three decimals: there, "1,000" is a thousand, also where that is asked about itself. */
export const isToldInThousands = (field: FormField): boolean =>
  ['m', 'fps', 'hPa'].includes(ownUnitOf(field) ?? '');

/** What can hardly be right either is no way out of a slip. */
export const canBeMeant = (doubt: Doubt | undefined): boolean => !doubt || doubt.isPossible === true;

/** What there is to say of a field that is left or saved; `isSettled` when its text was there before, or confirmed. */
export function judgeField(
  field: FormField,
  typed: string,
  subject: unknown,
  isSettled: boolean,
): FieldProblem | undefined {
  const { key } = field;
  const soundOf = (text: string | undefined) => {
    if (!text || fieldProblem(field, text, subject)) return undefined;
    return canBeMeant(field.doubt?.(field.read(text), subject)) ? text : undefined;
  };
  const whole = withoutThousandsComma(typed);
  const mayStand = whole && isToldInThousands(field) && !fieldProblem(field, whole, subject);
  const thousands = mayStand ? whole : soundOf(whole);
  const pointed = isToldInThousands(field) ? soundOf(withoutThousandsPoint(typed)) : undefined;
  const message = fieldProblem(field, typed, subject);
  if (message) {
    return {
      key,
      message,
      instead: thousands ?? pointed,
      readings: field.readings?.(typed),
    };
  }
  const doubt = isSettled ? undefined : field.doubt?.(field.read(typed), subject);
  if (!doubt) return undefined;
  // Whoever means 2.65 writes it with a point: kept, "2,650" would pass for what it isn't.
  if (thousands) return { key, message: readingNote(typed) ?? doubt.message, instead: thousands };
  // Where the text can't stay as it is, what is meant is entered, and asked about then.
  const meant = doubt.instead && !doubt.needsUnit ? soundOf(doubt.instead) : doubt.instead;
  return { key, mayStand: true, ...doubt, instead: meant ?? pointed };
}

/** The same of a text that was there before: it is doubtful only where what it is judged beside has made it so since. So are notes that were written on. */
export function judgeKnownField(
  field: FormField,
  typed: string,
  subject: unknown,
  knownSubject: unknown,
  known = typed,
): FieldProblem | undefined {
  const problem = judgeField(field, typed, subject, false);
  if (!problem?.mayStand) return problem;
  const before = judgeField(field, known, knownSubject, false);
  return before?.message === problem.message ? undefined : problem;
}

export interface Judged {
  /** What values are judged beside. */
  subject: unknown;
  /** What the known ones were judged beside: where that has changed, one of them may be doubtful by now. */
  knownSubject?: unknown;
}

/** The same of any text, which may be the `known` one. */
export function judgeTyped(
  field: FormField,
  typed: string,
  known: string,
  { subject, knownSubject }: Judged,
): FieldProblem | undefined {
  if (typed !== known)
    return field.multiline && known
      ? judgeKnownField(field, typed, subject, knownSubject ?? subject, known)
      : judgeField(field, typed, subject, false);
  return knownSubject === undefined
    ? judgeField(field, typed, subject, true)
    : judgeKnownField(field, typed, subject, knownSubject);
}

/** What a form was judged beside while these texts stood in it. */
export interface JudgedThen extends Judged {
  texts: FormTexts;
  /** They were the record's own: only what stayed of them is judged beside that. */
  wasSaved?: boolean;
}

/**
 * The same beside what stood there when the text was typed, though that may have changed several times since. A text that came
 * from elsewhere is held to whatever was typed beside another one.
 */
export function judgeThen(
  field: FormField,
  typed: string,
  known: string,
  thens: readonly JudgedThen[],
): FieldProblem | undefined {
  const isOwn = ({ texts }: JudgedThen) => typedIn(texts, field.key) === typed;
  const stayed = thens.filter((then) => then.wasSaved && typed !== known && isOwn(then));
  const entered = thens.filter(({ wasSaved }) => !wasSaved);
  const own = entered.find(isOwn);
  for (const then of [...stayed, ...(own ? [own] : entered)]) {
    const problem = judgeTyped(field, typed, known, then);
    // A known text is in doubt only beside what was typed.
    const isOfKnown = typed === known && judgeField(field, typed, then.knownSubject, false);
    // What was only typed was never saved so.
    const asEntered = (message: string) =>
      then.wasSaved ? message : message.replace(' was the ', ' was entered as the ');
    if (problem?.mayStand && !isOfKnown) return { ...problem, message: asEntered(problem.message) };
  }
  return undefined;
}

export const fieldsIn = <Field extends FormField>(lines: readonly FormLine<Field>[]): Field[] =>
  lines.flat().filter((line): line is Field => typeof line !== 'string');

/** The keys of those that somebody can be led to. */
export const keysToEnter = <Field extends FormField>(
  fields: readonly Field[],
  textOf: (field: Field) => string,
): string[] =>
  fields.flatMap((field) => (field.options || (field.isOnlyAnswered && !textOf(field)) ? [] : field.key));

export const typedIn = (texts: FormTexts, key: string): string =>
  textOf((texts as Readonly<Record<string, unknown>>)[key]);

/** What stands in the way of saving, from the top of the form. */
export function formProblems(lines: readonly FormLine[], texts: FormTexts): FieldProblem[] {
  return fieldsIn(lines).flatMap((field) => {
    const message = fieldProblem(field, typedIn(texts, field.key), texts);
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

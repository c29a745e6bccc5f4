import { fieldProblem, type LoadedField } from './fields';

/** A text that says more than the record keeps of it: "12." gives 12, and must stay "12." while the user types on. */
export interface TypedText {
  /** The field's key. */
  key: string;
  text: string;
  /** What the record said there once the text was read. */
  read: string;
  /** What the text was to give, when it gave nothing that can be saved. */
  unreadable?: string;
}

export type TypedTexts = ReadonlyMap<string, TypedText>;

/** What a field shows: the text as it was typed, until the record says something else there. */
export function shownText<Subject>(record: Subject, typed: TypedTexts, field: LoadedField<Subject>): string {
  const text = field.load(record);
  const entry = typed.get(field.key);
  return entry?.read === text ? entry.text : text;
}

export const byKey = (typed: readonly TypedText[]): TypedTexts =>
  new Map(typed.map((entry) => [entry.key, entry]));

/** The texts after one was typed into a field; `entered` is what the field made of the record. */
export function withTyped<Subject>(
  typed: TypedTexts,
  entered: Subject,
  field: LoadedField<Subject>,
  text: string,
): TypedTexts {
  const { key, label, fullName = label } = field;
  const read = field.load(entered);
  const others = [...typed.values()].filter((entry) => entry.key !== key);
  const unreadable = fieldProblem(field, text, entered) ? fullName : undefined;
  return byKey(read === text ? others : [...others, { key, text, read, unreadable }]);
}
